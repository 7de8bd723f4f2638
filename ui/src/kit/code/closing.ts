// The code field adds a closing tag when a tag is opened. If the user types it anyway, the added one is replaced.
import { Prec } from '@codemirror/state'
import { EditorView } from '@codemirror/view'

// Returns the length of the tag behind `at` that a ">" typed there would duplicate, or 0 if that tag is needed.
export function doubled(text: string, at: number): number {
  const name = /<\/([\w-]+)\s*$/.exec(text.slice(0, at))?.[1]
  const next = name && new RegExp(`^\\s*</${name}\\s*>`, 'i').exec(text.slice(at))?.[0]
  if (!next) return 0
  const count = (start: string) => [...text.matchAll(new RegExp(`<${start}${name}(?![\\w-])`, 'gi'))].length
  return count('/') > count('') ? next.length : 0
}

export const typedOver = Prec.high(
  EditorView.inputHandler.of((view, from, to, text) => {
    const { doc } = view.state
    const length = text === '>' && from === to ? doubled(doc.toString(), from) : 0
    // Also keeps the field from completing the name after "</", since users who type on would get it twice.
    const begins = text === '/' && doc.sliceString(from - 1, from) === '<'
    if (!length && !begins) return false
    view.dispatch({
      changes: { from, to: to + length, insert: text },
      selection: { anchor: from + 1 },
      userEvent: 'input.type',
    })
    return true
  }),
)
