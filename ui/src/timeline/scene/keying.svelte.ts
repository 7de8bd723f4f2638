// The chosen keys of the selected clip, in the lanes and on the curves.
import { keyedOf, writeKeys, type Keyed, type ValueKey } from './keyed'
import { reel } from './reel.svelte'
import type { Clip, Edit } from './scene'
import { selection } from './selection.svelte'

const nameOf = (value: string, time: number) => `${value} ${Math.round(time * 100)}`

class Keying {
  #clip = $state<string | null>(null)
  #chosen = $state.raw<ReadonlySet<string>>(new Set())
  curve = $state<string | null>(null) // the value whose curve is being edited

  // The animated values of the selected clip, without the changes of a drag.
  readonly clip: Clip | undefined = $derived(selection.clip && reel.settled.get(selection.clip.id))
  readonly values: Keyed[] = $derived(this.clip ? keyedOf(this.clip, reel.moduleOf(this.clip), reel.scene.fps) : [])
  readonly chosen = $derived(this.#clip === this.clip?.id ? this.#chosen : new Set<string>())
  readonly some = $derived(this.chosen.size > 0)

  has = (value: Keyed, time: number) => this.chosen.has(nameOf(value.id, time))
  set(keys: readonly { value: Keyed; time: number }[], add = false) {
    this.#chosen = new Set([...(add ? this.chosen : []), ...keys.map(({ value, time }) => nameOf(value.id, time))])
    this.#clip = this.clip?.id ?? null
    // The buttons beside the curves change the value whose keys are marked.
    if (keys.length && !keys.some(({ value }) => value.id === this.curve)) this.curve = keys[0]!.value.id
  }
  toggle(value: Keyed, time: number) {
    const name = nameOf(value.id, time)
    this.#chosen = this.chosen.has(name)
      ? new Set([...this.chosen].filter(other => other !== name))
      : new Set([...this.chosen, name])
    this.#clip = this.clip?.id ?? null
  }
  clear = () => this.set([])

  // Returns the time of the first chosen key.
  first = () =>
    Math.min(...this.values.flatMap(value => value.keys.filter(key => this.has(value, key.time)).map(key => key.time)))

  // Changes each chosen key by a function, or removes it if that returns null. With `copy`, the old keys stay.
  edit(change: (key: ValueKey, value: Keyed) => ValueKey | null, copy = false): Edit {
    const [clip, edits] = [this.clip?.id ?? '', [] as Edit[]]
    for (const value of this.values) {
      const mine = value.keys.filter(key => this.has(value, key.time))
      if (!mine.length) continue
      const others = copy ? value.keys : value.keys.filter(key => !mine.includes(key))
      const next = mine.flatMap(key => change(key, value) ?? [])
      edits.push(writeKeys(clip, value, [...others, ...next]))
    }
    return scene => edits.reduce((scene, edit) => edit(scene), scene)
  }
  shifted = (by: number, copy = false) => this.edit(key => ({ ...key, time: key.time + by }), copy)
  // Called when the chosen keys have been moved, so that they stay chosen.
  follow(by: number) {
    this.#chosen = new Set(
      [...this.#chosen].map(name => {
        const at = name.lastIndexOf(' ')
        return nameOf(name.slice(0, at), Number(name.slice(at + 1)) / 100 + by)
      }),
    )
  }
  remove() {
    const edit = this.edit(() => null)
    this.clear()
    return reel.change('키 지우기', edit)
  }
}
export const keying = new Keying()
