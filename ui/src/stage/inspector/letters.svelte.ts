// The letters that were last chosen in a text field: they stay while the panel's other fields are used.
import { letterAt } from '../../film/edits/styles'

class Letters {
  #chosen = $state.raw<{ layer: string; start: number; end: number } | null>(null)

  of = (layer: string) => (this.#chosen?.layer === layer ? this.#chosen : null)
  choose(layer: string, { start, end }: { start: number; end: number }) {
    this.#chosen = start < end ? { layer, start, end } : null
  }
  read(layer: string, field: HTMLTextAreaElement) {
    this.choose(layer, {
      start: letterAt(field.value, field.selectionStart),
      end: letterAt(field.value, field.selectionEnd),
    })
  }
}
export const letters = new Letters()
