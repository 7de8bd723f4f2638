// Groups layers, and ungroups them without moving them.
import { matrixValues, multiply, ownMatrix, type Matrix, type Placement, type Point } from '../../kit/picture/geometry'
import { clockOf } from '../document/clocks'
import { valueAt } from '../keys/curves'
import { keysOf, type Artboard, type Key, type Layer } from '../document/document'
import { holdStill, makeWay } from './edits'
import type { Command } from '../document/command'

// The group's anchor is at `middle`.
export function groupLayers(board: Artboard, layers: Layer[], id: string, middle: Point | null): Command[] {
  const chosen = new Set(layers.map(layer => layer.id))
  const roots = board.layers.filter(layer => chosen.has(layer.id) && !(layer.parent && chosen.has(layer.parent)))
  const parents = new Set(roots.map(layer => layer.parent))
  const parent = parents.size === 1 ? roots[0]!.parent : undefined
  const range = {
    start: Math.min(...roots.map(layer => layer.range.start)),
    end: Math.max(...roots.map(layer => layer.range.end)),
  }
  const props = middle && {
    'anchor.x': middle[0],
    'anchor.y': middle[1],
    'position.x': middle[0],
    'position.y': middle[1],
  }
  return [
    {
      op: 'add_layer',
      id,
      artboard: board.id,
      name: '그룹',
      kind: { type: 'group' },
      range,
      ...(props && { props }),
      index: board.layers.indexOf(roots.at(-1)!) + 1,
      ...(parent && { parent }),
    },
    ...roots.map(layer => ({ op: 'set_parent', layer: layer.id, parent: id })),
  ]
}

// A fixed or animated value. Null if it can't be expressed by keys.
type Track = number | Key[] | null
const tidy = (value: number) => Number(value.toFixed(6))
const moves = (track: Track) => typeof track !== 'number'
const isSame = (a: unknown, b: unknown) => JSON.stringify(a) === JSON.stringify(b)

export function scaled(track: Track, by: number, plus = 0): Track {
  if (!by) return plus
  if (typeof track === 'number') return track * by + plus
  if (!track) return null
  return track.map(key => {
    const { dv1, dv2 } = key.interp as { dv1?: number; dv2?: number }
    const interp = key.interp.type === 'value_curve' ? { ...key.interp, dv1: dv1! * by, dv2: dv2! * by } : key.interp
    return { ...key, value: (key.value as number) * by + plus, interp }
  })
}
const product = (a: Track, b: Track): Track =>
  typeof a === 'number' ? scaled(b, a) : typeof b === 'number' ? scaled(a, b) : null
const mostFrames = 3000
// Adds two animated values: key by key if their keys have the same times and easing, otherwise frame by frame.
function sum(a: Track, b: Track, frame: number): Track {
  if (typeof a === 'number') return scaled(b, 1, a)
  if (typeof b === 'number') return scaled(a, 1, b)
  if (!a || !b) return null
  const plain = (keys: Key[]) => keys.map(({ time, interp }) => [time, interp])
  if (!a.some(key => key.interp.type === 'value_curve') && isSame(plain(a), plain(b)))
    return a.map((key, index) => ({ ...key, value: (key.value as number) + (b[index]!.value as number) }))
  const start = Math.min(a[0]!.time, b[0]!.time)
  const frames = Math.round((Math.max(a.at(-1)!.time, b.at(-1)!.time) - start) / frame)
  if (frames > mostFrames) return null
  return Array.from({ length: frames + 1 }, (_, index): Key => {
    const time = start + index * frame
    return { time, value: valueAt(a, time) + valueAt(b, time), interp: { type: 'linear' } }
  })
}

const members = {
  x: 'position.x',
  y: 'position.y',
  scaleX: 'scale.x',
  scaleY: 'scale.y',
  rotation: 'rotation',
  skewX: 'skew.x',
  skewY: 'skew.y',
  anchorX: 'anchor.x',
  anchorY: 'anchor.y',
} as const
type Tracks = Record<keyof typeof members | 'opacity', Track>
const names = { ...members, opacity: 'opacity' }
function tracksOf(layer: Layer): Tracks {
  const track = ([member, prop]: [string, string]): [string, Track] => {
    const keys = keysOf(layer, prop)
    return [member, keys.length ? keys : Number(layer.props?.[prop] ?? (/^(scale|opacity)/.test(prop) ? 1 : 0))]
  }
  return Object.fromEntries(Object.entries(names).map(track)) as Tracks
}

// Returns the scale, rotation and skew that a layer needs without its group.
function shapeOf(
  group: Tracks,
  own: Tracks,
  frame: number,
): Pick<Tracks, 'scaleX' | 'scaleY' | 'rotation' | 'skewX' | 'skewY'> | null {
  const scale = { scaleX: product(group.scaleX, own.scaleX), scaleY: product(group.scaleY, own.scaleY) }
  if (!own.rotation && !own.skewX && !own.skewY)
    return { ...scale, rotation: group.rotation, skewX: group.skewX, skewY: group.skewY }
  if (!group.skewX && !group.skewY && isSame(group.scaleX, group.scaleY))
    return { ...scale, rotation: sum(group.rotation, own.rotation, frame), skewX: own.skewX, skewY: own.skewY }
  const still = [group, own].every(
    tracks => !(['scaleX', 'scaleY', 'rotation', 'skewX', 'skewY'] as const).some(member => moves(tracks[member])),
  )
  if (!still) return null
  const at = { x: 0, y: 0, anchorX: 0, anchorY: 0 }
  const [outer, inner] = [group, own].map(tracks => ({ ...(tracks as unknown as Placement), ...at }))
  return matrixValues(multiply(ownMatrix(outer!), ownMatrix(inner!)), outer!.rotation + inner!.rotation)
}
function freed(group: Tracks, own: Tracks, frame: number): Partial<Tracks> | null {
  const shape = shapeOf(group, own, frame)
  if (!shape || moves(group.rotation) || moves(group.skewX) || moves(group.skewY)) return null
  const add = (a: Track, b: Track) => sum(a, b, frame)
  // The distance from the group's anchor to the layer, scaled by the group and then rotated with it.
  const from = (axis: 'x' | 'y', anchor: Track, scale: Track) => product(scale, add(own[axis], scaled(anchor, -1)))
  const [dx, dy] = [from('x', group.anchorX, group.scaleX), from('y', group.anchorY, group.scaleY)]
  const [a, b, c, d] = ownMatrix({
    ...(group as unknown as Placement),
    x: 0,
    y: 0,
    scaleX: 1,
    scaleY: 1,
    anchorX: 0,
    anchorY: 0,
  }).map(tidy) as Matrix
  const place = (start: Track, alongX: number, alongY: number) =>
    add(start, add(scaled(dx, alongX), scaled(dy, alongY)))
  return { ...shape, x: place(group.x, a, c), y: place(group.y, b, d), opacity: product(group.opacity, own.opacity) }
}

// Returns null if the layers can't take over the group's animation. `frame` is the length of a frame in seconds.
export function ungroupLayer(board: Artboard, group: Layer, frame: number): Command[] | null {
  if (group.transform_3d) return null
  const outer = tracksOf(group)
  const commands = board.layers
    .filter(layer => layer.parent === group.id)
    .map((layer): Command[] | null => {
      const own = tracksOf(layer)
      const next = freed(outer, own, frame)
      // If a layer has its own time, keys from the group would be at the wrong moments.
      if (!next || Object.values(next).includes(null) || (clockOf(layer, layer) && Object.values(outer).some(moves)))
        return null
      const changed = (Object.entries(next) as [keyof Tracks, number | Key[]][]).filter(
        ([member, track]) => !isSame(own[member], track),
      )
      return [
        ...changed.flatMap(([member, track]): Command[] => {
          const path = { target: layer.id, prop: names[member] }
          if (typeof track !== 'number')
            return [
              ...makeWay(layer, path.prop),
              { op: 'set_channel', path, keys: track.map(key => ({ ...key, value: tidy(key.value as number) })) },
            ]
          return moves(own[member])
            ? holdStill(layer, path.prop, tidy(track))
            : [{ op: 'set_prop', path, value: tidy(track) }]
        }),
        ...(group.visible ? [] : [{ op: 'set_layer', layer: layer.id, visible: false }]),
        { op: 'set_parent', layer: layer.id, parent: group.parent ?? null },
      ]
    })
  return commands.includes(null) ? null : [...commands.flatMap(list => list!), { op: 'remove_layer', layer: group.id }]
}
