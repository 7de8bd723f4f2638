// Where the cursor of a text stands, and what the pointer means there. Places count letters as people do.
import type { Box } from '../document/boxes'
import type { Block, Letter } from '../text/layout'

export interface Stand {
  x: number
  top: number
  bottom: number
  line: number
}

// Before the letter `at`; at the end of a text behind its last one.
export function standAt({ lines, letters }: Block, letterTexts: readonly string[], at: number): Stand {
  const of = ({ top, bottom, line }: Letter, x: number): Stand => ({ x, top, bottom, line })
  const next = letters[at]
  if (next) return of(next, next.left)
  const last = letters[at - 1]
  if (last && letterTexts[at - 1] !== '\n') return of(last, last.right)
  const line = lines.at(-1)
  return line
    ? { x: line.left, top: line.top, bottom: line.bottom, line: lines.length - 1 }
    : { x: 0, top: 0, bottom: 20, line: 0 }
}

export function placeAt({ lines, letters }: Block, x: number, y: number): number {
  const line = lines.findIndex(line => y < line.bottom)
  return inLine({ lines, letters }, line < 0 ? lines.length - 1 : line, x)
}
export function inLine({ lines, letters }: Pick<Block, 'lines' | 'letters'>, at: number, x: number): number {
  const line = lines[at]
  if (!line) return 0
  const last = at === lines.length - 1
  for (let letter = line.first; letter < line.end; letter++)
    if (x < (letters[letter]!.left + letters[letter]!.right) / 2) return letter
  // Behind a line's last letter the next one would begin.
  return last ? line.end : Math.max(line.first, line.end - 1)
}

// One box for each line of the letters between two places.
export function marked({ letters }: Block, start: number, end: number): Box[] {
  const boxes = new Map<number, Box>()
  for (const { line, left, right, top, bottom } of letters.slice(start, end)) {
    const box = boxes.get(line)
    if (!box) boxes.set(line, { x: left, y: top, w: right - left, h: bottom - top })
    else {
      const from = Math.min(box.x, left)
      boxes.set(line, { ...box, x: from, w: Math.max(box.x + box.w, right) - from })
    }
  }
  return [...boxes.values()].map(box => ({ ...box, w: Math.max(box.w, 4) }))
}

// Letters and words, for fields that count in half code points.
export const offsetOf = (letters: readonly string[], at: number) =>
  letters.slice(0, at).reduce((sum, letter) => sum + letter.length, 0)
export function wordAt(text: string, offset: number): [number, number] {
  for (const { index, segment } of new Intl.Segmenter('ko', { granularity: 'word' }).segment(text))
    if (offset < index + segment.length) return [index, index + segment.length]
  return [text.length, text.length]
}
