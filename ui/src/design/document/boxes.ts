// Where things lie: a node's own space begins at the top left of its box, a group's at its x and y.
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

// Boxes together, or none.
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

export const gap = 72 // between frames that are put beside each other
// How far a box has to go to the right to lie free beside others.
export function stepBeside(others: readonly Box[], { x, y, w, h }: Box): number {
  let right = 0
  for (const other of others.toSorted((a, b) => a.x - b.x))
    if (other.x < x + right + w && other.x + other.w > x + right && other.y < y + h && other.y + other.h > y)
      right = Math.round(other.x + other.w + gap - x)
  return right
}

// Records never change, so what was measured once holds.
const contents = new WeakMap<Group, Box>()
const outsides = new WeakMap<Node, Box>()
// Except those of an edit that is still under way.
export function forgetBoxes(node: Node) {
  if (node.kind === 'group') contents.delete(node)
  outsides.delete(node)
}

// Nodes of one parent together. What a mask cuts is seen nowhere but in the mask's own box.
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

// In its own space: the box of a frame, shape or text, what a group holds.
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
// Where its box begins in its parent, before it is turned. What lies in a group may begin beside the group's own place.
export function cornerOf(node: Node): Point {
  const { x, y } = boxOf(node)
  return [(node.x ?? 0) + x, (node.y ?? 0) + y]
}
// Upright around the node, in its parent's space.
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

// What it turns and flips about, in its own space.
export const centerOf = (node: Node, w?: number, h?: number): Readonly<Point> =>
  node.kind === 'group' ? valueOf(node, 'pivot') : [(w ?? valueOf(node, 'w')) / 2, (h ?? valueOf(node, 'h')) / 2]

// From the node's own space to its parent's; with another size while it moves.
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
// From the space of the last node of a way to the canvas.
export const placeOfWay = (way: readonly Node[]): Matrix =>
  way.reduce((matrix, node) => multiply(matrix, placeOf(node)), identity)
export const placeOnCanvas = (design: Design, id: string) => placeOfWay(wayTo(design, id))
// The four corners as they are seen, for handles; `boxOnCanvas` is upright around them.
export function cornersOnCanvas(design: Design, id: string): Point[] {
  const way = wayTo(design, id)
  const place = placeOfWay(way)
  return way.length ? cornersOf(boxOf(way.at(-1)!)).map(corner => apply(place, corner)) : []
}
export const boxOnCanvas = (design: Design, id: string): Box => boxAround(cornersOnCanvas(design, id))
