// Creates complete parts for users: a new shape has an outline and a fill.
import type { Box } from '../../kit/floating/floating.svelte'
import { apart } from '../../kit/color/color'
import { ellipse, transformed, type Path } from '../../kit/picture/paths'
import type { Point } from '../../kit/picture/geometry'
import { listOf, partsIn, type Layer, type PartList, type Props, type Value } from '../document/document'
import type { Command } from '../document/command'
import { effectGroups } from '../../native/commands'
import { englishName, partLabel } from '../document/labels'
import { operators } from '../document/nesting'
import { newId } from './ids'
import { boxAround, middleIn, operation, ownShape } from './shapes'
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

const sized: Record<string, (side: number) => Props> = {
  shape_rect: side => ({ width: side, height: side }),
  shape_ellipse: side => ({ 'radius.x': side / 2, 'radius.y': side / 2 }),
  shape_polygon: side => ({ radius: side / 2 }),
  shape_star: side => ({ outer: side / 2, inner: side / 4 }),
}
// A single shape has nothing to merge with.
const operations = operators.filter(kind => kind !== 'shape_merge')
const sources = ['shape_rect', 'shape_ellipse', 'shape_polygon', 'shape_star']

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
    const shapes = sources.map(kind => ({
      name: partLabel(kind),
      group: '도형',
      commands: () => {
        const size = (name: string) => Number(layer.props?.[`size.${name}`] ?? 100)
        const own = { left: 0, top: 0, right: size('width'), bottom: size('height') }
        const box = boxAround(listOf(layer, 'shapes')) ?? own
        const [x, y] = middleIn(listOf(layer, 'shapes'), box)
        const fill = [...partsIn(listOf(layer, 'shapes'))].findLast(part => part.kind === 'shape_fill')
        const below = fill ? (fill.props?.color ?? '#000000ff') : (layer.props?.['fill.color'] ?? '#ffffffff')
        const side = Math.max(1, Math.round(Math.min(box.right - box.left, box.bottom - box.top) / 2.5))
        const center = { 'center.x': Math.round(x), 'center.y': Math.round(y), ...sized[kind]!(side) }
        return [...ownShape(layer), ...shapeCommands(layer.id, kind, center, `${apart(below as string)}ff`)]
      },
    }))
    const changes = operations.map(kind => ({
      name: partLabel(kind),
      group: '모양 바꾸기',
      commands: () => operation(layer, kind),
    }))
    // They all need the same: a shape to change.
    return changes[0]!.commands().length ? [...shapes, ...changes] : shapes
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
  const fitting = [...kinds].filter(
    ({ lists, layers }) => lists.includes(list) && (!layers.length || layers.includes(layer.kind.type)),
  )
  return effectGroups.flatMap(({ name: group, kinds }) =>
    fitting
      .filter(({ kind }) => kinds.includes(kind))
      .map(({ kind }) => ({
        name: partLabel(kind),
        group,
        also: englishName(kind),
        commands: () => effect(layer, kind),
      }))
      .sort((a, b) => a.name.localeCompare(b.name, 'ko')),
  )
}
