// Calculates where a node is seen: its position, including motion, and its edges, including everything that reaches
// beyond them.
import { type Matrix, multiply } from '../../kit/picture/geometry'
import { type Box, centerOf, placeOf } from '../document/boxes'
import { alignOf, childrenOf, type Node } from '../document/schema'
import type { Pose } from '../motion/sample'
import { mapBox } from './effects'
import { seen } from './paint'
import type { Edges } from './path'

// Maps the node's own space to its parent's, including its motion.
export function matrixOf(node: Node, pose?: Pose): Matrix {
  const place = placeOf(node)
  if (!pose || (pose.scale[0] === 1 && pose.scale[1] === 1)) return place
  const [[x, y], [sx, sy]] = [centerOf(node), pose.scale]
  return multiply(place, [sx, 0, 0, sy, x - x * sx, y - y * sy])
}

export const edges = ({ x, y, w, h }: Box): Edges => [x, y, x + w, y + h]
export const joinedBox = (boxes: readonly Edges[]): Edges =>
  boxes.length
    ? [
        Math.min(...boxes.map(box => box[0])),
        Math.min(...boxes.map(box => box[1])),
        Math.max(...boxes.map(box => box[2])),
        Math.max(...boxes.map(box => box[3])),
      ]
    : [0, 0, 0, 0]

// Returns how far the node's strokes reach beyond its outline and into it.
export function strokeReach(node: Exclude<Node, { kind: 'group' }>): { out: number; into: number } {
  const reach = { out: 0, into: 0 }
  for (const stroke of node.strokes?.filter(seen) ?? []) {
    const { width = 1 } = stroke,
      align = alignOf(node, stroke)
    reach.out = Math.max(reach.out, align === 'outside' ? width : align === 'center' ? width / 2 : 0)
    reach.into = Math.max(reach.into, align === 'inside' ? width : align === 'center' ? width / 2 : 0)
  }
  return reach
}

const known_boxes = new WeakMap<Node, Edges>()
// Returns the area, in the node's own space, that a node at rest can cover. It is rather too large than too small.
export function inkBox(node: Node): Edges {
  const known = known_boxes.get(node)
  if (known) return known
  const boxes: Edges[] = []
  if (node.kind === 'group' || (node.kind === 'frame' && node.clip === false))
    for (const child of childrenOf(node)) if (!child.hidden) boxes.push(inkInParent(child))
  if (node.kind !== 'group') {
    // Corners and arrowheads reach further than lines, but frames have neither.
    const lines =
      node.kind === 'frame'
        ? strokeReach(node).out
        : Math.max(0, ...(node.strokes ?? []).map(({ width = 1 }) => width * 2))
    const letters = node.kind === 'text' ? (node.style?.['font.size'] ?? 64) / 2 : 0
    const by = lines + letters
    boxes.push([-by, -by, (node.w ?? 100) + by, (node.h ?? 100) + by])
  }
  const [x0, y0, x1, y1] = joinedBox(boxes)
  let by = 0
  for (const effect of node.effects ?? []) {
    const {
      radius = 8,
      blur = 8,
      spread = 0,
      x = 0,
      y = 0,
    } = effect as { radius?: number; blur?: number; spread?: number; x?: number; y?: number }
    by += effect.kind.endsWith('shadow') ? blur + Math.abs(spread) + Math.hypot(x, y) : radius
  }
  const box: Edges = [x0 - by, y0 - by, x1 + by, y1 + by]
  known_boxes.set(node, box)
  return box
}
export const inkInParent = (node: Node): Edges => mapBox(matrixOf(node), inkBox(node))
