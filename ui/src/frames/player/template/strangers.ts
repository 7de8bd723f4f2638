// Finds names in a template's markup that stand for nothing. They would be drawn as empty texts and lists, without an
// error.
import type { Warning } from '../protocol'
import { loop, slots } from './build'
import { parse } from './expression'
import { itemFor, sizesFor } from './given'

const [sizes, inLoop] = [sizesFor(1, 1, 1, 1), itemFor(0, 1)].map(Object.keys) as [string[], string[]]

// `html` is the text of `content`, and `values` has the names that the module takes.
export function strangersIn(content: DocumentFragment, html: string, values: readonly string[]): Warning[] {
  const found = new Map<string, Warning>()
  const check = (text: string, known: ReadonlySet<string>) => {
    for (const name of parse(text).names) {
      if (known.has(name) || found.has(name)) continue
      const at = html.indexOf(text)
      const line = at < 0 ? null : html.slice(0, at).split('\n').length
      const message = `${name} 라는 값이 없어요. params_schema 에 있는 값: ${values.join(' · ') || '없음'}`
      found.set(name, { pane: 'html', line, message })
    }
  }
  const slotsOf = (text: string, known: ReadonlySet<string>) => {
    for (const [, inner] of text.matchAll(slots)) check(inner!, known)
  }
  function walk(node: Node, known: ReadonlySet<string>) {
    if (node.nodeType === Node.TEXT_NODE) return slotsOf(node.nodeValue!, known)
    if (node instanceof Element) {
      const [, item, list] = node.getAttribute('each')?.match(loop) ?? []
      if (item) {
        check(list!, known)
        known = new Set([...known, item, ...inLoop])
      }
      for (const { name, value } of node.attributes)
        if (name === 'if' || name.startsWith('class:')) check(value, known)
        else if (name !== 'each') slotsOf(value, known)
    }
    node.childNodes.forEach(child => walk(child, known))
  }
  walk(content, new Set([...values, ...sizes]))
  return [...found.values()]
}
