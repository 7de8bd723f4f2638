// Which parts are unfolded, as long as the page lives.
import { SvelteSet } from 'svelte/reactivity'

class Opened {
  #ids = new SvelteSet<string>()
  has = (id: string) => this.#ids.has(id)
  show = (id: string) => void this.#ids.add(id)
  toggle(id: string) {
    if (!this.#ids.delete(id)) this.#ids.add(id)
  }
}
export const opened = new Opened()
