// An agent's text as blocks: paragraphs, lists, code and so on. While it grows, only its end is read again. Reading takes
// time in proportion to the length, whatever the text is.
import { linkName, type Links } from './inline'

export type Block =
  | { type: 'paragraph' | 'heading' | 'code' | 'html'; text: string }
  | { type: 'quote'; blocks: Block[] }
  | { type: 'list'; ordered: boolean; start: number; items: Block[][] }
  | { type: 'table'; header: string[]; rows: string[][] }
  | { type: 'line' }
  | { type: 'address'; name: string; href: string } // of links elsewhere in the text
export interface Blocks {
  text: string
  blocks: Block[]
  ends: number[] // where each block ends in the text
  links: Links
}

const maxDepth = 12 // Lists and quotations further inside are text.
const maxMissing = 50 // cells that are added to a short row

const fence = /^ {0,3}(`{3,}(?=[^`]*$)|~{3,})/
const heading = /^ {0,3}#{1,6}(?=\s|$)/
const rule = /^ {0,3}([-*_])[ \t]*(?:\1[ \t]*){2,}$/
const quote = /^ {0,3}> ?/
const bullet = /^( {0,3})([*+-]|\d{1,9}[.)])(?=\s|$)/
const underline = /^ {0,3}(?:=+|-+)\s*$/
const named = /^ {0,3}\[([^[\]]{1,200})\]:\s*<?([^\s<>]+)>?(?:\s+["'(].*)?\s*$/
const indented = /^(?: {4}| {0,3}\t)/
const markup =
  /^ {0,3}<(?:!--|[?!]|\/?(?:address|article|aside|base|blockquote|body|caption|center|col|colgroup|dd|details|dialog|dir|div|dl|dt|fieldset|figcaption|figure|footer|form|frame|frameset|h[1-6]|head|header|hr|html|iframe|legend|li|link|main|menu|menuitem|meta|nav|noframes|ol|optgroup|option|p|param|pre|script|search|section|style|summary|table|tbody|td|textarea|tfoot|th|thead|title|tr|track|ul)(?:[\s>]|\/>|$))/i
const isBlank = (line: string | undefined) => !line?.trim()
const indentOf = (line: string) => line.match(/^[ \t]*/)![0].replaceAll('\t', '    ').length
const withoutIndent = (line: string, size: number) => (line.startsWith('\t') ? line.slice(1) : line.slice(size))

// What ends a paragraph without an empty line
const interrupts = (line: string) =>
  fence.test(line) ||
  heading.test(line) ||
  rule.test(line) ||
  quote.test(line) ||
  /^ {0,3}(?:[*+-]|1[.)])\s+\S/.test(line) ||
  markup.test(line)

function cells(line: string): string[] {
  const found = line
    .trim()
    .replace(/^\|/, '')
    .split(/(?<!\\)\|/)
  if (isBlank(found.at(-1)) && found.length > 1) found.pop()
  return found.map(cell => cell.trim().replaceAll('\\|', '|'))
}

const isTable = (line: string, next = '') =>
  line.includes('|') &&
  /^\|?:?-+:?(?:\|:?-+:?)*\|?$/.test(next.replace(/\s/g, '')) &&
  cells(line).length === cells(next).length

type Read = [block: Block, next: number]

// Returns the line at `at` with those after it that belong to it, and where the next one is.
function take(lines: string[], at: number, goesOn: (line: string, at: number) => boolean): [string[], number] {
  let next = at + 1
  while (next < lines.length && goesOn(lines[next]!, next)) next++
  return [lines.slice(at, next), next]
}

function readFence(lines: string[], at: number, marks: string): Read {
  const end = new RegExp(`^ {0,3}${marks[0]}{${Math.min(marks.length, 999)},}\\s*$`),
    indent = new RegExp(`^ {0,${indentOf(lines[at]!)}}`)
  const [[, ...code], next] = take(lines, at, each => !end.test(each))
  return [{ type: 'code', text: code.map(each => each.replace(indent, '')).join('\n') }, next + 1]
}

function readIndented(lines: string[], at: number): Read {
  const [code, next] = take(lines, at, each => isBlank(each) || indented.test(each))
  const text = code.map(each => each.replace(indented, '')).join('\n')
  return [{ type: 'code', text: text.trimEnd() }, next]
}

function readQuote(lines: string[], at: number, depth: number): Read {
  const [inner, next] = take(lines, at, each => quote.test(each) || !(isBlank(each) || interrupts(each)))
  const blocks = readAll(
    inner.map(each => each.replace(quote, '')),
    depth + 1,
  )
  return [{ type: 'quote', blocks }, next]
}

function readMarkup(lines: string[], at: number): Read {
  const isComment = lines[at]!.trimStart().startsWith('<!--')
  const [text, next] = take(lines, at, (each, i) => (isComment ? !lines[i - 1]!.includes('-->') : !isBlank(each)))
  return [{ type: 'html', text: text.join('\n') }, next]
}

function readTable(lines: string[], at: number): Read {
  const [taken, next] = take(lines, at, each => !isBlank(each) && !interrupts(each))
  const [header = [], , ...rows] = taken.map(cells)
  const missing = header.slice(0, maxMissing).fill('')
  const whole = rows.map(row => [...row, ...missing.slice(row.length)].slice(0, header.length))
  return [{ type: 'table', header, rows: whole }, next]
}

function readParagraph(lines: string[], at: number): Read {
  const [taken, next] = take(
    lines,
    at,
    (each, i) => !isBlank(each) && !underline.test(each) && !interrupts(each) && !isTable(each, lines[i + 1]),
  )
  const text = taken.map(each => each.trim()).join('\n')
  return underline.test(lines[next] ?? '') ? [{ type: 'heading', text }, next + 1] : [{ type: 'paragraph', text }, next]
}

// Reads the block at `lines[at]`, which isn't empty. Returns it with the line after it.
function readBlock(lines: string[], at: number, depth: number): Read {
  const line = lines[at]!,
    next = at + 1
  const marks = line.match(fence)?.[1]
  if (marks) return readFence(lines, at, marks)
  if (indented.test(line)) return readIndented(lines, at)
  if (heading.test(line)) {
    const text = line.replace(heading, '').trim()
    return [{ type: 'heading', text: text.replace(/(^|\s)#{1,99}$/, '') }, next]
  }
  if (rule.test(line)) return [{ type: 'line' }, next]
  if (depth < maxDepth && quote.test(line)) return readQuote(lines, at, depth)
  if (depth < maxDepth && bullet.test(line)) return readList(lines, at, depth)
  if (markup.test(line)) return readMarkup(lines, at)
  const [, name, href] = line.match(named) ?? []
  if (name && href) return [{ type: 'address', name: linkName(name), href }, next]
  return isTable(line, lines[next]) ? readTable(lines, at) : readParagraph(lines, at)
}

function readList(lines: string[], at: number, depth: number): Read {
  const [, , first] = lines[at]!.match(bullet)!,
    kind = first!.at(-1)
  const items: Block[][] = []
  let next = at
  while (next < lines.length) {
    const line = lines[next]!,
      found = line.match(bullet)
    if (!found || found[2]!.at(-1) !== kind || (rule.test(line) && next > at)) break
    // What belongs to an item is indented as far as its text, or continues its last paragraph.
    const rest = line.slice(found[0].length),
      space = indentOf(rest),
      indent = found[0].length + (space > 4 || !rest.trim() ? 1 : space)
    const inner = [(space > 4 ? rest.slice(1) : rest.trimStart()).replace(/^\[[ xX]\] +/, '')]
    for (next++; next < lines.length; next++) {
      const each = lines[next]!
      if (isBlank(each)) inner.push('')
      else if (indentOf(each) >= indent) inner.push(withoutIndent(each, indent))
      else if (isBlank(inner.at(-1)) || bullet.test(each) || interrupts(each)) break
      else inner.push(each.trimStart())
    }
    items.push(readAll(inner, depth + 1))
  }
  return [{ type: 'list', ordered: first!.length > 1, start: parseInt(first!) || 0, items }, next]
}

function readAll(lines: string[], depth: number, onBlock?: (block: Block, next: number) => void): Block[] {
  const blocks: Block[] = []
  for (let at = 0; at < lines.length;) {
    if (isBlank(lines[at])) at++
    else {
      const [block, next] = readBlock(lines, at, depth)
      blocks.push(block)
      at = next
      onBlock?.(block, next)
    }
  }
  return blocks
}

const pageLetters = 40_000,
  pageLines = 2000 // The time for layout grows with their square.

// Returns where so many pages of a text end, each far longer than any usual answer.
export function endOfPages(text: string, pages: number): number {
  const most = Math.min(text.length, pages * pageLetters)
  let end = 0
  for (let lines = pages * pageLines; lines > 0 && end < most; lines--) end = text.indexOf('\n', end) + 1 || most
  return Math.min(end, most)
}

// `before` is an earlier state of the same text. Its last few blocks are read again, because more text can change them.
export function blocksOf(text: string, before?: Blocks): Blocks {
  const kept = before && text.startsWith(before.text) ? Math.max(0, before.blocks.length - 3) : 0
  const blocks = before?.blocks.slice(0, kept) ?? [],
    ends = before?.ends.slice(0, kept) ?? []
  const from = ends.at(-1) ?? 0,
    lines = text.slice(from).split('\n')
  let end = from,
    line = 0
  readAll(
    lines.map(each => each.trimEnd()),
    0,
    (block, next) => {
      for (; line < next; line++) end += (lines[line]?.length ?? 0) + 1
      blocks.push(block)
      ends.push(Math.min(end, text.length))
    },
  )
  const names = blocks.filter(block => block.type === 'address')
  const isOld = before?.links.size === names.length && names.every(({ name, href }) => before.links.get(name) === href)
  return { text, blocks, ends, links: isOld ? before.links : new Map(names.map(({ name, href }) => [name, href])) }
}
