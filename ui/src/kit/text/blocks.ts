// An agent's text as blocks. While it grows only its end is read again: the whole of a long answer would take longer
// than a frame.
import { lexer, type Token } from 'marked'

const read = (text: string): Token[] => lexer(text, { gfm: true, breaks: true })

// `before`: the blocks of an earlier state. The last ones may still become something else.
export function blocksOf(text: string, before: Token[] = []): Token[] {
  const done = before.slice(0, -3)
  const begin = done.map(({ raw }) => raw).join('')
  return text.startsWith(begin) ? [...done, ...read(text.slice(begin.length))] : read(text)
}
