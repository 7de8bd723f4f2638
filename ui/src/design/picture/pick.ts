// Finds the nodes seen at a point, from the top down, taking clips and masks into account.
import { apply, invert, type Matrix, multiply, type Point } from '../../kit/picture/geometry'
import { boxOf, centerOf, identity } from '../document/boxes'
import { childrenOf, isMask, type Design, type Node } from '../document/schema'
import { posed } from '../motion/sample'
import { edges, matrixOf, strokeReach } from './ink'
import { seen } from './paint'
import { around, type Edges, outlineOf, type Outline } from './path'
import { mapBox } from './effects'
import { inverse, project, type Rows, isTurned, turnedMatrix } from './space'

const spare = 4 // px of the screen by which a line may be missed

export interface Looking {
  zoom: number
  time?: number
}

const outlines = new WeakMap<Node, Outline>()
function outline(node: Exclude<Node, { kind: 'group' | 'text' }>): Outline {
  let path = outlines.get(node)
  if (!path) outlines.set(node, (path = outlineOf(node)))
  return path
}

// `point` is in the node's own space, and `slack` in its px. If `line` is set, only strokes count.
function hits(node: Node, [x, y]: Point, slack: number, line = false): boolean {
  if (node.kind === 'group') return false
  const { w = 100, h = 100, fills = [] } = node
  const { out, into } = strokeReach(node)
  const by = out + slack
  if (x < -by || y < -by || x > w + by || y > h + by) return false
  if (node.kind === 'text') return true
  const { winding, crossings, distance } = around(outline(node), x, y)
  const inside = node.kind === 'shape' && node.evenodd ? crossings % 2 === 1 : winding !== 0
  return (inside && !line && fills.some(seen)) || distance <= slack + (inside ? into : out)
}

const inFrame = (node: Node, point: Point) =>
  node.kind !== 'frame' || node.clip === false || around(outline(node), ...point).winding !== 0

class Finder {
  constructor(
    private zoom: number,
    private time: number | undefined,
  ) {}

  // `point` is in the space of these nodes, `scale` the size at which that is seen, and `width` that of the top frame.
  find(nodes: readonly Node[], point: Point, scale: number, width: number): Node[] {
    const masks = new Map<Node, Node>()
    let mask: Node | undefined
    for (const node of nodes) {
      if (!node.hidden && isMask(node)) mask = node
      else if (mask) masks.set(node, mask)
    }
    for (let i = nodes.length - 1; i >= 0; i--) {
      const node = nodes[i]!
      if (node.hidden || node.locked || isMask(node)) continue
      const cut = masks.get(node)
      if (cut && !this.touch(cut, point, scale, width).length) continue
      const way = this.touch(node, point, scale, width)
      if (way.length) return way
    }
    return []
  }

  private touch(record: Node, point: Point, scale: number, width: number): Node[] {
    const { node, pose } = posed(record, this.time)
    if (node.opacity === 0) return []
    const own = matrixOf(node, pose)
    const at = isTurned(node)
      ? throughPlane(turnedMatrix(own, centerOf(node), node.turn!, width || boxOf(node).w), point)
      : back(own, point)
    if (!at) return []
    const size = scale * Math.sqrt(Math.abs(own[0] * own[3] - own[1] * own[2])) || 1
    const children = childrenOf(node)
    const onBorder = node.kind === 'frame' && !!node.strokes?.some(seen) && hits(node, at, 0, true)
    if (children.length && !onBorder && inFrame(node, at)) {
      const way = this.find(children, at, size, width || (node.kind === 'frame' ? (node.w ?? 100) : 0))
      if (way.length) return [record, ...way]
    }
    return hits(node, at, spare / this.zoom / size) ? [record] : []
  }
}

const back = (matrix: Matrix, point: Point): Point | null => {
  const inverted = invert(matrix)
  return inverted && apply(inverted, point)
}
function throughPlane(matrix: Rows, point: Point): Point | null {
  const inverted = inverse(matrix)
  if (!inverted) return null
  const { w, at } = project(inverted, point)
  return w > 0 ? at : null
}

// Returns nodes from the outermost to the innermost, or none if there is only canvas.
export const pickNodes = (design: Design, x: number, y: number, { zoom, time }: Looking): Node[] =>
  new Finder(zoom, time).find(childrenOf(design), [x, y], 1, 0)

// Returns the nodes that a selection rectangle touches. If a frame isn't completely inside, the nodes in it are
// returned instead.
export function touchedBy(design: Design, [left, top, right, bottom]: Edges): Node[] {
  const search = (nodes: readonly Node[], place: Matrix): Node[] =>
    nodes.flatMap(node => {
      if (node.hidden || node.locked) return []
      const own = multiply(place, matrixOf(node))
      const [x0, y0, x1, y1] = mapBox(own, edges(boxOf(node)))
      if (x1 < left || y1 < top || x0 > right || y0 > bottom) return []
      const whole = x0 >= left && y0 >= top && x1 <= right && y1 <= bottom
      return node.kind === 'frame' && !whole ? search(childrenOf(node), own) : [node]
    })
  return search(childrenOf(design), identity)
}
