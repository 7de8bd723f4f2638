// The selected clips, shared by the viewer, the lanes and the inspector.
import { alone, inFront, isSound, linkedWith, unlinked } from './clips'
import { reel } from './reel.svelte'
import type { Clip, Edit, Scene } from './scene'
import { ui } from './ui.svelte'

class Selection {
  #ids = $state.raw<readonly string[]>([]) // the inspector shows the last one
  #from: string | null = null
  #touched = false // whether the user has done something since an agent selected a clip

  // Ignores clips that have been removed.
  readonly ids = $derived(this.#ids.filter(id => reel.clips.has(id)))
  readonly clips: Clip[] = $derived(this.ids.map(id => reel.clips.get(id)!))
  readonly clip: Clip | undefined = $derived(this.clips.at(-1))
  readonly set = $derived(new Set(this.ids))
  readonly count = $derived(new Set(this.clips.map(({ id, link_id = id }) => link_id)).size) // a film and its sound are one

  // A film and its sound are selected together, unless the user has turned links off.
  #with = (ids: readonly string[]) => (ui.linked.value ? linkedWith(reel.scene, ids) : ids)
  // Without links, an edit only changes the selected clips.
  meant = (edit: Edit): Edit => (ui.linked.value ? edit : alone(this.ids, edit))
  loosened = (scene: Scene): Scene => (ui.linked.value ? scene : unlinked(scene, this.ids))

  // The selected clips that can have the same look or volume as one of them.
  like = (clip: Clip) => {
    const clips = this.clips.filter(one => isSound(one) === isSound(clip) && !one.locked)
    return clips.some(({ id }) => id === clip.id) ? clips : [clip]
  }
  // Those that can have the same place.
  besides = (clip: Clip) => {
    const clips = inFront(this.like(clip))
    return clips.some(({ id }) => id === clip.id) ? clips : [clip]
  }

  only(id: string) {
    this.#ids = [...this.#with([id]).filter(other => other !== id), id]
    this.#from = id
  }
  all(ids: readonly string[]) {
    this.#ids = ids
    this.#from = ids[0] ?? null
  }
  // Selects clips that were just placed. The inspector shows the first of them, and a film rather than its sound.
  placed(ids: readonly string[]) {
    const isHeard = (id: string) => isSound(reel.clips.get(id)!)
    const [seen, heard] = [ids.filter(id => !isHeard(id)), ids.filter(isHeard)]
    this.#ids = [...seen, ...heard].reverse()
    this.#from = this.#ids.at(-1) ?? null
  }
  // Selects the clip that an agent works on, unless the user is working on another one: the next key press is meant for
  // that.
  lead(id: string) {
    if (this.#touched && this.clip) return
    this.only(id)
    this.#touched = false
  }
  touch = () => void (this.#touched = true)
  clear = () => this.all([])
  // Ctrl adds or removes a clip. Shift selects the range of `order` between the last clip and this one.
  click(id: string, event: { ctrlKey: boolean; metaKey: boolean; shiftKey: boolean }, order: readonly string[]) {
    const both = this.#with([id])
    if (event.ctrlKey || event.metaKey) {
      const others = this.#ids.filter(other => !both.includes(other))
      this.#ids = this.#ids.includes(id) ? others : [...others, ...both.filter(other => other !== id), id]
      this.#from = id
    } else if (event.shiftKey && this.#from && order.includes(this.#from)) {
      const [a, b] = [order.indexOf(this.#from), order.indexOf(id)].sort((a, b) => a - b) as [number, number]
      this.#ids = [...this.#with(order.slice(a, b + 1)).filter(other => other !== id), id]
    } else this.only(id)
  }
}
export const selection = new Selection()
