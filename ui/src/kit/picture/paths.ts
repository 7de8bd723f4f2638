// Bézier paths as films store them: points with handles relative to them.
import { apply, turn, type Matrix, type Point } from './geometry'

export interface PathPoint {
  pos: [number, number]
  in?: [number, number]
  out?: [number, number]
}
export interface Path {
  closed: boolean
  points: PathPoint[]
}
const none: Point = [0, 0]
const add = (a: Point, b: Point): Point => [a[0] + b[0], a[1] + b[1]]
const less = (a: Point, b: Point): Point => [a[0] - b[0], a[1] - b[1]]
const times = (a: Point, by: number): Point => [a[0] * by, a[1] * by]
export const distance = (a: Point, b: Point) => Math.hypot(a[0] - b[0], a[1] - b[1])

export const transformed = ({ closed, points }: Path, matrix: Matrix): Path => ({
  closed,
  points: points.map(point => ({
    pos: apply(matrix, point.pos),
    in: turn(matrix, point.in ?? none),
    out: turn(matrix, point.out ?? none),
  })),
})

// The four points of each segment. The last segment of a closed path returns to its start.
export type Segment = [Point, Point, Point, Point]
export function segments({ closed, points }: Path): Segment[] {
  const count = closed && points.length > 1 ? points.length : points.length - 1
  return Array.from({ length: Math.max(0, count) }, (_, index) => {
    const [from, to] = [points[index]!, points[(index + 1) % points.length]!]
    return [from.pos, add(from.pos, from.out ?? none), add(to.pos, to.in ?? none), to.pos]
  })
}
export function pathText(path: Path): string {
  const round = (point: Point) => point.map(value => Math.round(value * 10) / 10).join()
  if (!path.points.length) return ''
  return `M${round(path.points[0]!.pos)}${segments(path)
    .map(([, a, b, to]) => `C${round(a)} ${round(b)} ${round(to)}`)
    .join('')}${path.closed ? 'Z' : ''}`
}
export const pointAt = ([a, b, c, d]: Segment, t: number): Point => {
  const mix = (axis: 0 | 1) =>
    a[axis] * (1 - t) ** 3 + 3 * b[axis] * (1 - t) ** 2 * t + 3 * c[axis] * (1 - t) * t * t + d[axis] * t ** 3
  return [mix(0), mix(1)]
}
// Finds the place on the path that is nearest to a point.
export function nearest(path: Path, to: Point): { index: number; t: number; distance: number } | null {
  let best: { index: number; t: number; distance: number } | null = null
  segments(path).forEach((segment, index) => {
    for (let step = 1; step < 32; step++) {
      const away = distance(pointAt(segment, step / 32), to)
      if (!best || away < best.distance) best = { index, t: step / 32, distance: away }
    }
  })
  return best
}

// The following edits do the same as the program's, to show the result during a drag.
export const withMoved = (path: Path, indices: Iterable<number>, by: Point): Path => {
  const chosen = new Set(indices)
  return {
    ...path,
    points: path.points.map((point, index) => (chosen.has(index) ? { ...point, pos: add(point.pos, by) } : point)),
  }
}
export function withBent(path: Path, index: number, t: number, to: Point): Path {
  const next = (index + 1) % path.points.length
  const [from, end] = [path.points[index]!, path.points[next]!]
  const flat = [from.out, end.in].every(handle => !handle || (!handle[0] && !handle[1]))
  const [a, b] = flat
    ? [add(from.pos, times(less(end.pos, from.pos), 1 / 3)), add(from.pos, times(less(end.pos, from.pos), 2 / 3))]
    : [add(from.pos, from.out ?? none), add(end.pos, end.in ?? none)]
  const by = times(less(to, pointAt([from.pos, a, b, end.pos], t)), 1 / (3 * t * (1 - t)))
  const points = [...path.points]
  points[index] = { ...points[index]!, out: less(add(a, by), from.pos) }
  points[next] = { ...points[next]!, in: less(add(b, by), end.pos) }
  return { ...path, points }
}
// Moving a handle also rotates the opposite one, unless they are or should become independent.
export function withHandle(path: Path, index: number, side: 'in' | 'out', to: Point, apart: boolean): Path {
  const other = side === 'in' ? 'out' : 'in'
  return {
    ...path,
    points: path.points.map((point, at) => {
      if (at !== index) return point
      const [own, across] = [point[side] ?? none, point[other] ?? none]
      const lengths = Math.hypot(...own) * Math.hypot(...across)
      const together = !apart && lengths > 0 && (own[0] * across[0] + own[1] * across[1]) / lengths < -0.999
      const length = Math.hypot(...to)
      return {
        ...point,
        [side]: to,
        ...(together && length ? { [other]: times(to, -Math.hypot(...across) / length) } : {}),
      }
    }),
  }
}
// Turns a corner into a smooth point or a smooth point into a corner.
export function withCorner(path: Path, index: number): Path {
  const { points, closed } = path
  const point = points[index]!
  const around = (by: number) =>
    points[
      closed ? (index + by + points.length) % points.length : Math.max(0, Math.min(points.length - 1, index + by))
    ]!.pos
  const round = [point.in, point.out].every(handle => !handle || (!handle[0] && !handle[1]))
  const along = times(less(around(1), around(-1)), 1 / 6)
  return {
    ...path,
    points: points.map((other, at) =>
      at !== index ? other : round ? { ...point, in: times(along, -1), out: along } : { ...point, in: none, out: none },
    ),
  }
}

// Simplifies a drawn line: few points with smooth handles, which stay within `off` of it.
export function smoothed(line: Point[], off: number): PathPoint[] {
  const keep = (from: number, to: number): number[] => {
    let [far, most] = [0, off]
    const [a, b] = [line[from]!, line[to]!]
    const length = distance(a, b)
    for (let index = from + 1; index < to; index++) {
      const point = line[index]!
      const away = length
        ? Math.abs((b[0] - a[0]) * (a[1] - point[1]) - (a[0] - point[0]) * (b[1] - a[1])) / length
        : distance(a, point)
      if (away > most) [far, most] = [index, away]
    }
    return far ? [...keep(from, far), ...keep(far, to)] : [from]
  }
  const kept = line.length < 2 ? line : [...keep(0, line.length - 1), line.length - 1].map(index => line[index]!)
  return kept.map((pos, index): PathPoint => {
    const [before, after] = [kept[index - 1], kept[index + 1]]
    if (!before || !after) return { pos, in: none, out: none }
    // Handles are parallel to the line through both neighbours, and a third as long as the distance to each.
    const along = less(after, before)
    const length = Math.hypot(...along) || 1
    return {
      pos,
      in: times(along, -distance(pos, before) / 3 / length),
      out: times(along, distance(pos, after) / 3 / length),
    }
  })
}
// Returns an ellipse that fills a box.
export function ellipse(from: Point, to: Point): Path {
  const [x, y, rx, ry] = [
    (from[0] + to[0]) / 2,
    (from[1] + to[1]) / 2,
    Math.abs(to[0] - from[0]) / 2,
    Math.abs(to[1] - from[1]) / 2,
  ]
  const bow = 0.5523
  return {
    closed: true,
    points: [
      { pos: [x, y - ry], in: [-rx * bow, 0], out: [rx * bow, 0] },
      { pos: [x + rx, y], in: [0, -ry * bow], out: [0, ry * bow] },
      { pos: [x, y + ry], in: [rx * bow, 0], out: [-rx * bow, 0] },
      { pos: [x - rx, y], in: [0, ry * bow], out: [0, -ry * bow] },
    ],
  }
}
