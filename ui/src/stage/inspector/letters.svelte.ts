// The letters that were last chosen, in a text field or on the picture: they stay while the panel's other fields are
// used, as long as they are the same letters.
import { wordOf, type Layer } from '../../film/document/document'
import { letterAt } from '../../film/edits/styles'

class Letters {
  #chosen = $state.raw<{ layer: string; text: string; start: number; end: number } | null>(null)

  of = (layer: Layer) =>
    this.#chosen?.layer === layer.id && this.#chosen.text === wordOf(layer.props?.text) ? this.#chosen : null
  choose(layer: string, text: string, { start, end }: { start: number; end: number }) {
    this.#chosen = start < end ? { layer, text, start, end } : null
  }
  // Places are counted as text fields do.
  read(layer: string, text: string, start: number, end: number) {
    this.choose(layer, text, { start: letterAt(text, start), end: letterAt(text, end) })
  }
  drop = () => void (this.#chosen = null)
}
export const letters = new Letters()
