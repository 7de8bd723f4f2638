// The lines that a shape layer draws. The program counts its whole canvas as its outline.
import { valueAt } from '../../film/keys/curves'
import { keysOf, type Part } from '../../film/document/document'
import { apply, bounds, inside, ownMatrix, type Matrix, type Point } from '../../kit/picture/geometry'
import { distance, pointAt, segments, type Path } from '../../kit/picture/paths'
import { placementOf } from './placing'

export interface Line {
  points: Point[]
  filled: boolean
  wide: number
} // `wide`: on both sides
export interface Box {
  left: number
  top: number
  right: number
  bottom: number
}

// What stays within the outline of its source; other changes of a path aren't followed here.
const harmless =
  /^shape_(fill|stroke|trim|round|dash|merge|width|profile|linear|radial|conic|diamond|solid|pattern|feather|guide)/
const steps = Array.from({ length: 33 }, (_, step) => step / 32)
const round = (x: number, y: number, rx: number, ry = rx): Point[] =>
  steps.map(part => [x + rx * Math.cos(part * 2 * Math.PI), y + ry * Math.sin(part * 2 * Math.PI)])
const square = (x: number, y: number, dx: number, dy: number): Point[] => [
  [x - dx, y - dy],
  [x + dx, y - dy],
  [x + dx, y + dy],
  [x - dx, y + dy],
  [x - dx, y - dy],
]

// Null: not known.
export function drawnLines(parts: Part[], time: number): Line[] | null {
  const number = (part: Part, name: string, otherwise: number) => {
    const keys = keysOf(part, name)
    return keys.length ? valueAt(keys, time) : Number(part.props?.[name] ?? otherwise)
  }
  const source = (part: Part): Point[] | null => {
    const [x, y] = [number(part, 'center.x', 0), number(part, 'center.y', 0)]
    switch (part.kind) {
      case 'shape_rect':
        return square(x, y, number(part, 'width', 100) / 2, number(part, 'height', 100) / 2)
      case 'shape_ellipse':
        return round(x, y, number(part, 'radius.x', 50), number(part, 'radius.y', 50))
      case 'shape_polygon':
        return round(x, y, number(part, 'radius', 50))
      case 'shape_star':
        return round(x, y, number(part, 'outer', 50))
      case 'shape_bezier': {
        const path = (keysOf(part, 'path').findLast(key => key.time <= time)?.value ??
          keysOf(part, 'path')[0]?.value ??
          part.props?.path) as Path | undefined
        return path
          ? segments(path).flatMap(segment =>
              [0, 0.125, 0.25, 0.375, 0.5, 0.625, 0.75, 0.875, 1].map(t => pointAt(segment, t)),
            )
          : null
      }
      default:
        return null
    }
  }
  const lines: Line[] = []
  for (const part of parts) {
    if (!part.enabled || harmless.test(part.kind)) continue
    if (part.kind === 'shape' || part.kind === 'shape_group') {
      const inner = drawnLines(part.children ?? [], time)
      if (!inner) return null
      const paints = (part.children ?? []).filter(({ enabled }) => enabled)
      const filled = paints.some(({ kind }) => kind === 'shape_fill')
      const wide = Math.max(
        0,
        ...paints.filter(({ kind }) => kind === 'shape_stroke').map(stroke => number(stroke, 'width', 1) / 2),
      )
      const own = inner.map(line => ({ points: line.points, filled: line.filled || filled, wide: line.wide + wide }))
      const matrix = ownMatrix(
        placementOf(
          Object.fromEntries(
            ['position.x', 'position.y', 'anchor.x', 'anchor.y', 'rotation', 'scale.x', 'scale.y'].map(name => [
              name,
              number(part, name, name.startsWith('scale') ? 1 : 0),
            ]),
          ),
        ),
      )
      lines.push(...(part.kind === 'shape_group' ? placed(own, matrix) : own))
    } else {
      const points = source(part)
      if (!points) return null
      lines.push({ points, filled: false, wide: 0 })
    }
  }
  return lines.length ? lines : null
}
export const placed = (lines: Line[], matrix: Matrix): Line[] => {
  const size = Math.sqrt(Math.abs(matrix[0] * matrix[3] - matrix[1] * matrix[2]))
  return lines.map(({ points, filled, wide }) => ({
    points: points.map(point => apply(matrix, point)),
    filled,
    wide: wide * size,
  }))
}
export const boxAround = (lines: Line[]): Box =>
  bounds(
    lines.flatMap(({ points, wide }): Point[] => {
      const { left, top, right, bottom } = bounds(points)
      return [
        [left - wide, top - wide],
        [right + wide, bottom + wide],
      ]
    }),
  )

function away([x, y]: Point, [ax, ay]: Point, [bx, by]: Point): number {
  const [dx, dy] = [bx - ax, by - ay]
  const part = Math.max(0, Math.min(1, ((x - ax) * dx + (y - ay) * dy) / (dx * dx + dy * dy || 1)))
  return distance([x, y], [ax + part * dx, ay + part * dy])
}
// On a line or as near as `reach`, or in what it fills.
export const touches = (lines: Line[], at: Point, reach: number): boolean =>
  lines.some(
    ({ points, filled, wide }) =>
      (filled && inside(points, at)) ||
      points.some((point, index) => index > 0 && away(at, points[index - 1]!, point) <= wide + reach),
  )
