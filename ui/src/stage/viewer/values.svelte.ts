// The placement of layers in the current frame: their values, and the resulting matrices.
import { keysOf, type Layer, type Value } from '../../film/document/document'
import { film } from '../../film/film.svelte'
import { valueAt } from '../../film/keys/curves'
import { samples } from '../../film/keys/samples.svelte'
import { multiply, ownMatrix } from '../../kit/picture/geometry'
import { parentMatrix, placementOf } from '../../film/edits/placing'

// The values reported by the drawing thread, by layer.
class Sampled {
  values = $state.raw<ReadonlyMap<string, Record<string, Value>>>(new Map())
}
export const sampled = new Sampled()

// Fixed values come from the film, because the thread reports them later after an edit. It never reports values of
// groups, or skew.
export function valuesOf(layer: Layer): Record<string, Value | undefined> {
  const fixed = Object.entries(layer.props ?? {}).filter(([prop]) => !keysOf(layer, prop).length)
  const moving = Object.entries(layer.channels ?? {}).filter(([prop, { keys }]) => placing.test(prop) && keys.length)
  return {
    ...Object.fromEntries(moving.map(([prop, { keys }]) => [prop, valueAt(keys, samples.time(layer))])),
    ...sampled.values.get(layer.id),
    ...Object.fromEntries(fixed),
  }
}
const placing = /^(position|anchor|scale|rotation|skew)/
const placed = (layer: Layer) => placementOf(valuesOf(layer))
export const parentOf = (layer: Layer) => parentMatrix(layer, film.layer, placed)
export const fullOf = (layer: Layer) => multiply(parentOf(layer), ownMatrix(placed(layer)))
