// Creates complete parts for users: a new shape has an outline and a fill.
import type { Box } from '../../kit/floating/floating.svelte'
import { apart } from '../../kit/color/color'
import { ellipse, transformed, type Path } from '../../kit/picture/paths'
import type { Point } from '../../kit/picture/geometry'
import { listOf, partsIn, type Layer, type PartList, type Props, type Value } from '../document/document'
import type { Command } from '../document/command'
import { englishName, groupNames, groupOf } from '../document/effectgroups'
import { partLabel } from '../document/labels'
import { newId } from './ids'
import { boxAround, ownShape } from './shapes'
import type { PartDef } from '../document/tables.svelte'

function shapeCommands(layer: string, source: string, props: Props, fill: string): Command[] {
  const id = newId('shape')
  return [
    { op: 'add_part', id, layer, list: 'shapes', kind: 'shape' },
    { op: 'add_part', layer, list: 'shapes', parent: id, kind: source, props },
    { op: 'add_part', layer, list: 'shapes', parent: id, kind: 'shape_fill', props: { color: fill } },
  ]
}

export interface Offer {
  name: string
  group?: string
  also?: string
  commands: () => Command[]
}

const sources = ['shape_rect', 'shape_ellipse', 'shape_polygon', 'shape_star']
// These work as they are; other particles need an emitter.
const particles = new Set(['sim_snow', 'sim_rain', 'sim_bubbles', 'sim_foam', 'sim_stars'])
const hidden = /^(sim_|cloud_|material_)/

// New masks have one of these shapes and cover the whole layer.
const corners = (points: Point[]): Path => ({ closed: true, points: points.map(pos => ({ pos })) })
const round =
  (count: number, inner = 1) =>
  (width: number, height: number) =>
    corners(
      Array.from({ length: count }, (_, index) => {
        const [angle, far] = [(index / count) * 2 * Math.PI, index % 2 ? inner / 2 : 0.5]
        return [width * (0.5 + far * Math.sin(angle)), height * (0.5 - far * Math.cos(angle))]
      }),
    )
const masks: [name: string, path: (width: number, height: number) => Path][] = [
  [
    '사각형',
    (width, height) =>
      corners([
        [0, 0],
        [width, 0],
        [width, height],
        [0, height],
      ]),
  ],
  ['타원', (width, height) => ellipse([0, 0], [width, height])],
  ['다각형', round(6)],
  ['별', round(10, 0.5)],
]

export function offers(
  layer: Layer,
  list: PartList,
  kinds: Iterable<PartDef>,
  effect: (layer: Layer, kind: string) => Command[],
  box: () => Box | null = () => null, // around what is visible, in the layer's coordinates
): Offer[] {
  if (list === 'shapes') {
    if (layer.kind.type !== 'shape') return []
    // New shapes are in the middle of the existing ones, in a colour that stands out from them.
    return sources.map(kind => ({
      name: partLabel(kind),
      commands: () => {
        const size = (name: string) => Number(layer.props?.[`size.${name}`] ?? 100)
        const { left, top, right, bottom } = boxAround(listOf(layer, 'shapes')) ?? {
          ...{ left: 0, top: 0, right: size('width'), bottom: size('height') },
        }
        const fill = [...partsIn(listOf(layer, 'shapes'))].findLast(part => part.kind === 'shape_fill')
        const below = fill ? (fill.props?.color ?? '#000000ff') : (layer.props?.['fill.color'] ?? '#ffffffff')
        const center = { 'center.x': (left + right) / 2, 'center.y': (top + bottom) / 2 }
        return [...ownShape(layer), ...shapeCommands(layer.id, kind, center, `${apart(below as string)}ff`)]
      },
    }))
  }
  if (list === 'masks') {
    return masks.map(([name, path]) => ({
      name,
      commands: () => {
        const { left, top, right, bottom } = box() ?? { left: 0, top: 0, right: 200, bottom: 200 }
        const props = { path: transformed(path(right - left, bottom - top), [1, 0, 0, 1, left, top]) as Value }
        return [{ op: 'add_part', layer: layer.id, list, kind: 'path_mask', props }]
      },
    }))
  }
  if (list !== 'effects') return []
  return [...kinds]
    .filter(
      ({ kind, lists, layers }) =>
        lists.includes(list) &&
        (!layers.length || layers.includes(layer.kind.type)) &&
        (particles.has(kind) || !hidden.test(kind)),
    )
    .map(({ kind }) => ({
      name: partLabel(kind),
      group: groupOf(kind),
      also: englishName(kind),
      commands: () => effect(layer, kind),
    }))
    .sort((a, b) => groupNames.indexOf(a.group) - groupNames.indexOf(b.group) || a.name.localeCompare(b.name, 'ko'))
}
