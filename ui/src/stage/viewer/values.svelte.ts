// Where layers stand in the present frame: the values that place them, and the matrices that these make.
import { keysOf, type Layer, type Value } from '../../film/document/document'
import { film } from '../../film/film.svelte'
import { valueAt } from '../../film/keys/curves'
import { samples } from '../../film/keys/samples.svelte'
import { multiply, ownMatrix } from '../../kit/picture/geometry'
import { parentMatrix, placementOf } from './placing'

// What the drawing thread told of them, by layer.
class Sampled {
  values = $state.raw<ReadonlyMap<string, Record<string, Value>>>(new Map())
}
export const sampled = new Sampled()

// Fixed values come from the film: after an edit the thread tells them later. It never tells those of groups, nor how
// a layer leans.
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
export const parentOf = (layer: Layer) => parentMatrix(layer, film.layer, valuesOf)
export const fullOf = (layer: Layer) => multiply(parentOf(layer), ownMatrix(placementOf(valuesOf(layer))))
