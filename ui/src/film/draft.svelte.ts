// A layer that is still being made: panels change it like any other, and the film hears of it when it is done.
import { changed } from './document/ahead'
import type { Command } from './document/command'
import type { Layer, PropPath } from './document/document'

class Draft {
  #kept = $state.raw<Layer | null>(null)
  #shown = $state.raw<Layer | null>(null) // while a drag goes on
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
  // Whether these edits are its own.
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
