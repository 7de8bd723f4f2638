// Copies of layers, with names of their own. What is copied together stays together: a copy has the copy of its matte, and
// if copies were moved away from their sources, the next ones are moved by the same distance.
import { asCommand, type Command } from '../document/command'
import { cuttersOf, keysOf, type Layer } from '../document/document'
import { setProp } from '../document/source'
import { joinCopy } from '../edits/copy'
import { linksOf } from '../edits/links'
import { copyNames } from '../edits/names'
import { newId } from '../edits/ids'
import { film } from '../film.svelte'

const sources = new Map<string, string>()
const axes = ['position.x', 'position.y']

// `how` has further members of the commands for each layer.
export function copyLayers(
  layers: Layer[],
  how: (layer: Layer) => object = () => ({}),
): { ids: Map<string, string>; commands: Command[] } {
  const copied = new Set(layers.map(layer => layer.id))
  const roots = layers.filter(layer => !layer.parent || !copied.has(layer.parent))
  const ids = new Map(roots.map(layer => [layer.id, newId('layer')]))
  for (const [id, copy] of ids) sources.set(copy, id)
  const names = copyNames(roots, (roots[0] && film.layers.get(roots[0].id)?.board.layers) ?? [])
  const made = roots.flatMap((layer, index): Command[] => {
    const id = ids.get(layer.id)!
    const name = names[index]!
    return [
      { op: 'duplicate_layer', layer: layer.id, id, ...how(layer) },
      ...(name === layer.name ? [] : [asCommand({ op: 'set_layer', layer: id, name })]),
    ]
  })
  const joined = roots
    .filter(layer => [...cuttersOf(layer), ...linksOf(layer).map(link => link.source)].some(id => ids.has(id)))
    .flatMap(layer => joinCopy(layer, ids.get(layer.id)!, id => id && (ids.get(id) ?? id)))
  return { ids, commands: [...made, ...joined] }
}

// Moves new copies as far from these layers as these are from their own sources.
export function moveOn(layers: Layer[], ids: Map<string, string>): Command[] {
  const roots = layers.filter(layer => ids.has(layer.id))
  const place = (layer: Layer | undefined, prop: string) => Number(layer?.props?.[prop] ?? 0)
  const steps = roots.map(layer => {
    const source = film.layer(sources.get(layer.id) ?? '')
    return axes.map(prop => (source && !keysOf(layer, prop).length ? place(layer, prop) - place(source, prop) : 0))
  })
  return axes.flatMap((prop, axis) => {
    const step = steps[0]?.[axis]
    if (!step || steps.some(other => Math.abs(other[axis]! - step) > 0.01)) return []
    return roots.flatMap(layer => setProp({ ...layer, id: ids.get(layer.id)! }, prop, place(layer, prop) + step))
  })
}
