// Turns one shape into another. Both outlines get the same number of points, starting where they are closest.
import type { Mix } from './mixing'

type Point = [x: number, y: number]
const count = 180

function pathOf(shape: unknown, near: Element): string {
  if (shape instanceof Element) return shape.getAttribute('d') ?? ''
  const text = String((shape as { shape?: unknown })?.shape ?? shape)
  if (/^\s*m[\s\d.-]/i.test(text)) return text
  return (near.getRootNode() as ShadowRoot).querySelector(text)?.getAttribute('d') ?? ''
}

function outline(path: string): Point[] {
  const drawn = document.createElementNS('http://www.w3.org/2000/svg', 'path')
  drawn.setAttribute('d', path)
  const length = drawn.getTotalLength()
  return Array.from({ length: count }, (_, at) => {
    const { x, y } = drawn.getPointAtLength((length * at) / count)
    return [x, y]
  })
}

// Splits a path into its subpaths. Paths with a relative "m" can't be split.
const partsOf = (path: string) => (/m/.test(path.slice(1)) ? [path] : (path.match(/M[^M]*/g) ?? [path]))

const middle = (points: Point[]): Point =>
  [0, 1].map(axis => points.reduce((sum, point) => sum + point[axis]!, 0) / count) as Point
const turns = (points: Point[]) =>
  points.reduce((sum, [x, y], at) => {
    const [nextX, nextY] = points[(at + 1) % count]!
    return sum + x * nextY - nextX * y
  }, 0) > 0

function aligned(from: Point[], to: Point[]): Point[] {
  const way = turns(from) === turns(to) ? to : [...to].reverse(),
    [a, b] = [middle(from), middle(way)]
  let best = 0,
    least = Infinity
  for (let shift = 0; shift < count; shift += 3) {
    let far = 0
    for (let at = 0; at < count; at += 6) {
      const [x, y] = from[at]!,
        [u, v] = way[(at + shift) % count]!
      far += (x - a[0] - u + b[0]) ** 2 + (y - a[1] - v + b[1]) ** 2
    }
    if (far < least) [best, least] = [shift, far]
  }
  return way.map((_, at) => way[(at + best) % count]!)
}

export function morph(from: string, shape: unknown, near: Element): Mix {
  const to = pathOf(shape, near)
  if (!to) throw new Error('morphSVG 의 모양을 찾을 수 없어요')
  const [first, second] = [partsOf(from).map(outline), partsOf(to).map(outline)]
  const pairs = Array.from({ length: Math.max(first.length, second.length) }, (_, at): [Point[], Point[]] => {
    const a = first[at] ?? second[at]!.map(() => middle(second[at]!)),
      b = second[at] ?? first[at]!.map(() => middle(first[at]!))
    return [a, aligned(a, b)]
  })
  return k => {
    if (k === 0 || k === 1) return k ? to : from
    const mixed = pairs.map(([a, b]) =>
      a
        .map(([x, y], at) => `${(x + (b[at]![0] - x) * k).toFixed(2)} ${(y + (b[at]![1] - y) * k).toFixed(2)}`)
        .join('L'),
    )
    return mixed.map(points => `M${points}Z`).join('')
  }
}
