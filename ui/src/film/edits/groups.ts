// Groups layers, and ungroups them without moving them.
import { matrixValues, multiply, ownMatrix, type Matrix, type Placement, type Point } from '../../kit/picture/geometry'
import { clockOf } from '../document/clocks'
import type { Artboard, Layer } from '../document/document'
import { asCommand, type Command } from '../document/command'
import { membersOf, stackLayers, unlocked } from './edits'
import { freeName } from './names'
import { setParent, type Now } from './parents'
import { isSame, moves, product, scaled, setTracks, sum, tidy, tracksOf, type Track, type Tracks } from './tracks'

// The group's anchor is at `middle`.
export function groupLayers(board: Artboard, layers: Layer[], id: string, middle: Point | null, now: Now): Command[] {
  const chosen = new Set(layers.map(layer => layer.id))
  const roots = board.layers.filter(layer => chosen.has(layer.id) && !(layer.parent && chosen.has(layer.parent)))
  const parents = new Set(roots.map(layer => layer.parent))
  const parent = parents.size === 1 ? roots[0]!.parent : undefined
  const inside = new Set([...roots, ...membersOf(board.layers, roots)])
  const top = board.layers.findLastIndex(layer => inside.has(layer))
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
      name: freeName('그룹', new Set(board.layers.map(layer => layer.name))),
      kind: { type: 'group' },
      range,
      ...(props && { props }),
      index: top + 1,
      ...(parent && { parent }),
    },
    // Layers that leave another group stay where they are.
    ...roots.flatMap(layer => (layer.parent === parent ? [] : setParent(layer, null, now))),
    ...roots.map(layer => asCommand({ op: 'set_parent', layer: layer.id, parent: id })),
    // What was drawn between them is below the group now, as in the list.
    ...stackLayers(
      board.layers,
      board.layers.filter(layer => inside.has(layer)),
      board.layers.findLast((layer, index) => index < top && !inside.has(layer)),
    ),
  ]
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
      return unlocked(
        [layer],
        [
          ...setTracks(layer, next),
          ...(group.visible ? [] : [asCommand({ op: 'set_layer', layer: layer.id, visible: false })]),
          { op: 'set_parent', layer: layer.id, parent: group.parent ?? null },
        ],
      )
    })
  return commands.includes(null) ? null : [...commands.flatMap(list => list!), { op: 'remove_layer', layer: group.id }]
}
