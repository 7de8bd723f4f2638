// Nodes turned in space. The camera stands straight before the middle of the top frame, a lens of 50 mm before film
// of 36 mm away, as in films.
import { apply, type Matrix, type Point, turn } from '../../kit/geometry'
import { scaleOf } from './effects'
import type { Box } from './path'
import type { Scope } from './records'

const nearest = 0.01  // of the camera's distance: what comes closer isn't drawn
const farthest = 1e7  // px of the canvas

// The top frame: its place on the canvas and what lies straight ahead.
export interface Camera { middle: Point; width: number; toCanvas: Matrix }

type Rows = [number, number, number, number, number, number, number, number, number]

function inverse([a, b, c, d, e, f, g, h, i]: Rows): Rows | null {
  const rows: Rows = [e * i - f * h, c * h - b * i, b * f - c * e, f * g - d * i, a * i - c * g, c * d - a * f, d * h - e * g, b * g - a * h, a * e - b * d]
  const size = a * rows[0] + b * rows[3] + c * rows[6]
  return Math.abs(size) > 1e-9 ? rows.map(value => value / size) as Rows : null
}

// `own`: the node in its parent, `parent`: that one in the top frame; `box`: what is drawn, in the node's own space.
// Null when the node can't be seen.
export function planeOf(id: string, own: Readonly<Matrix>, pivot: Point, parent: Readonly<Matrix>, [aboutX, aboutY, away]: readonly [number, number, number], camera: Camera, box: Box): Extract<Scope, { type: 'Plane' }> | null {
  const radians = Math.PI / 180
  const [sx, cx, sy, cy] = [Math.sin(aboutX * radians), Math.cos(aboutX * radians), Math.sin(aboutY * radians), Math.cos(aboutY * radians)]
  const at = apply(own, pivot)
  const depth = scaleOf(parent)
  // Turned about y, then about x, like the film's layers.
  const tilted = ([x, y]: Point): [number, number, number] => [cy * x, cx * y + sx * sy * x, sx * y - cx * sy * x]
  const column = (direction: Point) => {
    const [x, y, z] = tilted(turn(own, direction))
    const [px, py] = turn(parent, [x, y])
    return [px, py, z * depth]
  }
  const u = column([1, 0]), v = column([0, 1])
  const [ox, oy] = apply(parent, at)
  const start = [ox - u[0]! * pivot[0] - v[0]! * pivot[1], oy - u[1]! * pivot[0] - v[1]! * pivot[1], away * depth - u[2]! * pivot[0] - v[2]! * pivot[1]]
  const distance = camera.width * 50 / 36 || 1
  const columns = [u, v, start].map(([x, y, z], i) => {
    const w = z! / distance + (i === 2 ? 1 : 0), drift = z! / distance
    const [px, py] = [x! + camera.middle[0] * drift, y! + camera.middle[1] * drift]
    const [a, b, c, d, e, f] = camera.toCanvas
    return [a * px + c * py + e * w, b * px + d * py + f * w, w]
  })
  const matrix = [0, 1, 2].flatMap(row => columns.map(column => column[row]!)) as Rows
  if (![...matrix, ...box].every(value => Math.abs(value) <= farthest)) return null
  for (const [x, y] of [[box[0], box[1]], [box[2], box[1]], [box[0], box[3]], [box[2], box[3]]] as Point[]) {
    const w = matrix[6] * x + matrix[7] * y + matrix[8]
    if (!(w > nearest) || Math.max(Math.abs(matrix[0] * x + matrix[1] * y + matrix[2]), Math.abs(matrix[3] * x + matrix[4] * y + matrix[5])) > farthest * w) return null
  }
  const back = inverse(matrix)
  // The last row of the way back is the nearness of each point of the canvas.
  return back && { type: 'Plane', id, depth: [back[6], back[7], back[8]], matrix, rect: box }
}
