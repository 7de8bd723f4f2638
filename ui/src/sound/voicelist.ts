// Voices as people choose among them.
import type { SoundVoice } from '../native/commands'

export interface Voice {
  id: string
  name: string
  about: string
  langs: string[] // "ko"; none: all that there are
  computer: boolean // reads without a key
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
    // Names of dialects are in no dictionary but the voices' own.
    const known = lang.includes('-x-') ? '' : languageNames.of(lang)
    if (known && known !== lang) return known
  } catch {
    /* a code of the voices' own */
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
// Those of people first, as the service has them; then the computer's, Korean before all.
const rank = ({ computer, langs }: Voice) => (computer ? (langs[0] === 'ko' ? 1 : 2) : 0)
export const voicesOf = (rows: SoundVoice[]): Voice[] =>
  rows.map(voiceOf).sort((a, b) => rank(a) - rank(b) || (a.computer ? a.name.localeCompare(b.name, 'ko') : 0))
export const speaks = ({ langs }: Voice, lang: string) => !lang || !langs.length || langs.includes(lang)
