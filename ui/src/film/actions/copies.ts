// Copies of layers. If a copy was moved away from its source, the next copy is moved by the same distance.
import type { Command } from '../document/command'
import { keysOf, type Layer } from '../document/document'
import { setProp } from '../document/source'
import { newId } from '../edits/ids'
import { film } from '../film.svelte'

const sources = new Map<string, string>()
const axes = ['position.x', 'position.y']

export function copyLayers(layers: Layer[]): { ids: Map<string, string>; commands: Command[] } {
  const copied = new Set(layers.map(layer => layer.id))
  const roots = layers.filter(layer => !layer.parent || !copied.has(layer.parent))
  const ids = new Map(roots.map(layer => [layer.id, newId('layer')]))
  for (const [id, copy] of ids) sources.set(copy, id)
  return { ids, commands: roots.map(layer => ({ op: 'duplicate_layer', layer: layer.id, id: ids.get(layer.id)! })) }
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
