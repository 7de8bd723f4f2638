// Turns a document into the list of items that the program draws. Unchanged parts keep the same item objects, so an
// edit only costs as much as it changes.
import { type Matrix, multiply, type Point } from '../../kit/picture/geometry'
import { limits } from '../../native/commands'
import { boxOf, centerOf, identity, placeOf } from '../document/boxes'
import { alignOf, type Blend, childrenOf, type Design, isMask, max_number, type Node } from '../document/schema'
import { moves, type Pose, posed } from '../motion/sample'
import { drawText } from '../text/draw'
import { black, type Color } from './colors'
import { effectOf } from './effects'
import { edges, inkBox, matrixOf } from './ink'
import { paintNode, textOf } from './paint'
import { outlineOf } from './path'
import type { Item, Layer, Part, Scope } from './records'
import { planeOf, isTurned, turnedMatrix } from './space'

const least_size = 0.001 // px; the box of a line has no height

// Everything that a node's items depend on, apart from its own record. `width` is that of the top frame, or 0 outside
// of one. If `planes` is set, all children are seen in space. The position may be off by `near` px.
interface Around {
  matrix: Matrix
  scopes: readonly Scope[]
  width: number
  time?: number
  planes: boolean
  near: number
}
interface Entry {
  node: Node
  around: Around
  drawn: Node // the node as it was at that time
  layers: readonly Layer[]
  ready: boolean // false while fonts are still loading
  staggered: boolean // whether letters are animated separately at this time
  own?: { matrix: Matrix; scopes: readonly Scope[]; opacity: number; items: readonly Item[] } // what the node itself draws
  inner?: readonly Scope[] // the scopes around the children
  children?: readonly Entry[]
  items: readonly Item[] // including those of the children
}
const none: readonly never[] = []
interface Content {
  items: readonly Item[]
  entries: readonly Entry[]
  ready: boolean
}
// `corner` is the canvas's origin among the items, and `exact` the same without rounding to whole steps.
export interface Flat extends Content {
  corner: Point
  exact: Point
}

// Questions about subtrees, whose answers are kept as long as the record exists

function asked(test: (node: Node) => boolean) {
  const known = new WeakMap<Node, boolean>()
  return function ask(node: Node): boolean {
    let answer = known.get(node)
    if (answer === undefined) known.set(node, (answer = test(node) || childrenOf(node).some(ask)))
    return answer
  }
}
const moving = asked(moves)
const plain = (blend: Blend | 'none' | undefined) => !blend || blend === 'none' || blend === 'normal'
// Tells whether something in the subtree blends with what lies below.
const mixing = asked(
  node =>
    !plain(node.blend) ||
    !!node.effects?.some(
      effect =>
        !effect.off &&
        (effect.kind === 'backdrop' ||
          effect.kind === 'glass' ||
          (effect.kind === 'drop_shadow' && !plain(effect.blend))),
    ),
)

// Scopes

const same = (a: unknown, b: unknown) => a === b || JSON.stringify(a) === JSON.stringify(b)
// Returns the old list if it is equal.
function nested(outer: readonly Scope[], own: readonly Scope[], old?: readonly Scope[]): readonly Scope[] {
  if (!own.length) return outer
  const kept =
    old?.length === outer.length + own.length &&
    outer.every((scope, i) => old[i] === scope) &&
    same(old.slice(outer.length), own)
  return kept ? old : [...outer, ...own]
}

// Returns the groups around everything that a node draws, outermost first, or null if it can't be seen. Opacity that no
// group applies is returned for the node's only part.
function scopesOf(
  node: Node,
  own: Matrix,
  around: Around,
  single: boolean,
): { scopes: Scope[]; matrix: Matrix; opacity: number } | null {
  const scopes: Scope[] = []
  let matrix = multiply(around.matrix, own)
  if (around.planes || isTurned(node)) {
    const box = inkBox(node)
    const width = around.width || boxOf(node).w
    const plane =
      box[2] > box[0] &&
      box[3] > box[1] &&
      planeOf(node.id, turnedMatrix(matrix, centerOf(node), node.turn ?? [0, 0, 0], width), box)
    if (!plane) return null
    scopes.push(plane)
    matrix = identity
  }
  if (!isNear(matrix)) return null
  const { blend = 'none' } = node
  const opacity = node.opacity ?? 1
  const effect = effectOf(node, matrix, edges(boxOf(node)), opacity)
  const group = !effect && opacity < 1 && !single
  if (!plain(blend)) scopes.push({ type: 'Blend', id: node.id, mode: blend.toUpperCase() })
  else if ((node.kind === 'frame' || blend === 'normal') && !effect && !group && childrenOf(node).some(mixing))
    scopes.push({ type: 'Blend', id: node.id, mode: 'NORMAL' })
  if (effect) scopes.push({ type: 'Effect', fx: effect })
  else if (group) scopes.push({ type: 'Opacity', id: node.id, opacity })
  return { scopes, matrix, opacity: effect || group ? 1 : opacity }
}

// Items

const faded = ([r, g, b, a]: Color, by: number): Color => [r, g, b, a * by]
function fade(part: Part, by: number): Part {
  return {
    ...part,
    color: faded(part.color, by),
    ...(part.gradient && {
      gradient: { ...part.gradient, stops: part.gradient.stops.map(([offset, color]) => [offset, faded(color, by)]) },
    }),
    ...(part.fill && { fill: { ...part.fill, opacity: part.fill.opacity * by } }),
  }
}

const isSingle = (layers: readonly Layer[]) =>
  layers.length === 1 && (!!layers[0]!.plain || layers[0]!.parts.length === 1)

type Own = NonNullable<Entry['own']>
function itemsOf(
  node: Node,
  layers: readonly Layer[],
  { matrix, scopes, opacity }: Omit<Own, 'items'>,
  old: Entry | undefined,
): readonly Item[] {
  const was =
    old?.own?.matrix === matrix && old.own.scopes === scopes && old.own.opacity === opacity ? old.own : undefined
  if (was && old!.layers === layers) return was.items
  const known = new Map(was && old!.layers.map((layer, i) => [layer, was.items[i]!]))
  const size: Point =
    node.kind === 'group'
      ? [1, 1]
      : ([node.w ?? 100, node.h ?? 100].map(side => Math.min(max_number, Math.max(least_size, side))) as Point)
  return layers.map((layer, index) => {
    const same = known.get(layer)
    if (same) return same
    const by = opacity * (layer.opacity ?? 1)
    const placed = layer.matrix ? multiply(matrix, layer.matrix) : matrix
    const within: readonly Scope[] = layer.clip
      ? [...scopes, { type: 'Clip', id: `${node.id}-line-${index}`, ...layer.clip, matrix: placed }]
      : scopes
    const parts = by < 1 ? layer.parts.map(part => fade(part, by)) : layer.parts
    const color = layer.plain ? faded(layer.plain.color, by) : (parts[0]?.color ?? black)
    return { scopes: within, ellipse: !!layer.plain?.ellipse, matrix: placed, size: layer.size ?? size, color, parts }
  })
}

// Members that decide where and how a node's drawing is placed, not what it looks like.
const placing = new Set([
  'name',
  'locked',
  'x',
  'y',
  'rotation',
  'flip',
  'opacity',
  'blend',
  'mask',
  'turn',
  'motion',
  'effects',
  'nodes',
  'clip',
  'duration',
])
function drawsAlike(a: Node, b: Node): boolean {
  for (const list of [a, b])
    for (const member in list)
      if (!placing.has(member) && a[member as keyof Node] !== b[member as keyof Node]) return false
  return true
}

// Allows for rounding errors.
const sameMatrix = (a: Matrix, b: Matrix, near = 0) =>
  a === b || a.every((value, i) => Math.abs(value - b[i]!) <= (i < 4 ? 0 : near) + 1e-9)
const samePlace = (a: Around, b: Around) =>
  a.scopes === b.scopes && a.planes === b.planes && a.width === b.width && sameMatrix(a.matrix, b.matrix)

function drawNode(
  node: Node,
  pose: Pose | undefined,
  old: Entry | undefined,
): { layers: readonly Layer[]; ready: boolean } {
  if (node.kind === 'group') return { layers: none, ready: true }
  if (old?.ready && !old.staggered && !pose?.stagger && drawsAlike(old.drawn, node)) return old
  return node.kind === 'text' ? drawText(node, pose?.stagger) : { layers: paintNode(node), ready: true }
}

const isNear = (matrix: Matrix) => matrix.every(value => Math.abs(value) < limits.max_number / 2)

// Handles nodes that only move along with their parent, and so only need a new position. There can be thousands of them
// at each step of a drag.
function carried(record: Node, around: Around, old: Entry): Entry | null {
  const { own, layers } = old
  if (
    !own ||
    own.scopes !== old.around.scopes ||
    old.children ||
    around.planes ||
    layers.some(layer => layer.clip || layer.matrix)
  )
    return null
  const matrix = multiply(around.matrix, placeOf(record)),
    { scopes } = around
  if (!isNear(matrix)) return null
  const items = own.items.map(({ ellipse, size, color, parts }) => ({ scopes, ellipse, matrix, size, color, parts }))
  return {
    node: record,
    around,
    drawn: old.drawn,
    layers,
    ready: true,
    staggered: false,
    own: { matrix, scopes, opacity: own.opacity, items },
    items,
  }
}

function enter(record: Node, around: Around, old: Entry | undefined): Entry {
  if (old?.ready && old.node === record && (old.around.time === around.time || !moving(record))) {
    if (samePlace(old.around, around)) return old
    const entry = moving(record) ? null : carried(record, around, old)
    if (entry) return entry
  }
  const { node, pose } = posed(record, around.time)
  const { layers, ready } = drawNode(node, pose, old)
  const container = node.kind === 'frame' || node.kind === 'group'
  const placed = scopesOf(node, matrixOf(node, pose), around, !container && isSingle(layers))
  const entry: Entry = { node: record, around, drawn: node, layers, ready, staggered: !!pose?.stagger, items: none }
  if (!placed || !placed.opacity) return entry

  const was = old?.own
  const scopes = nested(around.scopes, placed.scopes, was?.scopes)
  const matrix = was && sameMatrix(was.matrix, placed.matrix, around.near) ? was.matrix : placed.matrix
  const own = { matrix, scopes, opacity: placed.opacity }
  entry.own = { ...own, items: itemsOf(node, layers, own, old) }
  entry.items = entry.own.items
  if (!container || !node.nodes?.length) return entry

  const inner: Around = { ...around, matrix, scopes, planes: false, near: 0 }
  let open: Open | undefined
  if (node.kind === 'frame') {
    inner.width ||= node.w ?? 100
    if (!node.radius) open = { w: node.w ?? 100, h: node.h ?? 100, around: { ...inner } }
    if (node.clip !== false)
      inner.scopes = nested(
        scopes,
        [{ type: 'Clip', id: node.id, path: textOf(outlineOf(node)), matrix, evenodd: false }],
        old?.inner,
      )
  } else if (node.depth && node.nodes.length <= limits.max_planes) {
    inner.scopes = nested(scopes, [{ type: 'Depth', id: node.id }], old?.inner)
    inner.planes = true
  }
  const content = enterAll(node.nodes, inner, old?.children, open)
  entry.inner = inner.scopes
  entry.children = content.entries
  entry.ready = ready && content.ready
  const over = layers.findIndex(layer => layer.over)
  const below = over < 0 ? entry.items.length : over
  entry.items = [...entry.items.slice(0, below), ...content.items, ...entry.items.slice(below)]
  return entry
}

// Returns a function that finds a node's old entry, which is nearly always the one after the last that was found.
function finder(old: readonly Entry[] | undefined) {
  let next = 0
  let all: Map<string, number> | undefined
  return (id: string): Entry | undefined => {
    if (!old) return undefined
    if (old[next]?.node.id !== id)
      next = (all ??= new Map(old.map((entry, i) => [entry.node.id, i]))).get(id) ?? old.length
    return old[next++]
  }
}

// Nodes completely inside a frame aren't cut by its edge. Most are, so their clip needn't be sent.
interface Open {
  w: number
  h: number
  around: Around
}
function isWithin(node: Node, { w, h }: Open): boolean {
  if (node.kind !== 'shape' && !(node.kind === 'frame' && node.clip !== false)) return false
  if (node.strokes?.some(stroke => node.kind === 'shape' || alignOf(node, stroke) !== 'inside')) return false
  const { x = 0, y = 0 } = node
  return (
    x >= 0 &&
    y >= 0 &&
    x + (node.w ?? 100) <= w &&
    y + (node.h ?? 100) <= h &&
    !node.rotation &&
    !node.turn &&
    !node.effects?.length &&
    !node.motion
  )
}

// A mask applies to the siblings after it, up to the next mask.
function enterAll(nodes: readonly Node[], around: Around, old: readonly Entry[] | undefined, open?: Open): Content {
  const entries: Entry[] = [],
    items: Item[] = []
  const find = finder(old)
  let ready = true
  let cut: Extract<Scope, { type: 'Matte' }> | null = null
  for (const node of nodes) {
    const masks = isMask(node)
    if (node.hidden || (masks && around.planes)) continue
    if (masks) cut = { type: 'Matte', id: node.id, source: true, luma: node.mask === 'luma' }
    const before = find(node.id)
    const place: Around = cut
      ? { ...around, scopes: nested(around.scopes, [cut], before?.around.scopes) }
      : open && isWithin(node, open)
        ? open.around
        : around
    if (masks) cut = { ...cut!, source: false }
    const entry = enter(node, place, before)
    entries.push(entry)
    ready &&= entry.ready
    for (const item of entry.items) items.push(item)
  }
  return { items, entries, ready }
}

// Finds the corner for which most items can stay as they are. While a large frame is dragged, it stands still and
// everything beside it moves.
function cornerFor(nodes: readonly Node[], { exact, entries }: Flat): Point {
  const find = finder(entries)
  const moved = new Map<string, { x: number; y: number; count: number }>()
  let still = 0
  for (const node of nodes) {
    const entry = find(node.id)
    if (!entry) continue
    const [x, y] = [(node.x ?? 0) - (entry.node.x ?? 0), (node.y ?? 0) - (entry.node.y ?? 0)]
    if (!x && !y) {
      still += entry.items.length
      continue
    }
    const step = moved.get(`${x} ${y}`) ?? { x, y, count: 0 }
    step.count += entry.items.length
    moved.set(`${x} ${y}`, step)
  }
  let most = { x: 0, y: 0, count: still }
  for (const step of moved.values()) if (step.count > most.count) most = step
  return [exact[0] - most.x, exact[1] - most.y]
}

// `old` is the result for the previous document; its unchanged lists are reused. While something is dragged, `step` is
// the size of a screen pixel on the canvas: moving in whole pixels saves drawing the picture again.
export function flatten(design: Design, time?: number, old?: Flat, step = 0): Flat {
  const nodes = childrenOf(design)
  const exact: Point = old ? cornerFor(nodes, old) : [0, 0]
  const corner =
    old && step
      ? (exact.map((value, i) => old.corner[i]! + Math.round((value - old.corner[i]!) / step) * step) as Point)
      : exact
  const flat = enterAll(
    nodes,
    { matrix: [1, 0, 0, 1, ...corner], scopes: none, width: 0, time, planes: false, near: step / 2 },
    old?.entries,
  )
  const same = old?.items.length === flat.items.length && flat.items.every((item, i) => item === old.items[i])
  return { ...flat, corner, exact, ...(same && { items: old.items }) }
}
