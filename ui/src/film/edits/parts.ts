// Parts that people add by hand, whole: a shape comes with its outline and its fill.
import { listOf, type Layer, type PartList, type Props } from '../document/document'
import type { Command } from '../document/command'
import { partLabel } from '../document/labels'
import type { PartDef } from '../document/tables.svelte'

let count = 0
// An id that nothing in the film has yet.
export const newId = (start: string) => `${start}-${Date.now().toString(36)}${(count++).toString(36)}`

export function shapeCommands(layer: string, source: string, props: Props, fill = '#d9d9d9ff'): Command[] {
  const id = newId('shape')
  return [
    { op: 'add_part', id, layer, list: 'shapes', kind: 'shape' },
    { op: 'add_part', layer, list: 'shapes', parent: id, kind: source, props },
    { op: 'add_part', layer, list: 'shapes', parent: id, kind: 'shape_fill', props: { color: fill } },
  ]
}

export interface Offer {
  name: string
  commands: () => Command[]
}

const sources = ['shape_rect', 'shape_ellipse', 'shape_polygon', 'shape_star']
// Weather and the like work as they are; other particles need an emitter.
const particles = new Set(['sim_snow', 'sim_rain', 'sim_bubbles', 'sim_foam', 'sim_stars'])
const hidden = /^(sim_|cloud_|material_)/

export function offers(
  layer: Layer,
  list: PartList,
  kinds: Iterable<PartDef>,
  effect: (layer: Layer, kind: string) => Command[],
): Offer[] {
  if (list === 'shapes') {
    if (layer.kind.type !== 'shape') return []
    // In the middle of what the layer shows itself until then.
    const size = (name: string) => Number(layer.props?.[`size.${name}`] ?? 100) / 2
    const center: Props = listOf(layer, 'shapes').length
      ? {}
      : { 'center.x': size('width'), 'center.y': size('height') }
    return sources.map(kind => ({ name: partLabel(kind), commands: () => shapeCommands(layer.id, kind, center) }))
  }
  if (list !== 'effects') return []
  return [...kinds]
    .filter(
      ({ kind, lists, layers }) =>
        lists.includes(list) &&
        (!layers.length || layers.includes(layer.kind.type)) &&
        (particles.has(kind) || !hidden.test(kind)),
    )
    .map(({ kind }) => ({ name: partLabel(kind), commands: () => effect(layer, kind) }))
    .sort((a, b) => a.name.localeCompare(b.name, 'ko'))
}
