// Copies of layers, with names of their own. If a copy was moved away from its source, the next copy is moved by the same
// distance.
import { asCommand, type Command } from '../document/command'
import { keysOf, type Layer } from '../document/document'
import { setProp } from '../document/source'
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
  const commands = roots.flatMap((layer, index): Command[] => {
    const id = ids.get(layer.id)!
    const name = names[index]!
    return [
      { op: 'duplicate_layer', layer: layer.id, id, ...how(layer) },
      ...(name === layer.name ? [] : [asCommand({ op: 'set_layer', layer: id, name })]),
    ]
  })
  return { ids, commands }
}

// Moves new copies as far from these layers as these are from their own sources.
export function moveOn(layers: Layer[], ids: Map<string, string>): Command[] {
  return layers.flatMap(layer => {
    const [source, copy] = [film.layer(sources.get(layer.id) ?? ''), ids.get(layer.id)]
    if (!source || !copy) return []
    return axes.flatMap(prop => {
      const [from, now] = [source, layer].map(one => Number(one.props?.[prop] ?? 0)) as [number, number]
      return from === now || keysOf(layer, prop).length ? [] : setProp({ ...layer, id: copy }, prop, 2 * now - from)
    })
  })
}
