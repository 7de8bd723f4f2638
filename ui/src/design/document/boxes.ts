// Calculates where things are. The origin of a node's own space is the top left of its box; that of a group is its x
// and y.
import { apply, bounds, multiply, ownMatrix, type Matrix, type Point } from '../../kit/picture/geometry'
import { childrenOf, isMask, valueOf, type Design, type Group, type Node } from './schema'
import { wayTo } from './tree'

export interface Box {
  x: number
  y: number
  w: number
  h: number
}
export const identity: Matrix = [1, 0, 0, 1, 0, 0]

export const boxAround = (points: Point[]): Box => {
  const { left, top, right, bottom } = bounds(points)
  return { x: left, y: top, w: right - left, h: bottom - top }
}
export const cornersOf = ({ x, y, w, h }: Box): Point[] => [
  [x, y],
  [x + w, y],
  [x + w, y + h],
  [x, y + h],
]

// Returns the box around all boxes, or nothing if there are none.
export function union(boxes: readonly Box[]): Box | undefined {
  if (!boxes.length) return undefined
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity]
  for (const { x, y, w, h } of boxes) {
    left = Math.min(left, x)
    top = Math.min(top, y)
    right = Math.max(right, x + w)
    bottom = Math.max(bottom, y + h)
  }
  return { x: left, y: top, w: right - left, h: bottom - top }
}

export const gap = 72 // px between frames that are placed side by side
// Returns how far a box has to move to the right so that it doesn't overlap the others.
export function stepBeside(others: readonly Box[], { x, y, w, h }: Box): number {
  let right = 0
  for (const other of others.toSorted((a, b) => a.x - b.x))
    if (other.x < x + right + w && other.x + other.w > x + right && other.y < y + h && other.y + other.h > y)
      right = Math.round(other.x + other.w + gap - x)
  return right
}

// Records never change, so their boxes can be kept.
const contents = new WeakMap<Group, Box>()
const outsides = new WeakMap<Node, Box>()
// Needed for records that an edit is still changing.
export function forgetBoxes(node: Node) {
  if (node.kind === 'group') contents.delete(node)
  outsides.delete(node)
}

// Returns the box around nodes of one parent. What a mask cuts can only be seen within the mask's own box, so only that
// counts.
export function boxOfAll(nodes: readonly Node[]): Box | undefined {
  let cut = false
  return union(
    nodes
      .filter(node => {
        const counts = !cut || isMask(node)
        cut ||= isMask(node) && !node.hidden
        return counts
      })
      .map(boxInParent),
  )
}

// Returns the node's box in its own space. The box of a group surrounds its content.
export function boxOf(node: Node): Box {
  if (node.kind !== 'group') return { x: 0, y: 0, w: valueOf(node, 'w'), h: valueOf(node, 'h') }
  let box = contents.get(node)
  if (!box) {
    const [x, y] = valueOf(node, 'pivot')
    box = boxOfAll(childrenOf(node)) ?? { x, y, w: 0, h: 0 }
    contents.set(node, box)
  }
  return box
}
// Returns the upright box around the node, in its parent's space.
export function boxInParent(node: Node): Box {
  let box = outsides.get(node)
  if (!box) {
    const [place, own] = [placeOf(node), boxOf(node)]
    box =
      place[0] === 1 && place[3] === 1
        ? { ...own, x: own.x + place[4], y: own.y + place[5] }
        : boxAround(cornersOf(own).map(corner => apply(place, corner)))
    outsides.set(node, box)
  }
  return box
}

// Returns where the node is seen to begin in its parent. For rotated nodes and groups this differs from their own x and
// y.
export function cornerOf(node: Node): Point {
  const { x, y } = boxInParent(node)
  return [x, y]
}

// Returns the point about which the node turns and flips, in its own space.
export const centerOf = (node: Node, w?: number, h?: number): Readonly<Point> =>
  node.kind === 'group' ? valueOf(node, 'pivot') : [(w ?? valueOf(node, 'w')) / 2, (h ?? valueOf(node, 'h')) / 2]

// Maps the node's own space to its parent's. Another size can be given while it changes.
export function placeOf(node: Node, w?: number, h?: number): Matrix {
  const [cx, cy] = centerOf(node, w, h)
  const { x = 0, y = 0, rotation = 0, flip = 'none' } = node
  if (!rotation && flip === 'none') return [1, 0, 0, 1, x, y]
  return ownMatrix({
    x: x + cx,
    y: y + cy,
    anchorX: cx,
    anchorY: cy,
    rotation,
    scaleX: flip.includes('x') ? -1 : 1,
    scaleY: flip.includes('y') ? -1 : 1,
  })
}
// Maps the space of the last node on the way to the canvas.
export const placeOfWay = (way: readonly Node[]): Matrix =>
  way.reduce((matrix, node) => multiply(matrix, placeOf(node)), identity)
export const placeOnCanvas = (design: Design, id: string) => placeOfWay(wayTo(design, id))
// Returns the four corners as they are seen, for handles. `boxOnCanvas` is the upright box around them.
export function cornersOnCanvas(design: Design, id: string): Point[] {
  const way = wayTo(design, id)
  const place = placeOfWay(way)
  return way.length ? cornersOf(boxOf(way.at(-1)!)).map(corner => apply(place, corner)) : []
}
export const boxOnCanvas = (design: Design, id: string): Box => boxAround(cornersOnCanvas(design, id))
