// Points and matrices for handles. A matrix consists of six numbers, as the program sends them: x' = ax + cy + e.

export type Point = [number, number]
export type Matrix = [number, number, number, number, number, number]

export const apply = ([a, b, c, d, e, f]: Readonly<Matrix>, [x, y]: Readonly<Point>): Point => [
  a * x + c * y + e,
  b * x + d * y + f,
]
export const multiply = (m: Readonly<Matrix>, n: Readonly<Matrix>): Matrix => [
  m[0] * n[0] + m[2] * n[1],
  m[1] * n[0] + m[3] * n[1],
  m[0] * n[2] + m[2] * n[3],
  m[1] * n[2] + m[3] * n[3],
  m[0] * n[4] + m[2] * n[5] + m[4],
  m[1] * n[4] + m[3] * n[5] + m[5],
]
export function invert([a, b, c, d, e, f]: Readonly<Matrix>): Matrix | null {
  const size = a * d - b * c
  if (Math.abs(size) < 1e-12) return null
  return [d / size, -b / size, -c / size, a / size, (c * f - d * e) / size, (b * e - a * f) / size]
}
// Without the translation, for directions.
export const turn = ([a, b, c, d]: Readonly<Matrix>, [x, y]: Readonly<Point>): Point => [a * x + c * y, b * x + d * y]

export interface Placement {
  x: number
  y: number
  scaleX: number
  scaleY: number
  rotation: number
  skewX?: number
  skewY?: number
  anchorX: number
  anchorY: number
}

const radians = Math.PI / 180
export function ownMatrix({
  x,
  y,
  scaleX,
  scaleY,
  rotation,
  skewX = 0,
  skewY = 0,
  anchorX,
  anchorY,
}: Placement): Matrix {
  const [cos, sin, across, down] = [
    Math.cos(rotation * radians),
    Math.sin(rotation * radians),
    Math.tan(skewX * radians),
    Math.tan(skewY * radians),
  ]
  const linear: Matrix = [
    (cos - sin * down) * scaleX,
    (sin + cos * down) * scaleX,
    (cos * across - sin) * scaleY,
    (sin * across + cos) * scaleY,
    0,
    0,
  ]
  const [ax, ay] = turn(linear, [anchorX, anchorY])
  return [linear[0], linear[1], linear[2], linear[3], x - ax, y - ay]
}

// Returns the rotation, skew and scale that make up a matrix, or null if nothing would be visible. Two sets of values
// and any number of full turns give the same matrix: the rotation nearest to the present one is chosen.
export function matrixValues(
  [a, b, c, d]: Readonly<Matrix>,
  near: number,
): Pick<Required<Placement>, 'scaleX' | 'scaleY' | 'rotation' | 'skewX' | 'skewY'> | null {
  const size = a * d - b * c
  if (Math.abs(size) < 1e-9) return null
  const ways = [1, -1].map(sign => {
    const [angle, scaleX] = [Math.atan2(b * sign, a * sign) / radians, sign * Math.hypot(a, b)]
    return {
      rotation: angle + 360 * Math.round((near - angle) / 360),
      scaleX,
      scaleY: size / scaleX,
      skewX: Math.atan((a * c + b * d) / size) / radians,
      skewY: 0,
    }
  })
  return Math.abs(ways[0]!.rotation - near) <= Math.abs(ways[1]!.rotation - near) ? ways[0]! : ways[1]!
}

export const bounds = (points: readonly Readonly<Point>[]) => {
  const [xs, ys] = [points.map(point => point[0]), points.map(point => point[1])]
  return { left: Math.min(...xs), top: Math.min(...ys), right: Math.max(...xs), bottom: Math.max(...ys) }
}

export function inside(points: readonly Readonly<Point>[], [x, y]: Readonly<Point>): boolean {
  let odd = false
  for (let i = 0, j = points.length - 1; i < points.length; j = i++) {
    const [a, b] = [points[i]!, points[j]!]
    if (a[1] > y !== b[1] > y && x < ((b[0] - a[0]) * (y - a[1])) / (b[1] - a[1]) + a[0]) odd = !odd
  }
  return odd
}
