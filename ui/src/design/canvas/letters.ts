// Finds the cursor's position in a text, and the letter under the pointer. Positions count letters as users do.
import type { Box } from '../document/boxes'
import type { Block, Letter } from '../text/layout'

export interface Stand {
  x: number
  top: number
  bottom: number
  line: number
}

// Returns the place before letter `at`, or after the last letter at the end of the text.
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

export function caretAt({ lines, letters }: Block, x: number, y: number): number {
  const line = lines.findIndex(line => y < line.bottom)
  return inLine({ lines, letters }, line < 0 ? lines.length - 1 : line, x)
}
export function inLine({ lines, letters }: Pick<Block, 'lines' | 'letters'>, at: number, x: number): number {
  const line = lines[at]
  if (!line) return 0
  const last = at === lines.length - 1
  for (let letter = line.first; letter < line.end; letter++)
    if (x < (letters[letter]!.left + letters[letter]!.right) / 2) return letter
  // The place after a line's last letter would already belong to the next line.
  return last ? line.end : Math.max(line.first, line.end - 1)
}

// Returns one box per line for the letters between two positions.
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

// Converts letters and words for text fields, which count UTF-16 units.
export const offsetOf = (letters: readonly string[], at: number) =>
  letters.slice(0, at).reduce((sum, letter) => sum + letter.length, 0)
export function wordAt(text: string, offset: number): [number, number] {
  for (const { index, segment } of new Intl.Segmenter('ko', { granularity: 'word' }).segment(text))
    if (offset < index + segment.length) return [index, index + segment.length]
  return [text.length, text.length]
}
