// Prepares voices for the list from which people choose.
import type { SoundVoice } from '../native/commands'

export interface Voice {
  id: string
  name: string
  about: string
  langs: string[] // such as "ko"; empty: all languages
  computer: boolean // the computer's own voice, which needs no key
}
export const languages = [
  ['ko', '한국어'],
  ['en', '영어'],
  ['ja', '일본어'],
  ['', '모두'],
] as const

const languageNames = new Intl.DisplayNames('ko', { type: 'language', fallback: 'none' })
function languageName({ lang, name }: SoundVoice): string {
  try {
    // Dialects have no standard names, only those of the voices themselves.
    const known = lang.includes('-x-') ? '' : languageNames.of(lang)
    if (known && known !== lang) return known
  } catch {
    /* a code that only this voice uses */
  }
  return `${name}`
}

function voiceOf(row: SoundVoice): Voice {
  const computer = row.source === 'macos'
  const own = row.lang === 'ko' ? `컴퓨터${row.id.endsWith('+f3') ? ', 높게' : ''}` : languageName(row)
  return {
    id: row.id,
    name: computer ? own : `${row.name ?? '이름 없음'}`,
    about: computer ? '키 없이, 기계 소리' : `${row.about ?? ''}`,
    langs: row.lang
      .split(',')
      .filter(Boolean)
      .map(lang => lang.split('-')[0]!),
    computer,
  }
}
// Natural voices come first, in the service's order, followed by the computer's with Korean ones on top.
const rank = ({ computer, langs }: Voice) => (computer ? (langs[0] === 'ko' ? 1 : 2) : 0)
export const voicesOf = (rows: SoundVoice[]): Voice[] =>
  rows.map(voiceOf).sort((a, b) => rank(a) - rank(b) || (a.computer ? a.name.localeCompare(b.name, 'ko') : 0))
export const speaks = ({ langs }: Voice, lang: string) => !lang || !langs.length || langs.includes(lang)
