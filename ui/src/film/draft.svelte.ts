// A layer that isn't part of the film yet. Panels can change it like any other, and it is added when it is done.
import { changed } from './document/ahead'
import type { Command } from './document/command'
import type { Layer, PropPath } from './document/document'

class Draft {
  #kept = $state.raw<Layer | null>(null)
  #shown = $state.raw<Layer | null>(null) // the state during a drag
  get layer() {
    return this.#shown ?? this.#kept
  }

  begin(layer: Layer) {
    this.#kept = layer
    this.#shown = null
  }
  end() {
    this.#kept = this.#shown = null
  }
  // Whether all of these edits are for the draft.
  takes = (commands: Command[]) =>
    !!this.#kept &&
    commands.length > 0 &&
    commands.every(({ path }) => (path as PropPath | undefined)?.target === this.#kept!.id)
  show(commands: Command[]) {
    this.#shown = commands.reduce(changed, this.#kept!)
  }
  keep(commands: Command[]) {
    this.#kept = commands.reduce(changed, this.#kept!)
    this.#shown = null
  }
  drop() {
    this.#shown = null
  }
}
export const draft = new Draft()
