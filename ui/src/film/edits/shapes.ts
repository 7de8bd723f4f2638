// Creates the commands for drawn shapes and their fills and strokes. Has no state, so tests can run it.
import { bounds, type Point } from '../../kit/picture/geometry'
import type { Stop } from '../../kit/color/gradient'
import { withAlpha } from '../../kit/color/color'
import type { Path } from '../../kit/picture/paths'
import { asCommand, type Command } from '../document/command'
import { keysOf, listOf, partsIn, type Key, type Layer, type Part, type Props, type Value } from '../document/document'
import { scaled } from './tracks'
import { newId } from './ids'

type Box = ReturnType<typeof bounds>

// ---- Rectangles and ellipses, which are layers by themselves until they get parts

export const sizeOf = (layer: Layer): Point => [
  Number(layer.props?.['size.width'] ?? 100),
  Number(layer.props?.['size.height'] ?? 100),
]
const isDrawn = (layer: Layer) => listOf(layer, 'shapes').length > 0

// Copies the layer's property `from` to a part as `name`, with its keys, and multiplied by `by`.
type Given = [name: string, from: string, otherwise: Value, by?: number]
function handOver(layer: Layer, id: string, given: Given[]): { props: Props; channels: Command[] } {
  const props: Props = {}
  const channels: Command[] = []
  for (const [name, from, otherwise, by] of given) {
    const keys = keysOf(layer, from)
    const fixed = layer.props?.[from] ?? otherwise
    if (!keys.length) props[name] = by === undefined ? fixed : (fixed as number) * by
    else
      channels.push({
        op: 'set_channel',
        path: { target: id, prop: name },
        keys: by === undefined ? keys : (scaled(keys, by) as Key[]),
      })
  }
  return { props, channels }
}

// Turns the layer's own shape into its first part, with the same fill and stroke.
export function ownShape(layer: Layer, fill = newId('part'), shape = newId('shape')): Command[] {
  if (isDrawn(layer)) return []
  const put = (kind: string, id: string, given: Given[], parent?: string): Command[] => {
    const { props, channels } = handOver(layer, id, given)
    return [
      { op: 'add_part', id, layer: layer.id, list: 'shapes', kind, ...(parent && { parent }), props },
      ...channels,
    ]
  }
  const half = 0.5
  const center: Given[] = [
    ['center.x', 'size.width', 100, half],
    ['center.y', 'size.height', 100, half],
  ]
  const round = layer.kind.shape === 'ellipse'
  const lined = keysOf(layer, 'stroke.width').length || Number(layer.props?.['stroke.width'] ?? 0) > 0
  return [
    ...put('shape', shape, []),
    ...put(
      round ? 'shape_ellipse' : 'shape_rect',
      newId('part'),
      round
        ? [...center, ['radius.x', 'size.width', 100, half], ['radius.y', 'size.height', 100, half]]
        : [
            ...center,
            ['width', 'size.width', 100],
            ['height', 'size.height', 100],
            ...['tl', 'tr', 'br', 'bl'].map((corner): Given => [`corners.${corner}`, 'corner.radius', 0]),
          ],
      shape,
    ),
    ...put('shape_fill', fill, [['color', 'fill.color', '#ffffffff']], shape),
    ...(lined
      ? put(
          'shape_stroke',
          newId('part'),
          [
            ['color', 'stroke.color', '#00000000'],
            ['width', 'stroke.width', 0],
          ],
          shape,
        )
      : []),
  ]
}

// Adds an operation, such as trimming or repeating, to the layer's last shape. A rectangle or an ellipse becomes one.
export function operation(layer: Layer, kind: string): Command[] {
  const last = listOf(layer, 'shapes').findLast(part => part.kind === 'shape')
  if (isDrawn(layer) && !last) return []
  const [width, height] = sizeOf(layer)
  const own = { 'center.x': width / 2, 'center.y': height / 2, width, height }
  const shape = last ?? {
    id: newId('shape'),
    kind: 'shape',
    enabled: true,
    children: [{ id: '', kind: 'shape_rect', enabled: true, props: own }],
  }
  return [
    ...ownShape(layer, newId('part'), shape.id),
    { op: 'add_part', layer: layer.id, list: 'shapes', parent: shape.id, kind, props: beginning(kind, shape) },
  ]
}

// ---- The place of shapes, in the layer's coordinates

function boxOf(part: Part): Box | null {
  const number = (name: string, otherwise: number) => Number(part.props?.[name] ?? otherwise)
  const around = (x: number, y = x): Box => {
    const [left, top] = [number('center.x', 0), number('center.y', 0)]
    return { left: left - x, top: top - y, right: left + x, bottom: top + y }
  }
  switch (part.kind) {
    case 'shape_rect':
      return around(number('width', 100) / 2, number('height', 100) / 2)
    case 'shape_ellipse':
      return around(number('radius.x', 50), number('radius.y', 50))
    case 'shape_polygon':
      return around(number('radius', 50))
    case 'shape_star':
      return around(number('outer', 50))
    case 'shape_bezier': {
      const points = (part.props?.path as Path | undefined)?.points ?? []
      return points.length ? bounds(points.map(({ pos }) => pos)) : null
    }
    default:
      return null
  }
}
export function boxAround(parts: Part[]): Box | null {
  const corners = [...partsIn(parts)].flatMap((part): Point[] => {
    const box = boxOf(part)
    return box
      ? [
          [box.left, box.top],
          [box.right, box.bottom],
        ]
      : []
  })
  return corners.length ? bounds(corners) : null
}

// Returns the centre of what was drawn. The centre of its box may lie outside of it, as in a triangle.
export function middleIn(parts: Part[], box: Box): Point {
  const path = [...partsIn(parts)].findLast(part => part.kind === 'shape_bezier')?.props?.path as Path | undefined
  const points = path?.points.map(({ pos }) => pos) ?? []
  let [area, x, y] = [0, 0, 0]
  points.forEach(([ax, ay], index) => {
    const [bx, by] = points[(index + 1) % points.length]!
    const part = ax * by - bx * ay
    area += part
    x += ((ax + bx) * part) / 3
    y += ((ay + by) * part) / 3
  })
  return Math.abs(area) > 1 ? [x / area, y / area] : [(box.left + box.right) / 2, (box.top + box.bottom) / 2]
}

// Returns initial values for an operation on a shape, so that it has a visible effect and is centred on the shape.
export function beginning(kind: string, shape: Part): Props {
  const box = boxAround(shape.children ?? [])
  if (!box) return {}
  const [width, height] = [box.right - box.left, box.bottom - box.top]
  const [x, y] = [(box.left + box.right) / 2, (box.top + box.bottom) / 2]
  const some = Math.max(1, Math.round(Math.min(width, height) / 10))
  const all: Record<string, Props> = {
    shape_repeat: { copies: 3, 'position.x': Math.round(width * 1.2), 'anchor.x': x, 'anchor.y': y },
    shape_round: { radius: 2 * some },
    shape_offset: { amount: some },
    shape_offset_copies: { amount: some, copies: 3 },
    shape_pucker: { amount: 0.2 },
    shape_twist: { angle: 60, 'center.x': x, 'center.y': y, radius: Math.max(width, height) / 2 },
    shape_zigzag: { size: some, ridges: 5 },
    shape_wiggle: { size: some, detail: 5 },
    shape_wiggle_transform: { 'position.x': some, 'position.y': some, rotation: 10 },
  }
  return all[kind] ?? {}
}

// ---- Gradients

export const ramps = ['shape_linear', 'shape_radial', 'shape_conic', 'shape_diamond']
export const brushOf = (paint: Part): Part | undefined => paint.children?.find(({ kind }) => ramps.includes(kind))

// The gradient covers the whole shape, from top to bottom or from the centre to the edge.
function spanning(kind: string, { left, top, right, bottom }: Box): Props {
  const [x, y] = [(left + right) / 2, (top + bottom) / 2]
  return kind === 'shape_linear'
    ? { 'start.x': x, 'start.y': top, 'end.x': x, 'end.y': bottom }
    : {
        'center.x': x,
        'center.y': y,
        ...(kind !== 'shape_conic' && { radius: Math.max(right - left, bottom - top) / 2 }),
        ...(kind === 'shape_radial' && { focus_mode: { text: 'highlight' } }), // keeps it in the centre
      }
}
function brush(layer: string, parent: string, kind: string, box: Box, color: string, stops?: Stop[]): Command {
  const gradient = {
    stops: stops ?? [
      { offset: 0, color },
      { offset: 1, color: withAlpha(color, 0) },
    ],
  }
  const props = { gradient, ...spanning(kind, box) }
  return { op: 'add_part', id: newId('brush'), layer, list: 'shapes', parent, kind, props }
}

// Changes a fill or stroke to a single colour or a gradient. A new gradient keeps the steps of the old one.
export function paintWith(layer: Layer, paint: Part, kind: string, color: string): Command[] {
  const old = brushOf(paint)
  const gone = old ? [asCommand({ op: 'remove_part', part: old.id })] : []
  const stops = (old?.props?.gradient as { stops: Stop[] } | undefined)?.stops
  if (!ramps.includes(kind))
    return [
      ...gone,
      ...(stops?.[0]
        ? [asCommand({ op: 'set_prop', path: { target: paint.id, prop: 'color' }, value: stops[0].color })]
        : []),
    ]
  const shape = listOf(layer, 'shapes').find(one => [...partsIn([one])].includes(paint))
  const box = boxAround(shape ? [shape] : []) ?? { left: -50, top: -50, right: 50, bottom: 50 }
  return [...gone, brush(layer.id, paint.id, kind, box, color, stops)]
}
// Does the same for a rectangle or ellipse without parts.
export function paintOwn(layer: Layer, kind: string, color: string): Command[] {
  const [fill, [right, bottom]] = [newId('part'), sizeOf(layer)]
  return [...ownShape(layer, fill), brush(layer.id, fill, kind, { left: 0, top: 0, right, bottom }, color)]
}
