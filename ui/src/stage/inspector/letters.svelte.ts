// The letters that were last selected, in a text field or on the picture. The panel's fields only change those, until
// the text or the selection of layers changes.
import type { Command } from '../../film/document/command'
import { isLayer, wordOf, type Layer, type Owner, type Value } from '../../film/document/document'
import { tables } from '../../film/document/tables.svelte'
import { looksNeed, putInBox } from '../../film/edits/needs'
import { letterAt, lettersOf, withStyle } from '../../film/edits/styles'
import { selection } from '../../film/selection.svelte'
import { settled } from './settled'

interface Range {
  start: number
  end: number
}
interface Some extends Range {
  layer: Layer
}

// Returns the letters' own values of a property, without duplicates.
export function ownLook({ layer, start, end }: Some, prop: string): (Value | undefined)[] {
  const found = Array.from(
    { length: end - start },
    (_, index) =>
      layer.text_styles?.find(style => style.start <= start + index && style.end > start + index)?.props[prop],
  )
  return [...new Map(found.map(value => [JSON.stringify(value), value])).values()]
}
// Without a value, the letters look like the rest of the text again.
export const setLook = ({ layer, start, end }: Some, prop: string, value?: Value): Command[] => [
  ...settled(layer, putInBox(layer)),
  ...looksNeed(layer, prop, value),
  { op: 'set_text_styles', layer: layer.id, styles: withStyle(layer.text_styles ?? [], start, end, prop, value) },
]

class Letters {
  #chosen = $state.raw<(Range & { layer: string; text: string; choice: readonly string[] }) | null>(null)

  of(layer: Layer): Range | null {
    const chosen = this.#chosen
    return chosen?.layer === layer.id && chosen.choice === selection.choice && chosen.text === wordOf(layer.props?.text)
      ? chosen
      : null
  }
  // Returns the letters that a field for this property would change.
  for([layer, ...others]: Owner[], prop: string): Some | null {
    if (others.length || !isLayer(layer!) || !tables.textStyles.some(({ name }) => name === prop)) return null
    const range = this.of(layer)
    return range && { ...range, layer }
  }
  // Selecting all letters is the same as selecting none.
  choose(layer: string, text: string, { start, end }: Range) {
    const some = start < end && end - start < lettersOf(text).length
    this.#chosen = some ? { layer, text, start, end, choice: selection.choice } : null
  }
  // `start` and `end` are positions in a text field.
  read(layer: string, text: string, start: number, end: number) {
    this.choose(layer, text, { start: letterAt(text, start), end: letterAt(text, end) })
  }
  drop = () => void (this.#chosen = null)
}
export const letters = new Letters()
