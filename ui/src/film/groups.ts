// Layers gathered under a group, and set free again where they are.
import { keysOf, type Artboard, type Layer } from './document'
import type { Command } from './film.svelte'

export function groupLayers(board: Artboard, layers: Layer[], id: string): Command[] {
  const chosen = new Set(layers.map(layer => layer.id))
  const roots = board.layers.filter(layer => chosen.has(layer.id) && !(layer.parent && chosen.has(layer.parent)))
  const parents = new Set(roots.map(layer => layer.parent))
  const parent = parents.size === 1 ? roots[0]!.parent : undefined
  const range = { start: Math.min(...roots.map(layer => layer.range.start)), end: Math.max(...roots.map(layer => layer.range.end)) }
  return [
    { op: 'add_layer', id, artboard: board.id, name: '그룹', kind: { type: 'group' }, range, index: board.layers.indexOf(roots.at(-1)!) + 1, ...(parent && { parent }) },
    ...roots.map(layer => ({ op: 'set_parent', layer: layer.id, parent: id })),
  ]
}

// Null for a group whose size or turn its children couldn't take over.
export function ungroupLayer(board: Artboard, group: Layer): Command[] | null {
  const { props = {} } = group
  const turned = Object.entries(props).some(([name, value]) => (/^(rotation|skew)/.test(name) && value !== 0) || (/^scale\./.test(name) && value !== 1))
  if (turned || group.transform_3d || Object.keys(group.channels ?? {}).some(name => /^(position|anchor|rotation|scale|skew)/.test(name))) return null
  const children = board.layers.filter(layer => layer.parent === group.id)
  const shifts = (['x', 'y'] as const).map(axis => [`position.${axis}`, Number(props[`position.${axis}`] ?? 0) - Number(props[`anchor.${axis}`] ?? 0)] as const).filter(([, by]) => by)
  return [
    ...children.flatMap((layer): Command[] => [
      ...shifts.map(([prop, by]): Command => {
        const [path, keys] = [{ target: layer.id, prop }, keysOf(layer, prop)]
        return keys.length
          ? { op: 'set_channel', path, keys: keys.map(key => ({ ...key, value: (key.value as number) + by })) }
          : { op: 'set_prop', path, value: Number(layer.props?.[prop] ?? 0) + by }
      }),
      { op: 'set_parent', layer: layer.id, parent: group.parent ?? null },
    ]),
    { op: 'remove_layer', layer: group.id },
  ]
}
