// Templates with other words, brands and aspect ratios, for tests and for the overview that their designers use.
import { newKit, type Kit } from '../brand/kit'
import { buildTemplate } from './build'
import { templates } from './films'
import type { Ratio, Slot, Template } from './form'
import { readValues } from './values'

const logo = (width: number, height: number, drawing: string) =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" fill="#C4432B">${drawing}</svg>`)}`

const book: Kit = {
  ...newKit(),
  name: '파도책방',
  logo: logo(40, 40, '<path d="M3 9C9 6 15 7 19 11V33C15 29 9 28 3 31ZM37 9C31 6 25 7 21 11V33C25 29 31 28 37 31Z"/>'),
  cta: '첫 장 읽기',
  handle: '@padobooks',
  font: 'Noto Serif KR',
  colors: { background: '#F3EEE4', text: '#23201C', accent: '#C4432B', second: '#9DB7CF' },
}
const letters =
  '<text y="196" textLength="1240" lengthAdjust="spacingAndGlyphs" font-family="sans-serif" font-weight="700" font-size="250">PADOBOOKS</text>'

export const trialKits: Record<string, Kit> = {
  usual: { ...newKit(), name: '솔섬 여행', font: 'Noto Serif KR', cta: '첫 배 타기', handle: '@solseom' },
  book,
  wide: { ...book, logo: logo(1240, 220, letters) },
  win: {
    ...newKit(),
    name: '겨울 캠페인',
    cta: '함께하기',
    handle: '@winter',
    colors: { background: '#1B2450', text: '#FFFFFF', accent: '#FFD166', second: '#8FA8FF' },
  },
}

export const sets = ['short', 'long', 'english'] as const
export type WordSet = (typeof sets)[number]
const english = ['Book your seat', 'before Friday night']
// Translates parts of a line separately, so that numbers and prices stay.
const translated = (line: string) =>
  line
    .split('|')
    .map((part, at) => (/\p{Script=Hangul}/u.test(part) ? english[at % 2] : part.trim()))
    .join(' | ')

export function wordsOf({ slots }: Template, set: WordSet): Record<string, string | string[]> {
  const of = ({ sample, short, long }: Slot) => {
    if (set === 'english')
      return Array.isArray(sample)
        ? sample.map(translated)
        : sample
            .split('\n')
            .slice(0, 2)
            .map((line, at) => (/\p{Script=Hangul}/u.test(line) ? english[at] : line))
            .join('\n')
    const said = set === 'short' ? short : long
    return !said ? sample : Array.isArray(sample) ? (set === 'short' ? [said] : sample.map(() => said)) : said
  }
  return Object.fromEntries(
    Object.entries(slots).flatMap(([key, slot]) => (slot.kind === 'picture' || slot.brand ? [] : [[key, of(slot)]])),
  )
}

interface Wish {
  ratio?: Ratio
  words?: WordSet | Record<string, unknown>
  kit?: string
}
export function drawn(id: string, { ratio, words = {}, kit: name = 'usual' }: Wish) {
  const template = templates.find(template => template.id === id)
  if (!template) throw new Error(`${id}: ${templates.map(({ id }) => id)}`)
  const kit = trialKits[name]!
  const said = readValues(template, typeof words === 'string' ? wordsOf(template, words) : words, kit)
  const { scene } = buildTemplate(template, { said, ratio: ratio ?? template.ratio, kit })
  const pictures = Object.values(template.slots).flatMap(({ kind, sample }) =>
    kind === 'picture' && sample ? [sample as string] : [],
  )
  return { scene, pictures }
}
