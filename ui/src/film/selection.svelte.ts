// The selection, shared by viewer, timeline and inspector.
import { film } from './film.svelte'
import type { Layer } from './document/document'
import { player } from './playing/player.svelte'

function isShown(id: string): boolean {
  const board = film.layers.get(id)?.board.id
  return board !== undefined && (board === player.scene?.artboard || board === film.project.overlay)
}

class Selection {
  #ids = $state.raw<string[]>([]) // layers; panels show the one that was selected last
  #from: string | null = null

  // A new list after each selection, even if it contains the same layers.
  get choice(): readonly string[] {
    return this.#ids
  }
  // Deleted layers aren't selected, and those of other scenes only when these are shown again: nobody would see what keys
  // and panels do to them.
  readonly ids = $derived(this.#ids.filter(isShown))
  readonly layers = $derived(this.ids.map(id => film.layer(id)!))
  readonly layer: Layer | undefined = $derived(this.layers.at(-1))
  readonly set = $derived(new Set(this.ids))

  only(id: string) {
    this.#ids = [id]
    this.#from = id
  }
  all(ids: string[]) {
    this.#ids = ids
    this.#from = ids[0] ?? null
  }
  // Selects layers that are still being made. Keys that are pressed meanwhile don't affect other layers.
  async expect(ids: string[], made: Promise<unknown>) {
    const before = this.#ids
    this.all(ids)
    if (!(await made) && this.#ids === ids) this.#ids = before
  }
  clear() {
    this.all([])
  }
  // Ctrl adds or removes a layer, Shift selects the range within `order`.
  click(id: string, event: { ctrlKey: boolean; metaKey: boolean; shiftKey: boolean }, order: string[]) {
    if (event.ctrlKey || event.metaKey) {
      this.#ids = this.#ids.includes(id) ? this.#ids.filter(other => other !== id) : [...this.#ids, id]
      this.#from = id
    } else if (event.shiftKey && this.#from && order.includes(this.#from)) {
      const [a, b] = [order.indexOf(this.#from), order.indexOf(id)]
      const range = order.slice(Math.min(a, b), Math.max(a, b) + 1)
      this.#ids = a < b ? range : range.reverse()
    } else this.only(id)
  }
}
export const selection = new Selection()
