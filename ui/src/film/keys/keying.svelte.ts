// Which keys are selected, and the one curve that is in hand.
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

// Keys on their way can't be drawn, but what they make of the present moment can.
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

class Keying {
  #refs = $state.raw<KeyRef[]>([]) // only those of selected layers count
  curve = $state.raw<{ owner: string; prop: string } | null>(null)

  readonly list = $derived(
    this.#refs.length
      ? chosen(this.#refs, ownerOf).flatMap(one => {
          const layer = layerOf(one.owner)
          return layer && selection.set.has(layer.id)
            ? [{ ...one, speed: clockOf(layer, one.owner, one.prop)?.speed ?? 1 }]
            : []
        })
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
  }
  clear = () => {
    if (this.#refs.length) this.#refs = []
  }
  has = (refs: KeyRef[]) => refs.every(ref => this.ids.has(refId(ref)))
  // Across layers: they are selected with their keys.
  frame(refs: KeyRef[]) {
    this.#refs = refs
    const layers = [...new Set(refs.flatMap(ref => layerOf(ownerOf(ref.owner)!)?.id ?? []))]
    if (layers.length) selection.all(layers)
  }
  // Ctrl and Shift add or take away; a click on one of them keeps them all, for a drag.
  click(refs: KeyRef[], add: boolean) {
    const [all, ids] = [this.has(refs), new Set(refs.map(refId))]
    if (add)
      this.#refs = all
        ? this.refs.filter(ref => !ids.has(refId(ref)))
        : [...this.refs.filter(ref => !ids.has(refId(ref))), ...refs]
    else if (!all) this.#refs = refs
  }
  speed({ owner: id, prop }: KeyRef): number {
    const owner = ownerOf(id)
    const layer = owner && layerOf(owner)
    return (layer && clockOf(layer, owner, prop)?.speed) ?? 1
  }
  // After a move the same keys stand elsewhere.
  follow(refs: KeyRef[], by: number) {
    this.#refs = refs.map(ref => ({ ...ref, time: Math.max(0, ref.time + by * this.speed(ref)) }))
  }
}
export const keying = new Keying()
