// Finds the code in an agent's answer, and what it would change.
export type Code = { html: string; css: string; script: string }

const names: Record<string, keyof Code> = { html: 'html', css: 'css', js: 'script', javascript: 'script' }

// If there are several blocks of a kind, uses the last one.
export function codeIn(answer: string): Partial<Code> {
  const found: Partial<Code> = {}
  for (const [, kind, text] of answer.matchAll(/^```(\w+)[^\n]*\n(.*?)^```/gms)) {
    const name = names[kind!.toLowerCase()]
    if (name) found[name] = text
  }
  return found
}

// Returns the removed and added lines, without the common ones at the start and end.
export function difference(before: string, after: string): { gone: string[]; new: string[] } {
  const [old, next] = [before.trimEnd().split('\n'), after.trimEnd().split('\n')]
  let head = 0
  while (head < old.length && head < next.length && old[head] === next[head]) head++
  let tail = 0
  while (
    tail < old.length - head &&
    tail < next.length - head &&
    old[old.length - 1 - tail] === next[next.length - 1 - tail]
  )
    tail++
  return { gone: old.slice(head, old.length - tail), new: next.slice(head, next.length - tail) }
}

// Finds the tag at a position and gives it an attribute that identifies it for events. Returns null if there is no tag.
export function anchorAt(
  html: string,
  at: number,
  anchor: string,
): { at: number; insert: string; name: string } | { known: string; name: string } | null {
  const begin = html.lastIndexOf('<', at)
  const tag = begin < 0 ? null : html.slice(begin).match(/^<([a-z][\w-]*)((?:[^>"']|"[^"]*"|'[^']*')*)>/i)
  if (!tag) return null
  const known = tag[2]!.match(/data-hc-anchor\s*=\s*["']?([\da-f]{32})/i)?.[1]
  const text = html
    .slice(begin + tag[0].length)
    .match(/^[^<]*/)![0]
    .trim()
    .slice(0, 24)
  const name = text || tag[1]!.toLowerCase()
  return known ? { known, name } : { at: begin + 1 + tag[1]!.length, insert: ` data-hc-anchor="${anchor}"`, name }
}
