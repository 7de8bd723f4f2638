// The values of animated properties at the playhead.
import { call } from '../../native/native'
import { keyTimeAt } from '../document/clocks'
import { isLayer, keysOf, partsOf, pathName, pathOf, type Owner, type PropPath, type Value } from '../document/document'
import type { Command } from '../document/command'
import { valueAt } from './curves'
import { hasKeys } from '../edits/edits'
import { film } from '../film.svelte'
import { player } from '../playing/player.svelte'
import { selection } from '../selection.svelte'
import { played } from '../document/source'
import type { Def } from '../document/tables.svelte'

class Samples {
  #values = $state.raw(new Map<string, Record<string, Value>>())
  #live = $state.raw<ReadonlyMap<string, Value>>(new Map())
  #busy = false
  #again = false

  // Returns the playhead's time in the time that the owner's keys use.
  time(owner: Owner, prop?: string): number {
    const part = isLayer(owner) ? null : film.parts.get(owner.id)
    const layer = isLayer(owner) ? owner : part?.layer
    if (!layer) return player.calmTime
    return Math.max(0, keyTimeAt(layer, owner, prop, player.calmTimeOf(layer)))
  }

  follow = () => {
    void [film.revision, player.calmTime, selection.layers]
    this.#ask()
  }
  async #ask() {
    if (this.#busy) return void (this.#again = true)
    this.#busy = true
    do {
      this.#again = false
      const owners = selection.layers.slice(0, 16).flatMap(layer => [layer as Owner, ...partsOf(layer)].filter(hasKeys))
      const { revision } = film
      const values = await Promise.all(
        owners.map(
          async owner =>
            [
              owner.id,
              await call<Record<string, Value>>('stage_sample', {
                revision,
                target: owner.id,
                seconds: this.time(owner),
              }).catch(() => null),
            ] as const,
        ),
      )
      if (revision !== film.revision) {
        this.#again = true
        continue
      }
      this.#values = new Map(values.filter((entry): entry is [string, Record<string, Value>] => entry[1] !== null))
    } while (this.#again)
    this.#busy = false
  }

  // Shows the values that a drag on the picture sets, while it lasts.
  during(commands: Command[]) {
    this.#live = new Map(
      commands.map(({ path, value }) => [`${(path as PropPath).target} ${pathName(path as PropPath)}`, value as Value]),
    )
  }

  value(owner: Owner, def: Pick<Def, 'name' | 'default'>): Value {
    const live = this.#live.get(`${owner.id} ${def.name}`)
    if (live !== undefined) return live
    if (pathOf(owner, def.name).sub) {
      const keys = keysOf(owner, def.name)
      return film.held(owner.id, def.name) ?? (keys.length ? valueAt(keys, this.time(owner, def.name)) : def.default)
    }
    return (
      film.held(owner.id, def.name) ??
      (keysOf(owner, def.name).length
        ? (this.#values.get(owner.id)?.[def.name] ?? keysOf(owner, def.name)[0]!.value)
        : undefined) ??
      owner.props?.[def.name] ??
      (def.name === 'time.remap' && isLayer(owner) ? played(owner, this.time(owner, def.name)) : def.default)
    )
  }
}
export const samples = new Samples()
