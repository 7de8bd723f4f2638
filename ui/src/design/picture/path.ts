// Handles outlines, both as text ("M 0 0 L 10 0 Z", as documents and the program have them) and as numbers for
// calculations.
import type { Matrix } from '../../kit/picture/geometry'
import { limits } from '../../native/commands'
import { max_number, type Frame, type Radius, type Shape } from '../document/schema'

export interface Outline {
  verbs: string[]
  points: number[]
} // the commands M L Q C Z, and the coordinates of all of them
export type Edges = [left: number, top: number, right: number, bottom: number]

export const max_elements = limits.max_path_verbs
export const sizes: Readonly<Record<string, number>> = { M: 2, L: 2, Q: 4, C: 6, Z: 0 }
const quarter = 0.5522847498307936 // length of the handles of a quarter circle, as a share of its radius

export const newPath = (): Outline => ({ verbs: [], points: [] })
export function draw(path: Outline, verb: string, ...points: number[]) {
  path.verbs.push(verb)
  path.points.push(...points)
}
export function polygon(path: Outline, points: readonly number[]) {
  for (let i = 0; i < points.length; i += 2) draw(path, i ? 'L' : 'M', points[i]!, points[i + 1]!)
  draw(path, 'Z')
}

// Returns null if the text isn't a path.
export function readPath(text: string): Outline | null {
  const path = newPath()
  for (const [, verb, rest] of text.matchAll(/([A-Za-z])([^A-Za-z]*)/g)) {
    const numbers = rest!.trim() ? rest!.trim().split(/\s+/).map(Number) : []
    const size = sizes[verb!]
    if (
      size === undefined ||
      numbers.some(number => !Number.isFinite(number)) ||
      (size ? numbers.length % size || !numbers.length : numbers.length)
    )
      return null
    if (!path.verbs.length && verb !== 'M') return null
    for (let at = 0; at < Math.max(numbers.length, 1); at += size || 1)
      path.verbs.push(verb === 'M' && at ? 'L' : verb!)
    for (const number of numbers) path.points.push(number)
  }
  return path.verbs.length ? path : null
}

const digits = 1000 // thousandths of a pixel are enough at any zoom, and keep the text short
export function outlineText({ verbs, points }: Outline): string {
  const words: (string | number)[] = []
  let at = 0
  for (const verb of verbs) {
    words.push(verb)
    for (const end = at + sizes[verb]!; at < end; at++)
      words.push(Math.round(Math.min(max_number, Math.max(-max_number, points[at]!)) * digits) / digits || 0)
  }
  return words.join(' ')
}

export function mapOutline({ verbs, points }: Outline, [a, b, c, d, e, f]: Readonly<Matrix>): Outline {
  const moved = new Array<number>(points.length)
  for (let i = 0; i < points.length; i += 2) {
    const x = points[i]!,
      y = points[i + 1]!
    moved[i] = a * x + c * y + e
    moved[i + 1] = b * x + d * y + f
  }
  return { verbs, points: moved }
}

// Shapes

export type Radii = [number, number, number, number]
// If the corners don't fit the sides, all of them shrink by the same factor.
export function radiiOf(radius: Radius | undefined, w: number, h: number): Radii {
  const [a, b, c, d] = typeof radius === 'object' ? radius : [radius ?? 0, radius ?? 0, radius ?? 0, radius ?? 0]
  const share = (side: number, both: number) => (both > side ? side / both : 1)
  const fit = Math.min(share(w, a + b), share(h, b + c), share(w, c + d), share(h, d + a))
  return [a * fit, b * fit, c * fit, d * fit]
}

export function addRect(path: Outline, [x0, y0, x1, y1]: Edges, [tl, tr, br, bl]: Radii = [0, 0, 0, 0]) {
  const k = 1 - quarter
  draw(path, 'M', x0 + tl, y0)
  draw(path, 'L', x1 - tr, y0)
  if (tr) draw(path, 'C', x1 - k * tr, y0, x1, y0 + k * tr, x1, y0 + tr)
  draw(path, 'L', x1, y1 - br)
  if (br) draw(path, 'C', x1, y1 - k * br, x1 - k * br, y1, x1 - br, y1)
  draw(path, 'L', x0 + bl, y1)
  if (bl) draw(path, 'C', x0 + k * bl, y1, x0, y1 - k * bl, x0, y1 - bl)
  if (tl) {
    draw(path, 'L', x0, y0 + tl)
    draw(path, 'C', x0, y0 + k * tl, x0 + k * tl, y0, x0 + tl, y0)
  }
  draw(path, 'Z')
}

export function addEllipse(path: Outline, x: number, y: number, rx: number, ry: number) {
  const kx = rx * quarter,
    ky = ry * quarter
  draw(path, 'M', x, y - ry)
  draw(path, 'C', x + kx, y - ry, x + rx, y - ky, x + rx, y)
  draw(path, 'C', x + rx, y + ky, x + kx, y + ry, x, y + ry)
  draw(path, 'C', x - kx, y + ry, x - rx, y + ky, x - rx, y)
  draw(path, 'C', x - rx, y - ky, x - kx, y - ry, x, y - ry)
  draw(path, 'Z')
}

// The first corner is at the top. Every other corner of a star is an inner one.
function addCorners(path: Outline, count: number, inner: number, w: number, h: number, radius: number) {
  const corners: number[] = []
  const total = inner === 1 ? count : count * 2
  for (let i = 0; i < total; i++) {
    const angle = (i * 2 * Math.PI) / total,
      size = i % 2 && inner !== 1 ? inner : 1
    corners.push((w / 2) * (1 + Math.sin(angle) * size), (h / 2) * (1 - Math.cos(angle) * size))
  }
  if (radius > 0) addRounded(path, corners, radius)
  else polygon(path, corners)
}

// Joins the sides by arcs, each of which takes at most half of the shorter side beside it.
function addRounded(path: Outline, corners: readonly number[], radius: number) {
  const total = corners.length / 2
  const corner = (i: number) => [corners[(i % total) * 2]!, corners[(i % total) * 2 + 1]!] as const
  for (let i = 0; i < total; i++) {
    const [x, y] = corner(i)
    const [[ax, ay, a], [bx, by, b]] = [corner(i + total - 1), corner(i + 1)].map(([toX, toY]) => {
      const side = Math.hypot(toX - x, toY - y) || 1
      return [(toX - x) / side, (toY - y) / side, side] as const
    }) as [readonly [number, number, number], readonly [number, number, number]]
    const half = Math.acos(Math.max(-1, Math.min(1, ax * bx + ay * by))) / 2
    const cut = Math.min(radius / Math.tan(half), a / 2, b / 2)
    const left = cut - (4 / 3) * Math.tan((Math.PI / 2 - half) / 2) * cut * Math.tan(half) // from the corner to the handle
    draw(path, i ? 'L' : 'M', x + ax * cut, y + ay * cut)
    draw(path, 'C', x + ax * left, y + ay * left, x + bx * left, y + by * left, x + bx * cut, y + by * cut)
  }
  draw(path, 'Z')
}

// Stretches the path to fill the box. A line without height or width keeps that.
function stretched(path: Outline, w: number, h: number): Outline {
  const [x0, y0, x1, y1] = boundsOf(path)
  const sx = x1 - x0 > 1e-9 ? w / (x1 - x0) : 1,
    sy = y1 - y0 > 1e-9 ? h / (y1 - y0) : 1
  return mapOutline(path, [sx, 0, 0, sy, -x0 * sx, -y0 * sy])
}

export type Outlined =
  Pick<Shape, 'w' | 'h' | 'shape' | 'radius' | 'points' | 'inner' | 'path'> | Pick<Frame, 'w' | 'h' | 'radius'>
// Returns the outline in the node's own box, from (0, 0) to its size.
export function outlineOf(node: Outlined): Outline {
  const { w = 100, h = 100 } = node
  const path = newPath()
  const shape = 'shape' in node ? node : {}
  const radius = (typeof node.radius === 'object' ? node.radius[0] : node.radius) ?? 0
  if (shape.shape === 'ellipse') addEllipse(path, w / 2, h / 2, w / 2, h / 2)
  else if (shape.shape === 'polygon') addCorners(path, shape.points ?? 5, 1, w, h, radius)
  else if (shape.shape === 'star')
    addCorners(path, shape.points ?? 5, shape.inner === 1 ? 0.999999 : (shape.inner ?? 0.4), w, h, radius)
  else if (shape.shape === 'path') return stretched(readPath(shape.path ?? '') ?? path, w, h)
  else addRect(path, [0, 0, w, h], radiiOf(node.radius, w, h))
  return path
}

// Measures

const at = (a: number, b: number, c: number, d: number, t: number) => {
  const s = 1 - t
  return s * s * s * a + 3 * s * s * t * b + 3 * s * t * t * c + t * t * t * d
}
// Returns where a cubic curve reverses its direction along an axis.
function turns(a: number, b: number, c: number, d: number): number[] {
  const p = d - a + 3 * (b - c),
    q = 2 * (a - 2 * b + c),
    r = b - a
  if (Math.abs(p) < 1e-12) return Math.abs(q) < 1e-12 ? [] : [-r / q]
  const root = Math.sqrt(q * q - 4 * p * r)
  return [(-q + root) / (2 * p), (-q - root) / (2 * p)]
}

export function boundsOf(path: Outline): Edges {
  const box: Edges = [Infinity, Infinity, -Infinity, -Infinity]
  const add = (x: number, y: number) => {
    box[0] = Math.min(box[0], x)
    box[1] = Math.min(box[1], y)
    box[2] = Math.max(box[2], x)
    box[3] = Math.max(box[3], y)
  }
  for (const { closed, curves } of contoursOf(path)) {
    for (const curve of curves) {
      add(curve[0]!, curve[1]!)
      add(curve.at(-2)!, curve.at(-1)!)
      if (curve.length < 8) continue
      const [x0, y0, x1, y1, x2, y2, x3, y3] = curve as [number, number, number, number, number, number, number, number]
      for (const t of [...turns(x0, x1, x2, x3), ...turns(y0, y1, y2, y3)])
        if (t > 0 && t < 1) add(at(x0, x1, x2, x3, t), at(y0, y1, y2, y3, t))
    }
    if (!curves.length && !closed) continue
  }
  return box[0] <= box[2] ? box : [0, 0, 0, 0]
}

// A line has four numbers and a curve eight. A closed contour ends where it begins.
export interface Contour {
  closed: boolean
  curves: number[][]
}
export function contoursOf({ verbs, points }: Outline): Contour[] {
  const all: Contour[] = []
  let contour: Contour = { closed: false, curves: [] }
  let x = 0,
    y = 0,
    startX = 0,
    startY = 0,
    i = 0
  const begin = () => {
    if (contour.curves.length) all.push(contour)
    contour = { closed: false, curves: [] }
  }
  for (const verb of verbs) {
    const p = (k: number) => points[i + k]!
    if (verb === 'M') {
      begin()
      startX = p(0)
      startY = p(1)
    } else if (verb === 'L') {
      contour.curves.push([x, y, p(0), p(1)])
    } else if (verb === 'Q') {
      contour.curves.push([
        x,
        y,
        x + ((p(0) - x) * 2) / 3,
        y + ((p(1) - y) * 2) / 3,
        p(2) + ((p(0) - p(2)) * 2) / 3,
        p(3) + ((p(1) - p(3)) * 2) / 3,
        p(2),
        p(3),
      ])
    } else if (verb === 'C') {
      contour.curves.push([x, y, p(0), p(1), p(2), p(3), p(4), p(5)])
    } else {
      if (x !== startX || y !== startY) contour.curves.push([x, y, startX, startY])
      contour.closed = true
      begin()
    }
    i += sizes[verb]!
    x = verb === 'Z' ? startX : points[i - 2]!
    y = verb === 'Z' ? startY : points[i - 1]!
  }
  begin()
  return all
}

// Returns points along the curve, without the first one.
function flattened(curve: readonly number[], steps: number): number[] {
  if (curve.length === 4) return [curve[2]!, curve[3]!]
  const line: number[] = []
  for (let i = 1; i <= steps; i++)
    line.push(
      at(curve[0]!, curve[2]!, curve[4]!, curve[6]!, i / steps),
      at(curve[1]!, curve[3]!, curve[5]!, curve[7]!, i / steps),
    )
  return line
}

// Returns how often the path winds around a point, and how far away its line is.
export function around(path: Outline, x: number, y: number): { winding: number; crossings: number; distance: number } {
  let winding = 0,
    crossings = 0,
    nearest = Infinity
  const edge = (x0: number, y0: number, x1: number, y1: number, seen: boolean) => {
    if (y0 <= y !== y1 <= y && x < x0 + ((y - y0) / (y1 - y0)) * (x1 - x0)) {
      winding += y1 > y0 ? 1 : -1
      crossings++
    }
    if (!seen) return
    const dx = x1 - x0,
      dy = y1 - y0
    const t = Math.min(1, Math.max(0, ((x - x0) * dx + (y - y0) * dy) / (dx * dx + dy * dy || 1)))
    nearest = Math.min(nearest, Math.hypot(x0 + t * dx - x, y0 + t * dy - y))
  }
  for (const { curves, closed } of contoursOf(path)) {
    let px = curves[0]![0]!,
      py = curves[0]![1]!
    for (const curve of curves) {
      const line = flattened(curve, 16)
      for (let i = 0; i < line.length; i += 2) {
        edge(px, py, line[i]!, line[i + 1]!, true)
        px = line[i]!
        py = line[i + 1]!
      }
    }
    if (!closed) edge(px, py, curves[0]![0]!, curves[0]![1]!, false) // filled areas are always closed, but lines aren't
  }
  return { winding, crossings, distance: nearest }
}
