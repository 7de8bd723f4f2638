// The program can't draw a text if a single letter is missing in all fonts of the film, and most fonts lack emoji,
// Hanja or kana. So this adds a suitable font before the text is set. Letters that none has become empty boxes.
import { call } from '../../native/native'
import { floating } from '../../kit/floating/floating.svelte'
import type { Command } from '../document/command'
import type { PropPath } from '../document/document'

type Font = { bundled: string } | { fontId: string }

// The fonts that are tried, in this order.
const places: { of: RegExp; font: () => Promise<Font | null> }[] = [
  {
    of: /\p{Extended_Pictographic}|\p{Regional_Indicator}|\u20e3/u,
    font: async () => ({ bundled: 'design-fonts/Noto-COLRv1.ttf' }),
  },
  {
    of: /[^\p{L}]|[\p{sc=Hang}\p{sc=Han}\p{sc=Hira}\p{sc=Kana}\p{sc=Latn}\p{sc=Grek}\p{sc=Cyrl}]/u,
    font: async () => ({ bundled: 'google-fonts/notosanskr-100.woff2' }),
  },
  {
    of: /\p{sc=Han}/u, // rare ones
    font: async () => {
      const faces = await call('design_fonts_list')
      const face = faces.find(({ family, weight }) => family === 'Noto Sans CJK KR' && weight === 400)
      return face ? { fontId: face.id } : null
    },
  },
]

// Members named `text` contain the texts; some contain plain words, which do no harm.
function lettersOf(commands: readonly Command[]): Set<string> {
  const letters = new Set<string>()
  JSON.stringify(commands, (key, value: unknown) => {
    if (key === 'text' && typeof value === 'string')
      for (const { segment } of new Intl.Segmenter().segment(value)) letters.add(segment)
    return value
  })
  return letters
}

// Nobody should lose a text because of a letter.
const boxed = (commands: Command[], missing: string): Command[] =>
  commands.flatMap(command => {
    const text = [...lettersOf([command])].join('')
    const target = (command.path as PropPath | undefined)?.target ?? command.id!
    if (!/^(add_layer|set_prop|set_key)$/.test(command.op) || ![...missing].some(letter => text.includes(letter)))
      return [command]
    return [command, { op: 'set_prop', path: { target, prop: 'text.missing' }, value: { text: 'notdef' } }]
  })

let known = new Set<string>() // letters that the film's fonts contain
let knownFor: unknown // the fonts to which this applies

// `fonts` are those of the film. Returns its revision after adding others, and the remaining commands.
export async function bringLetters(
  fonts: readonly unknown[] | undefined,
  revision: number,
  commands: Command[],
): Promise<{ base_revision: number; commands: Command[] }> {
  if (knownFor !== fonts) [known, knownFor] = [new Set(), fonts]
  const wanted = [...lettersOf(commands)].filter(letter => !known.has(letter))
  if (!wanted.length) return { base_revision: revision, commands }
  const look = () => call('stage_missing_letters', { text: wanted.join('\n') })
  let missing = await look()
  const enough = !missing
  const put = async (font: Font) => {
    const done = (await call('design_stage_put_font', { baseRevision: revision, ...font })) as { revision: number }
    revision = done.revision
    missing = await look()
  }
  // Texts without a font use the film's first one. That can't be the emoji font, so the font that comes with the text
  // is added first.
  if (missing && !fonts?.length) {
    const first = commands.filter(({ op }) => op === 'add_font')
    const edit = { base_revision: revision, label: '글꼴 넣기', commands: first }
    if (first.length)
      revision = ((await call('stage_document', { name: 'stage_batch', args: edit })) as { revision: number }).revision
    commands = commands.filter(command => !first.includes(command))
  }
  for (const { of, font } of places) {
    const found = of.test(missing) && (await font())
    if (found) await put(found)
  }
  if (missing) {
    floating.say(`글꼴에 없어서 빈 상자로 보이는 글자: ${missing}`)
    return { base_revision: revision, commands: boxed(commands, missing) }
  }
  if (enough) for (const letter of wanted) known.add(letter) // otherwise the film's fonts have changed
  return { base_revision: revision, commands }
}
