// The field writes the closing tag when a tag is opened. Who types it all the same means that one.
import { Prec } from '@codemirror/state'
import { EditorView } from '@codemirror/view'

// How long the tag behind `at` is that a ">" typed there would double; 0: it would close something else.
export function doubled(text: string, at: number): number {
  const name = /<\/([\w-]+)\s*$/.exec(text.slice(0, at))?.[1]
  const next = name && new RegExp(`^\\s*</${name}\\s*>`, 'i').exec(text.slice(at))?.[0]
  if (!next) return 0
  const count = (start: string) => [...text.matchAll(new RegExp(`<${start}${name}(?![\\w-])`, 'gi'))].length
  return count('/') > count('') ? next.length : 0
}

export const typedOver = Prec.high(
  EditorView.inputHandler.of((view, from, to, text) => {
    const length = text === '>' && from === to ? doubled(view.state.doc.toString(), from) : 0
    if (!length) return false
    view.dispatch({
      changes: { from, to: from + length, insert: text },
      selection: { anchor: from + 1 },
      userEvent: 'input.type',
    })
    return true
  }),
)
