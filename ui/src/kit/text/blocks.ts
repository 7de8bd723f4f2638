// An agent's text as blocks. While it grows, only its end is parsed again: parsing all of a long answer would take
// longer than a frame.
import { lexer, type Token } from 'marked'

const read = (text: string): Token[] => lexer(text, { gfm: true, breaks: true })
const rawOf = (blocks: Token[]) => blocks.map(({ raw }) => raw).join('')

// Twice the text takes browsers four times as long, so it is parsed in pieces.
const piece = 8000

// `before` has the blocks of an earlier state. The last few are parsed again, because more text can change them.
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
    } else size *= 2 // a single long block
  }
  return [...blocks, ...read(text.slice(at))]
}
