// The selected keys, and the active curve.
import { clockOf } from '../document/clocks'
import { isNumeric, valueAt } from './curves'
import { isLayer, partsOf, pathOf, type Key, type Layer, type Owner } from '../document/document'
import { film } from '../film.svelte'
import { chosen, refId, type KeyRef } from './keys'
import { preview } from '../preview'
import { samples } from './samples.svelte'
import { selection } from '../selection.svelte'

export const ownerOf = (id: string): Owner | undefined => {
  const layer = film.layer(id)
  if (layer) return layer
  const place = film.parts.get(id)
  return place && [...partsOf(place.layer)].find(part => part.id === id)
}
export const layerOf = (owner: Owner): Layer | undefined => (isLayer(owner) ? owner : film.parts.get(owner.id)?.layer)

// Previews can't move keys, but they can show the resulting values at the playhead.
export function lookAhead(channels: { owner: Owner; prop: string; keys: Key[] }[]) {
  preview.show(
    channels
      .filter(({ keys }) => isNumeric(keys))
      .map(({ owner, prop, keys }) => {
        const time = samples.time(owner, prop)
        return { op: 'set_key', path: pathOf(owner, prop), time, value: valueAt(keys, time) }
      }),
  )
}

const layersOf = (refs: KeyRef[]) => {
  const owners = refs.flatMap(({ owner }) => ownerOf(owner) ?? [])
  return [...new Set(owners.flatMap(owner => layerOf(owner)?.id ?? []))]
}

class Keying {
  #refs = $state.raw<KeyRef[]>([])
  #choice = $state.raw(selection.choice) // the selection of layers: if it changes, the keys are deselected
  curve = $state.raw<{ owner: string; prop: string } | null>(null)

  readonly list = $derived(
    this.#refs.length && this.#choice === selection.choice
      ? chosen(this.#refs, ownerOf)
          .filter(({ owner }) => selection.set.has(layerOf(owner)!.id)) // and can be seen
          .map(one => ({ ...one, speed: clockOf(layerOf(one.owner)!, one.owner, one.prop)?.speed ?? 1 }))
      : [],
  )
  readonly refs = $derived(
    this.list.flatMap(({ owner, prop, picked }) => picked.map(({ time }): KeyRef => ({ owner: owner.id, prop, time }))),
  )
  readonly ids = $derived(new Set(this.refs.map(refId)))
  readonly some = $derived(this.refs.length > 0)
  readonly free = $derived(this.list.filter(({ owner }) => !layerOf(owner)?.locked))

  set(refs: KeyRef[]) {
    this.#refs = refs
    this.#choice = selection.choice
  }
  clear = () => {
    if (this.#refs.length) this.#refs = []
  }
  has = (refs: KeyRef[]) => refs.every(ref => this.ids.has(refId(ref)))
  // Selects keys of several layers, and the layers too.
  frame(refs: KeyRef[]) {
    const layers = layersOf(refs)
    if (layers.length) selection.all(layers)
    this.set(refs)
  }
  // Ctrl and Shift add or remove keys. A click on a selected key keeps the selection, so that it can be dragged.
  click(refs: KeyRef[], add: boolean) {
    const [all, ids] = [this.has(refs), new Set(refs.map(refId))]
    if (all && !add) return
    const others = add ? this.refs.filter(ref => !ids.has(refId(ref))) : []
    const more = layersOf(refs).filter(id => !selection.set.has(id))
    if (more.length) selection.all(add ? [...selection.ids, ...more] : more)
    this.set(all ? others : [...others, ...refs])
  }
  speed({ owner: id, prop }: KeyRef): number {
    const owner = ownerOf(id)
    const layer = owner && layerOf(owner)
    return (layer && clockOf(layer, owner, prop)?.speed) ?? 1
  }
  // Updates the selection after its keys have moved.
  follow(refs: KeyRef[], by: number) {
    this.#refs = refs.map(ref => ({ ...ref, time: Math.max(0, ref.time + by * this.speed(ref)) }))
  }
}
export const keying = new Keying()
