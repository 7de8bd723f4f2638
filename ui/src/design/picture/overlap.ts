// Letters are often made of overlapping shapes. A line around them must only follow the visible edge, so the outline is
// cut where it crosses itself, and everything inside is left out.
import { around, boundsOf, type Edges, contoursOf, draw, newPath, type Outline } from './path'
import { split } from './stroke'

type Curve = readonly number[]
const exact = 1e-5 // as a share of the whole outline; closer points count as one
const max_curves = 400 // more take too long

function controlBox(curve: Curve): Edges {
  const box: Edges = [Infinity, Infinity, -Infinity, -Infinity]
  for (let i = 0; i < curve.length; i += 2) {
    box[0] = Math.min(box[0], curve[i]!)
    box[1] = Math.min(box[1], curve[i + 1]!)
    box[2] = Math.max(box[2], curve[i]!)
    box[3] = Math.max(box[3], curve[i + 1]!)
  }
  return box
}
const apart = (a: Edges, b: Edges) => a[2] < b[0] || b[2] < a[0] || a[3] < b[1] || b[3] < a[1]

interface Stretch {
  curve: Curve
  from: number
  to: number
}
const halves = ({ curve, from, to }: Stretch): Stretch[] => {
  const [left, right] = split(curve, 0.5),
    middle = (from + to) / 2
  return [
    { curve: left, from, to: middle },
    { curve: right, from: middle, to },
  ]
}
const isFlat = ({ curve }: Stretch, size: number) => {
  const [x0, y0, x3, y3] = [curve[0]!, curve[1]!, curve.at(-2)!, curve.at(-1)!]
  const length = Math.hypot(x3 - x0, y3 - y0) || 1
  for (let i = 2; i < curve.length - 2; i += 2)
    if (Math.abs((curve[i]! - x0) * (y3 - y0) - (curve[i + 1]! - y0) * (x3 - x0)) / length > size) return false
  return true
}

// Finds where two curves cross, as a share of each curve's length.
function crossings(a: Stretch, b: Stretch, size: number, found: [number, number][], depth = 0) {
  if (apart(controlBox(a.curve), controlBox(b.curve)) || depth > 40) return
  const flat = [isFlat(a, size), isFlat(b, size)]
  if (!flat[0] || !flat[1]) {
    for (const one of flat[0] ? [a] : halves(a))
      for (const other of flat[1] ? [b] : halves(b)) crossings(one, other, size, found, depth + 1)
    return
  }
  const [px, py, qx, qy] = [a.curve[0]!, a.curve[1]!, b.curve[0]!, b.curve[1]!]
  const [rx, ry, sx, sy] = [a.curve.at(-2)! - px, a.curve.at(-1)! - py, b.curve.at(-2)! - qx, b.curve.at(-1)! - qy]
  const cross = rx * sy - ry * sx
  if (Math.abs(cross) < 1e-12) return
  const t = ((qx - px) * sy - (qy - py) * sx) / cross,
    u = ((qx - px) * ry - (qy - py) * rx) / cross
  if (t >= 0 && t <= 1 && u >= 0 && u <= 1) found.push([a.from + t * (a.to - a.from), b.from + u * (b.to - b.from)])
}

// If edges lie on top of each other, an end of one cuts the other.
function touches([x0, y0, x1, y1]: Curve, [x, y]: readonly [number, number], size: number): number | null {
  const [dx, dy] = [x1! - x0!, y1! - y0!],
    length = dx * dx + dy * dy || 1
  const share = ((x - x0!) * dx + (y - y0!) * dy) / length
  return share > 0 && share < 1 && Math.hypot(x0! + share * dx - x, y0! + share * dy - y) < size ? share : null
}

function cutAt(curve: Curve, shares: readonly number[]): Curve[] {
  const pieces: Curve[] = []
  let rest = curve,
    from = 0
  for (const share of [...shares].sort((a, b) => a - b)) {
    if (share - from < 1e-4 || share > 1 - 1e-4) continue
    const [left, right] = split(rest, (share - from) / (1 - from))
    pieces.push(left)
    rest = right
    from = share
  }
  return [...pieces, rest]
}

// Returns the edge between inside and outside, or the same path if there is no telling them apart.
export function withoutOverlaps(path: Outline): Outline {
  const curves = contoursOf(path).flatMap(({ curves }) =>
    curves.map(curve => ({ curve, cuts: [] as number[], box: controlBox(curve) })),
  )
  if (curves.length > max_curves) return path
  const [x0, y0, x1, y1] = boundsOf(path)
  const near = Math.max(x1 - x0, y1 - y0) * exact
  for (const [i, a] of curves.entries())
    for (const b of curves.slice(i + 1)) {
      if (apart(a.box, b.box)) continue
      const found: [number, number][] = []
      crossings({ curve: a.curve, from: 0, to: 1 }, { curve: b.curve, from: 0, to: 1 }, near, found)
      for (const [t, u] of found) {
        a.cuts.push(t)
        b.cuts.push(u)
      }
      for (const [line, other] of [
        [a, b],
        [b, a],
      ] as const) {
        if (line.curve.length > 4) continue
        for (const end of [
          [other.curve[0]!, other.curve[1]!],
          [other.curve.at(-2)!, other.curve.at(-1)!],
        ] as const) {
          const share = touches(line.curve, end, near)
          if (share !== null) line.cuts.push(share)
        }
      }
    }
  if (!curves.some(({ cuts }) => cuts.length)) return path

  const seen = new Set<string>() // if two edges coincide, one is enough
  const edge = curves
    .flatMap(({ curve, cuts }) => cutAt(curve, cuts))
    .filter(curve => {
      const [left, right] = split(curve, 0.5)
      const [x, y] = [left.at(-2)!, left.at(-1)!]
      const [dx, dy] = [right[2]! - left.at(-4)!, right[3]! - left.at(-3)!]
      const by = (near * 20) / (Math.hypot(dx, dy) || 1)
      if (!around(path, x - dy * by, y + dx * by).winding === !around(path, x + dy * by, y - dx * by).winding)
        return false
      const place = [curve[0]!, curve[1]!, x, y].map(value => Math.round(value / near / 50)).join()
      return !seen.has(place) && seen.add(place)
    })

  const out = newPath()
  while (edge.length) {
    const first = edge.pop()!
    draw(out, 'M', first[0]!, first[1]!)
    for (let curve = first; ;) {
      draw(out, curve.length === 4 ? 'L' : 'C', ...curve.slice(2))
      const [x, y] = [curve.at(-2)!, curve.at(-1)!]
      if (Math.hypot(first[0]! - x, first[1]! - y) < near * 50) break
      const next = edge.findIndex(other => Math.hypot(other[0]! - x, other[1]! - y) < near * 50)
      if (next < 0) return path
      curve = edge.splice(next, 1)[0]!
    }
    draw(out, 'Z')
  }
  return out
}
