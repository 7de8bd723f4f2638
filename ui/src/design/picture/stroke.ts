// Turns lines into areas. A stroke is made of pieces (stretches, joins and ends) that may overlap but all wind the same
// way, so that one fill covers them. Curves stay curves and are smooth at every zoom.
import type { Cap, Radius, Stroke } from '../document/schema'
import { addEllipse, addRect, contoursOf, draw, newPath, type Outline, polygon, radiiOf } from './path'

const miter_limit = 4
const max_dashes = 5000 // per stroke; more would look like a solid line
const least_turn = 0.1 // radians; smaller turns count as straight if the pen is wider than the bend
const precise = 0.01 // px

type Line = Pick<Stroke, 'width' | 'cap' | 'join' | 'dash' | 'start' | 'end'>
type Curve = readonly number[]

const unit = (x: number, y: number): [number, number] => {
  const length = Math.hypot(x, y)
  return length > 1e-9 ? [x / length, y / length] : [0, 0]
}
const tangent = (curve: Curve, end: boolean): [number, number] => {
  const last = curve.length - 2
  for (let i = 2; i <= last; i += 2) {
    const [a, b] = end ? [last - i, last] : [0, i]
    const [x, y] = unit(curve[b]! - curve[a]!, curve[b + 1]! - curve[a + 1]!)
    if (x || y) return [x, y]
  }
  return [0, 0]
}

export function split(curve: Curve, t: number): [number[], number[]] {
  const mix = (a: number, b: number) => curve[a]! + (curve[b]! - curve[a]!) * t
  if (curve.length === 4) {
    const x = mix(0, 2),
      y = mix(1, 3)
    return [
      [curve[0]!, curve[1]!, x, y],
      [x, y, curve[2]!, curve[3]!],
    ]
  }
  const left: number[] = [],
    right: number[] = []
  let row = [...curve]
  while (row.length) {
    left.push(row[0]!, row[1]!)
    right.unshift(row.at(-2)!, row.at(-1)!)
    row = row.slice(2).map((value, i) => row[i]! + (value - row[i]!) * t)
  }
  return [left, right]
}

const place = (curve: Curve, t: number): [number, number] => {
  const [left] = split(curve, t)
  return [left.at(-2)!, left.at(-1)!]
}

// Returns the length up to each of several even steps of a curve's parameter.
function lengths(curve: Curve): number[] {
  const steps = curve.length === 4 ? 1 : 32
  const all = [0]
  let [x, y] = [curve[0]!, curve[1]!]
  for (let i = 1; i <= steps; i++) {
    const [nx, ny] = place(curve, i / steps)
    all.push(all.at(-1)! + Math.hypot(nx - x, ny - y))
    x = nx
    y = ny
  }
  return all
}

// Returns the part of a contour between two lengths.
function cut(curves: readonly Curve[], measures: readonly number[][], from: number, to: number): number[][] {
  const part: number[][] = []
  let start = 0
  for (const [i, curve] of curves.entries()) {
    const table = measures[i]!,
      length = table.at(-1)!
    const at = (wanted: number) => {
      const rest = wanted - start
      const step = table.findIndex(value => value >= rest)
      if (step <= 0) return rest <= 0 ? 0 : 1
      return (step - 1 + (rest - table[step - 1]!) / (table[step]! - table[step - 1]! || 1)) / (table.length - 1)
    }
    if (start + length > from && start < to) {
      const a = at(from),
        b = at(to)
      const [left] = b < 1 ? split(curve, b) : [[...curve]]
      part.push(a > 0 ? split(left, a / b)[1] : left)
    }
    start += length
  }
  return part
}

// Returns the point at a share of a whole path's length.
export function pointAlong(path: Outline, share: number): [number, number] {
  const curves = contoursOf(path).flatMap(contour => contour.curves)
  if (!curves.length) return [0, 0]
  const measures = curves.map(lengths)
  const total = measures.reduce((sum, table) => sum + table.at(-1)!, 0)
  const part = share > 0 ? cut(curves, measures, 0, total * Math.min(1, share)) : []
  const last = part.at(-1)
  return last ? [last.at(-2)!, last.at(-1)!] : [curves[0]![0]!, curves[0]![1]!]
}

class Pen {
  constructor(
    private out: Outline,
    private half: number,
    private join: string,
  ) {}

  // Adds an area, reversed if necessary so that it winds like all pieces.
  area(points: number[]) {
    let area = 0
    for (let i = 0; i < points.length; i += 2) {
      const k = (i + 2) % points.length
      area += points[i]! * points[k + 1]! - points[k]! * points[i + 1]!
    }
    if (area > 0) points = points.flatMap((_, i) => (i % 2 ? [] : [points.at(-2 - i)!, points.at(-1 - i)!]))
    polygon(this.out, points)
  }

  dot(x: number, y: number, radius = this.half) {
    const circle = newPath()
    addEllipse(circle, x, y, -radius, radius) // mirrored, so that it winds the other way
    this.out.verbs.push(...circle.verbs)
    this.out.points.push(...circle.points)
  }

  stretch(curve: Curve, depth = 0) {
    const [x0, y0] = [curve[0]!, curve[1]!],
      [x3, y3] = [curve.at(-2)!, curve.at(-1)!]
    const [ax, ay] = tangent(curve, false),
      [bx, by] = tangent(curve, true)
    const h = this.half
    const sides = [-h, h].map(side => [x0 + ay * side, y0 - ax * side, x3 + by * side, y3 - bx * side] as const)
    const [right, left] = sides as [(typeof sides)[0], (typeof sides)[0]]
    if (curve.length === 4)
      return this.area([right[0], right[1], right[2], right[3], left[2], left[3], left[0], left[1]])

    const turn = this.turning(curve)
    if (turn > 0.8 && depth < 8) return this.halves(curve, depth)
    const chord = Math.hypot(x3 - x0, y3 - y0) || 1e-9
    const edges = sides.map(([sx, sy, ex, ey]) => {
      const along = (ex - sx) * (x3 - x0) + (ey - sy) * (y3 - y0)
      const grown = along > 0 ? Math.hypot(ex - sx, ey - sy) / chord : -1 // negative if the pen is wider than the bend
      return {
        grown,
        curve: [
          sx,
          sy,
          sx + (curve[2]! - x0) * grown,
          sy + (curve[3]! - y0) * grown,
          ex + (curve[4]! - x3) * grown,
          ey + (curve[5]! - y3) * grown,
          ex,
          ey,
        ],
      }
    })
    if (edges.some(({ grown }) => grown < 0.02)) {
      if (turn > least_turn && depth < 8) return this.halves(curve, depth)
      return this.area(
        hull([
          [right[0], right[1]],
          [right[2], right[3]],
          [left[2], left[3]],
          [left[0], left[1]],
        ]),
      )
    }
    const [mx, my] = place(curve, 0.5)
    const off = edges.some(edge => {
      const [ex, ey] = place(edge.curve, 0.5)
      return Math.abs(Math.hypot(ex - mx, ey - my) - h) > precise
    })
    if (off && depth < 6) return this.halves(curve, depth)
    const [r, l] = [edges[0]!.curve, edges[1]!.curve] as [number[], number[]]
    draw(this.out, 'M', r[0]!, r[1]!)
    draw(this.out, 'C', ...r.slice(2))
    draw(this.out, 'L', l[6]!, l[7]!)
    draw(this.out, 'C', l[4]!, l[5]!, l[2]!, l[3]!, l[0]!, l[1]!)
    draw(this.out, 'Z')
  }

  private halves(curve: Curve, depth: number) {
    for (const half of split(curve, 0.5)) this.stretch(half, depth + 1)
  }

  private turning(curve: Curve) {
    let sum = 0
    let before: [number, number] | null = null
    for (let i = 2; i < curve.length; i += 2) {
      const way = unit(curve[i]! - curve[i - 2]!, curve[i + 1]! - curve[i - 1]!)
      if (!way[0] && !way[1]) continue
      if (before)
        sum += Math.abs(Math.atan2(before[0] * way[1] - before[1] * way[0], before[0] * way[0] + before[1] * way[1]))
      before = way
    }
    return sum
  }

  corner(x: number, y: number, [ax, ay]: [number, number], [bx, by]: [number, number]) {
    const cross = ax * by - ay * bx,
      cosine = ax * bx + ay * by
    if (cosine > 0.99999) return
    if (this.join === 'round') return this.dot(x, y)
    const side = cross > 0 ? this.half : -this.half
    const from = [x + ay * side, y - ax * side],
      to = [x + by * side, y - bx * side]
    const points = [x, y, ...from]
    if (this.join === 'miter' && (1 + cosine) * miter_limit * miter_limit >= 2) {
      const reach = side / (1 + cosine)
      points.push(x + (ay + by) * reach, y - (ax + bx) * reach)
    }
    this.area([...points, ...to])
  }

  // Adds the end of an open line. The direction points away from the line, and markers are sized in multiples of the
  // line's width.
  end(cap: Cap, x: number, y: number, [dx, dy]: [number, number]) {
    const w = this.half * 2
    const to = (along: number, across: number) => [
      x + (dx * along - dy * across) * w,
      y + (dy * along + dx * across) * w,
    ]
    const side = 5 / Math.sqrt(3)
    if (cap === 'round') this.dot(x, y)
    else if (cap === 'square') this.area([...to(0, -0.5), ...to(0.5, -0.5), ...to(0.5, 0.5), ...to(0, 0.5)])
    else if (cap === 'circle_filled') this.dot(x, y, (w * 8) / 3)
    else if (cap === 'diamond_filled') this.area([...to(side, 0), ...to(0, side), ...to(-side, 0), ...to(0, -side)])
    else if (cap === 'arrow_equilateral') this.area([...to(0, 0), ...to(-5, side), ...to(-5, -side)])
    else if (cap === 'triangle_filled') this.area([...to(-5, 0.5), ...to(0, side), ...to(0, -side), ...to(-5, -0.5)])
    else if (cap === 'arrow_lines') {
      this.dot(x, y)
      for (const across of [-1, 1]) {
        const arm = to(-4.5 * Math.SQRT1_2, 4.5 * Math.SQRT1_2 * across)
        this.stretch([x, y, ...arm])
        this.dot(arm[0]!, arm[1]!)
      }
    }
  }
}

// Returns the smallest convex area that contains the points.
function hull(points: [number, number][]): number[] {
  const sorted = points.sort((a, b) => a[0] - b[0] || a[1] - b[1])
  const half = (list: [number, number][]) => {
    const chain: [number, number][] = []
    for (const point of list) {
      while (chain.length > 1) {
        const [a, b] = [chain.at(-2)!, chain.at(-1)!]
        if ((b[0] - a[0]) * (point[1] - a[1]) - (b[1] - a[1]) * (point[0] - a[0]) > 0) break
        chain.pop()
      }
      chain.push(point)
    }
    return chain.slice(0, -1)
  }
  return [...half(sorted), ...half([...sorted].reverse())].flat()
}

// Returns the start and end of each dash, or null if the line has no dashes.
function dashesOf(dash: readonly number[], length: number, closed: boolean): [number, number][] | null {
  const pattern = dash.length % 2 ? [...dash, ...dash] : dash
  const period = pattern.reduce((sum, part) => sum + part, 0)
  if (!(period > 0) || ((length / period) * pattern.length) / 2 > max_dashes) return null
  const all: [number, number][] = []
  for (let start = 0; start < length; start += period) {
    let at = start
    for (let i = 0; i < pattern.length && at < length; i += 2) {
      const to = at + Math.max(pattern[i]!, 1e-3)
      all.push([at, Math.min(to, length)])
      at += pattern[i]! + pattern[i + 1]!
    }
  }
  const [first, last] = [all[0]!, all.at(-1)!]
  // A dash that crosses the start of a closed contour stays in one piece.
  if (closed && all.length > 1 && last[1] >= length - 1e-9) {
    all.shift()
    last[1] = length + first[1]
  }
  return all
}

const reaches: Partial<Record<Cap, number>> = { arrow_equilateral: 4.5, triangle_filled: 4.5 } // in line widths, between line and tip

export function strokeOutline(path: Outline, line: Line, width = line.width ?? 1): Outline {
  const out = newPath()
  if (!(width > 0)) return out
  const pen = new Pen(out, width / 2, line.join ?? 'miter')
  const cap = line.cap ?? 'butt'
  const run = (curves: readonly Curve[], closed: boolean, start: Cap, end: Cap) => {
    const long = curves.filter(curve => curve.length > 4 || curve[0] !== curve[2] || curve[1] !== curve[3])
    if (!long.length) return
    const ways = long.map(curve => [tangent(curve, false), tangent(curve, true)] as const)
    for (const [i, curve] of long.entries()) {
      pen.stretch(curve)
      if (i || closed) pen.corner(curve[0]!, curve[1]!, ways.at(i - 1)![1], ways[i]![0])
    }
    if (closed) return
    const [x, y] = ways[0]![0]
    pen.end(start, long[0]![0]!, long[0]![1]!, [-x, -y])
    pen.end(end, long.at(-1)!.at(-2)!, long.at(-1)!.at(-1)!, ways.at(-1)![1])
  }
  for (const { curves, closed } of contoursOf(path)) {
    const own = (end: Cap | undefined): Cap => (!end || end === 'same' ? cap : end)
    const [start, end] = [own(line.start), own(line.end)]
    const cutStart = closed ? 0 : (reaches[start] ?? 0) * width,
      cutEnd = closed ? 0 : (reaches[end] ?? 0) * width
    if (!line.dash?.length && !cutStart && !cutEnd) {
      run(curves, closed, start, end)
      continue
    }
    const measures = curves.map(lengths)
    const length = measures.reduce((sum, table) => sum + table.at(-1)!, 0)
    const dashes = line.dash?.length ? dashesOf(line.dash, length, closed) : null
    if (!dashes && closed) {
      run(curves, true, cap, cap)
      continue
    }
    for (const [from, to] of dashes ?? [[0, length]]) {
      const [a, b] = [Math.max(from, cutStart), closed ? to : Math.min(to, length - cutEnd)]
      if (a >= b) continue
      const part = cut(curves, measures, a, Math.min(b, length))
      if (b > length) part.push(...cut(curves, measures, 0, b - length))
      run(part, false, cap, cap)
    }
    if (closed || !curves.length) continue
    const [x, y] = tangent(curves[0]!, false)
    if (start !== cap) pen.end(start, curves[0]![0]!, curves[0]![1]!, [-x, -y])
    if (end !== cap) pen.end(end, curves.at(-1)!.at(-2)!, curves.at(-1)!.at(-1)!, tangent(curves.at(-1)!, true))
  }
  return out
}

// Returns the border of a plain rectangle or circle as a larger and a smaller one, to be filled with the even-odd rule.
// That needs neither pieces nor a clip. Returns null if the border has another shape.
export function ringOf(
  kind: 'rect' | 'ellipse',
  w: number,
  h: number,
  radius: Radius | undefined,
  stroke: Line & Pick<Stroke, 'align'>,
): Outline | null {
  if (stroke.dash?.length || !w || !h) return null
  const { width = 1, align = 'center' } = stroke
  const out = align === 'center' ? width / 2 : align === 'outside' ? width : 0,
    inside = width - out
  const path = newPath()
  if (kind === 'ellipse') {
    if (w !== h) return null
    addEllipse(path, w / 2, h / 2, w / 2 + out, w / 2 + out)
    if (w / 2 > inside) addEllipse(path, w / 2, h / 2, w / 2 - inside, w / 2 - inside)
    return path
  }
  const radii = radiiOf(radius, w, h)
  if (out && (stroke.join ?? 'miter') !== 'miter' && radii.some(corner => !corner)) return null
  const grown = (by: number) => radii.map(corner => (corner ? Math.max(0, corner + by) : 0)) as typeof radii
  addRect(path, [-out, -out, w + out, h + out], grown(out))
  if (w > 2 * inside && h > 2 * inside) addRect(path, [inside, inside, w - inside, h - inside], grown(-inside))
  return path
}
