// The user's favourite and recently used modules.
import { Pref } from '../../kit/prefs.svelte'

const most = 12

class Favourites {
  #liked = new Pref<string[]>('cut-liked-modules', [])
  #recent = new Pref<string[]>('cut-recent-modules', [])
  get liked(): readonly string[] {
    return this.#liked.value
  }
  get recent(): readonly string[] {
    return this.#recent.value
  }

  like(id: string, wanted = !this.liked.includes(id)) {
    const others = this.liked.filter(other => other !== id)
    this.#liked.value = wanted ? [...others, id] : others
  }
  used(id: string) {
    this.#recent.value = [id, ...this.recent.filter(other => other !== id)].slice(0, most)
  }
}
export const favourites = new Favourites()
