// Values of keyed properties under the playhead.
import { call } from '../native/native'
import { isLayer, keysOf, partsOf, type Layer, type Owner, type Value } from './document'
import { hasKeys } from './edits'
import { film } from './film.svelte'
import { player } from './player.svelte'
import { selection } from './selection.svelte'
import type { Def } from './tables.svelte'

class Samples {
  #values = $state.raw(new Map<string, Record<string, Value>>())
  #busy = false
  #again = false

  // A part moves with its layer: in source time where the layer has one.
  time(layer: Layer, owner: Owner): number {
    const now = player.boardTime
    const timed = Object.keys(layer.props ?? {}).some(name => name.startsWith('time.'))
    const drawn = ['shape', 'solid', 'text'].includes(layer.kind.type)
    const inSource = isLayer(owner) || layer.parts?.shapes?.some(part => part === owner || JSON.stringify(part).includes(`"id":"${owner.id}"`))
    if (!timed || !drawn || !inSource) return now
    const { 'time.source_in': from = 0, 'time.speed': speed = 1 } = layer.props as Record<string, number>
    return from + (now - layer.range.start) * speed
  }

  follow = () => {
    void [film.revision, player.frame, selection.layers]
    this.#ask()
  }
  async #ask() {
    if (this.#busy) return void (this.#again = true)
    this.#busy = true
    do {
      // While the film plays, values are only looked at.
      if (player.playing) await new Promise(done => setTimeout(done, 150))
      this.#again = false
      const owners = selection.layers.slice(0, 16).flatMap(layer => [layer as Owner, ...partsOf(layer)].filter(hasKeys).map(owner => [layer, owner] as const))
      const { revision } = film
      const values = await Promise.all(owners.map(async ([layer, owner]) => {
        const seconds = Math.max(0, this.time(layer, owner))
        return [owner.id, await call<Record<string, Value>>('stage_sample', { revision, target: owner.id, seconds }).catch(() => null)] as const
      }))
      if (revision !== film.revision) { this.#again = true; continue }
      this.#values = new Map(values.filter((entry): entry is [string, Record<string, Value>] => entry[1] !== null))
    } while (this.#again)
    this.#busy = false
  }

  value(owner: Owner, def: Pick<Def, 'name' | 'default'>): Value {
    return (
      film.held(owner.id, def.name) ??
      (keysOf(owner, def.name).length ? this.#values.get(owner.id)?.[def.name] ?? keysOf(owner, def.name)[0]!.value : undefined) ??
      owner.props?.[def.name] ?? def.default
    )
  }
}
export const samples = new Samples()
