// An agent's text as blocks. While it grows only its end is read again: the whole of a long answer would take longer
// than a frame.
import { lexer, type Token } from 'marked'

const read = (text: string): Token[] => lexer(text, { gfm: true, breaks: true })
const rawOf = (blocks: Token[]) => blocks.map(({ raw }) => raw).join('')

// Browsers need four times as long for twice the text.
const piece = 8000

// `before`: the blocks of an earlier state. The last ones may still become something else.
export function blocksOf(text: string, before: Token[] = []): Token[] {
  let blocks = before.slice(0, -3),
    done = rawOf(blocks)
  if (!text.startsWith(done)) [blocks, done] = [[], '']
  let at = done.length
  for (let size = piece; at + size < text.length;) {
    const sure = read(text.slice(at, at + size)).slice(0, -3),
      raw = rawOf(sure)
    if (raw && text.startsWith(raw, at)) {
      for (const block of sure) blocks.push(block)
      at += raw.length
      size = piece
    } else size *= 2 // one long block
  }
  return [...blocks, ...read(text.slice(at))]
}
