// Calculates nodes that are turned in space, like layers of a film. Each is seen from straight in front of its centre,
// through a 50 mm lens with film that is 36 mm wide, which corresponds to the top frame's width. Then it is placed like
// any other node.
import { type Matrix, type Point, turn } from '../../kit/picture/geometry'
import type { Node } from '../document/schema'
import type { Edges } from './path'
import type { Scope } from './records'

const nearest = 0.01 // as a share of the camera's distance; anything closer isn't drawn
const farthest = 1e7 // px of the canvas

export const isTurned = ({ turn }: Node) => !!turn?.some(value => value)
export type Turn = readonly [aboutX: number, aboutY: number, away: number]
export type Rows = [number, number, number, number, number, number, number, number, number]

export function inverse([a, b, c, d, e, f, g, h, i]: Rows): Rows | null {
  const rows: Rows = [
    e * i - f * h,
    c * h - b * i,
    b * f - c * e,
    f * g - d * i,
    a * i - c * g,
    c * d - a * f,
    d * h - e * g,
    b * g - a * h,
    a * e - b * d,
  ]
  const size = a * rows[0] + b * rows[3] + c * rows[6]
  return Math.abs(size) > 1e-9 ? (rows.map(value => value / size) as Rows) : null
}
export function project([a, b, c, d, e, f, g, h, i]: Rows, [x, y]: Readonly<Point>): { w: number; at: Point } {
  const w = g * x + h * y + i
  return { w, at: [(a * x + b * y + c) / w, (d * x + e * y + f) / w] }
}

// Maps the node's own space to where `place` leads. `width` is that of the top frame.
export function turnedMatrix(
  place: Readonly<Matrix>,
  [px, py]: Readonly<Point>,
  [aboutX, aboutY, away]: Turn,
  width: number,
): Rows {
  const radians = Math.PI / 180
  const [sx, cx, sy, cy] = [
    Math.sin(aboutX * radians),
    Math.cos(aboutX * radians),
    Math.sin(aboutY * radians),
    Math.cos(aboutY * radians),
  ]
  const distance = ((width || 1) * 50) / 36
  // Turned about y, then about x. Each column holds x, y and the distance.
  const u = [cy, sx * sy, (-cx * sy) / distance],
    v = [0, cx, sx / distance]
  const start = [0, 1, 2].map(i => -u[i]! * px - v[i]! * py),
    depth = 1 + away / distance
  const columns = [u, v, [start[0]!, start[1]!, start[2]! + depth]].map(([x, y, w]) => {
    const [mx, my] = turn(place, [x! + px * w!, y! + py * w!])
    return [mx + place[4] * w!, my + place[5] * w!, w!]
  })
  return [0, 1, 2].flatMap(row => columns.map(column => column[row]!)) as Rows
}

// `box` is what is drawn, in the node's own space. Returns null if the node can't be seen.
export function planeOf(id: string, matrix: Rows, box: Edges): Extract<Scope, { type: 'Plane' }> | null {
  if (![...matrix, ...box].every(value => Math.abs(value) <= farthest)) return null
  for (const corner of [
    [box[0], box[1]],
    [box[2], box[1]],
    [box[0], box[3]],
    [box[2], box[3]],
  ] as Point[]) {
    const { w, at } = project(matrix, corner)
    if (!(w > nearest) || Math.max(Math.abs(at[0]), Math.abs(at[1])) > farthest) return null
  }
  const back = inverse(matrix)
  // The last row of the inverse tells how near each point of the canvas is.
  return back && { type: 'Plane', id, depth: [back[6], back[7], back[8]], matrix, rect: box }
}
