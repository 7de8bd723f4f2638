// Turns a drawn shape's outline into points that can be moved, and back.
import { apply, type Point } from '../../kit/picture/geometry'
import { distance, segments, type Path } from '../../kit/picture/paths'
import { placeOf } from '../document/boxes'
import type { Command } from '../document/commands'
import { valueOf, type Shape } from '../document/schema'
import { boundsOf, contoursOf, draw, newPath, outlineOf, outlineText, mapOutline, type Outline } from '../picture/path'

const less = (a: Point, b: Point): Point => [a[0] - b[0], a[1] - b[1]]

// Returns one path for each contour, in the node's own space.
export function pathsOf(node: Shape): Path[] {
  return contoursOf(outlineOf(node)).map(({ closed, curves }) => {
    const points: Path['points'] = [{ pos: [curves[0]![0]!, curves[0]![1]!], in: [0, 0], out: [0, 0] }]
    for (const curve of curves) {
      const pos: Point = [curve.at(-2)!, curve.at(-1)!]
      const last = points.at(-1)!
      if (curve.length > 4) last.out = less([curve[2]!, curve[3]!], last.pos)
      points.push({ pos, in: curve.length > 4 ? less([curve[4]!, curve[5]!], pos) : [0, 0], out: [0, 0] })
    }
    const [first, last] = [points[0]!, points.at(-1)!]
    if (closed && points.length > 2 && distance(first.pos, last.pos) < 1e-3) {
      first.in = last.in
      points.pop()
    }
    return { closed, points }
  })
}
export function drawPath(outline: Outline, path: Path) {
  draw(outline, 'M', ...path.points[0]!.pos)
  for (const [from, a, b, to] of segments(path)) {
    if (distance(from, a) + distance(b, to) < 1e-6) draw(outline, 'L', ...to)
    else draw(outline, 'C', ...a, ...b, ...to)
  }
  if (path.closed) draw(outline, 'Z')
}

// Fits the node's box to the new outline, without moving anything on the canvas.
export function setPaths(node: Shape, paths: readonly Path[]): Command {
  const outline = newPath()
  for (const path of paths) drawPath(outline, path)
  const [left, top, right, bottom] = boundsOf(outline)
  const [w, h] = [right - left, bottom - top]
  const [there, now] = [apply(placeOf(node), [left, top]), apply(placeOf({ ...node, x: 0, y: 0 }, w, h), [0, 0])]
  const round = (value: number) => Math.round(value * 1000) / 1000
  return {
    op: 'set',
    ids: [node.id],
    props: {
      path: outlineText(mapOutline(outline, [1, 0, 0, 1, -left, -top])),
      x: round(there[0] - now[0]),
      y: round(there[1] - now[1]),
      w: round(w),
      h: round(h),
    },
  }
}
export const canBend = (node: { kind: string; shape?: string; locked?: boolean } | undefined): node is Shape =>
  node?.kind === 'shape' && node.shape === 'path' && !node.locked && valueOf(node as Shape, 'h') > 0
