// The marks within a paragraph of an agent's text: bold, code, links and so on. Reading takes time in proportion to the
// length, whatever the text is.
export type Inline =
  | { type: 'text'; text: string }
  | { type: 'code'; text: string }
  | { type: 'break' }
  | { type: 'strong'; parts: Inline[] }
  | { type: 'em'; parts: Inline[] }
  | { type: 'del'; parts: Inline[] }
  | { type: 'link'; href: string; parts: Inline[] }
export type Links = ReadonlyMap<string, string>

// A mark that may begin something, with what follows it
interface Open {
  text: string // the marks that are left
  length: number // how many there were
  end: number // of the marks
  closes: boolean
  parts: Inline[]
}

const maxOpen = 30 // If more are open at once, the oldest is text. All searches depend on it.
const maxAddress = 2000

const special =
  /\\[!-/:-@[-`{-~\n]|`+|\*+|_+|~+|!?\[|\]|<https?:\/\/[^\s<>]+>|<\/?[a-z][^<>]*>|(?:https?:\/\/|www\.)(?=[a-z\d])|\n/gi
const isBlank = (letter: string) => !letter || /\s/u.test(letter)
const isSign = (letter: string) => /[\p{P}\p{S}]/u.test(letter)
// Korean particles follow without a blank, as in '**"달"**은'.
const separates = (letter: string) => isBlank(letter) || isSign(letter) || /\p{Script=Hangul}/u.test(letter)
const letterBefore = (text: string, at: number) => [...text.slice(Math.max(0, at - 2), at)].at(-1) ?? ''
const letterAt = (text: string, at: number) => [...text.slice(at, at + 2)][0] ?? ''
const unescaped = (text: string) => text.replace(/\\([!-/:-@[-`{-~])/g, '$1')
export const linkName = (text: string) => text.trim().replace(/\s+/g, ' ').toLowerCase()

function add(parts: Inline[], more: readonly Inline[]) {
  for (const part of more) {
    const last = parts.at(-1)
    if (part.type !== 'text') parts.push(part)
    else if (last?.type === 'text') last.text += part.text
    else if (part.text) parts.push({ ...part })
  }
}

// Punctuation after an address doesn't belong to it.
function withoutEnd(address: string): string {
  let closing = 0
  for (const letter of address) closing += letter === ')' ? 1 : letter === '(' ? -1 : 0
  let end = address.length
  for (; end > 0; end--) {
    if (address[end - 1] === ')' && closing > 0) closing--
    else if (!'?!.,:;*_\'"~'.includes(address[end - 1]!)) break
  }
  return address.slice(0, end)
}

// For each run of backticks that begins code, where the code ends
function codeEnds(text: string): Map<number, number> {
  const ends = new Map<number, number>(),
    next = new Map<number, number>()
  for (const { 0: run, index } of [...text.matchAll(/`+/g)].reverse()) {
    if (next.has(run.length)) ends.set(index, next.get(run.length)!)
    next.set(run.length, index)
  }
  return ends
}

// A link within a link is only its text.
const withoutLinks = (parts: Inline[]): Inline[] =>
  parts.flatMap(part =>
    part.type === 'link' ? part.parts : 'parts' in part ? { ...part, parts: withoutLinks(part.parts) } : part,
  )

export function inlineOf(text: string, links: Links = new Map()): Inline[] {
  const ends = codeEnds(text),
    opens: Open[] = [{ text: '', length: 0, end: 0, closes: false, parts: [] }]
  let effort = 10 * (text.length + maxAddress) // letters that may be read in search of links' addresses

  const put = (...parts: Inline[]) => add(opens.at(-1)!.parts, parts)
  const write = (letters: string) => put({ type: 'text', text: letters })
  function begin(open: Omit<Open, 'parts'>) {
    opens.push({ ...open, parts: [] })
    if (opens.length > maxOpen) isText(1)
  }
  // The marks of `opens[at]` are text. What began after them may still end.
  function isText(at: number) {
    const [{ text, parts }] = opens.splice(at, 1) as [Open]
    add(opens[at - 1]!.parts, [{ type: 'text', text }, ...parts])
  }
  // Returns what follows `opens[at]`. Marks that began after it have found no end.
  function take(at: number): Inline[] {
    while (opens.length > at + 1) isText(at + 1)
    return opens.pop()!.parts
  }

  function emphasize(run: string, at: number) {
    const mark = run[0]!,
      before = letterBefore(text, at),
      after = letterAt(text, at + run.length)
    const starts = !isBlank(after) && (!isSign(after) || separates(before)),
      stops = !isBlank(before) && (!isSign(before) || separates(after))
    const mayOpen = starts && (mark !== '_' || !stops || isSign(before)),
      mayClose = stops && (mark !== '_' || !starts || isSign(after))
    // "*a**b*" is a single emphasis.
    const fits = (open: Open) =>
      open.text[0] === mark && (!(open.closes || mayOpen) || run.length % 3 === 0 || (open.length + run.length) % 3 > 0)
    let left = run
    while (mayClose && left) {
      const found = opens.findLastIndex(fits)
      if (found < 0) break
      const open = opens[found]!,
        size = Math.min(2, left.length, open.text.length),
        parts = take(found)
      if (open.text.length > size) begin({ ...open, text: open.text.slice(size) })
      put({ type: mark === '~' ? 'del' : size === 2 ? 'strong' : 'em', parts })
      left = left.slice(size)
    }
    if (left && mayOpen) begin({ text: left, length: run.length, end: at + run.length, closes: mayClose })
    else write(left)
  }

  // The address in "(https://…)" at this place, perhaps with a title, and where the text goes on
  function addressAt(at: number): [href: string, end: number] | undefined {
    if (text[at] !== '(') return
    const most = Math.min(text.length, at + maxAddress)
    for (let end = at, depth = 0; end < most && effort > 0; end++, effort--) {
      if (text[end] === '\\') end++
      else if (text[end] === '(') depth++
      else if (text[end] === ')' && !--depth) {
        const inside = text.slice(at + 1, end).trim(),
          [, bare, whole] = inside.match(/^(?:<([^<>\n]*)>|(\S*))(?:\s+["'(][^]*)?$/) ?? []
        return bare === undefined && whole === undefined ? undefined : [unescaped(bare ?? whole!), end + 1]
      }
    }
  }
  // The same for "[name]", or for text that is a name itself
  function namedAt(at: number, label: string): [href: string, end: number] | undefined {
    if (!links.size || label.length > 200) return
    const name = text.slice(at, at + 200).match(/^\[([^[\]]*)\]/),
      href = links.get(linkName(name?.[1] || label))
    return href === undefined ? undefined : [href, at + (name?.[0].length ?? 0)]
  }
  function closeBracket(at: number): number {
    const place = opens.findLastIndex(open => open.text.endsWith('[')),
      open = opens[place]
    const found = open && (addressAt(at + 1) ?? namedAt(at + 1, text.slice(open.end, at)))
    if (!found) {
      if (open) isText(place)
      write(']')
      return at + 1
    }
    const parts = take(place)
    if (open.text === '![')
      put(...parts) // pictures aren't loaded, and their names stand for them
    else put({ type: 'link', href: found[0], parts: withoutLinks(parts) })
    return found[1]
  }

  function bareAddress(at: number): string {
    const letters = opens.some(open => open.text.endsWith('[')) ? /[^\s<\]]+/y : /[^\s<]+/y
    letters.lastIndex = at
    return withoutEnd(letters.exec(text)![0])
  }

  let at = 0
  special.lastIndex = 0
  for (let found; (found = special.exec(text)); special.lastIndex = at) {
    const { 0: run, index } = found
    write(text.slice(at, index))
    at = index + run.length
    if (run.endsWith('\n')) put({ type: 'break' })
    else if (run[0] === '\\') write(run[1]!)
    else if (run[0] === '`') {
      const end = ends.get(index)
      if (end === undefined) write(run)
      else {
        const code = text.slice(at, end).replaceAll('\n', ' ')
        put({
          type: 'code',
          text: code.startsWith(' ') && code.endsWith(' ') && code.trim() ? code.slice(1, -1) : code,
        })
        at = end + run.length
      }
    } else if (run === ']') at = closeBracket(index)
    else if (run.endsWith('[')) begin({ text: run, length: run.length, end: at, closes: false })
    else if (/^(\*{1,3}|_{1,3}|~~)$/.test(run)) emphasize(run, index)
    else if (/^(?:[*_~]|<(?!https?:))/i.test(run)) write(run)
    else {
      const address = run[0] === '<' ? run.slice(1, -1) : bareAddress(index)
      if (run[0] !== '<') at = index + address.length
      const href = /^www/i.test(address) ? `http://${address}` : address
      put({ type: 'link', href, parts: [{ type: 'text', text: address }] })
    }
  }
  write(text.slice(at))
  return take(0)
}
