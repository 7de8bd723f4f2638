// Easing functions by name: "power2.inOut", "back.out(1.7)", "steps(5)".

export type Ease = (p: number) => number

// Each function is the "in" variant. The others are derived from it.
const sets: Record<string, (a?: number, b?: number) => Ease> = {
  sine: () => p => 1 - Math.cos((p * Math.PI) / 2),
  expo: () => p => (2 ** (10 * p) - 1) / 1023,
  circ: () => p => 1 - Math.sqrt(1 - p * p),
  back:
    (over = 1.70158) =>
    p =>
      p * p * ((over + 1) * p - over),
  elastic:
    (high = 1, period = 0.3) =>
    p => {
      if (p === 0 || p === 1) return p
      const size = Math.max(1, high),
        shift = (period / (2 * Math.PI)) * Math.asin(1 / size)
      return -size * 2 ** (10 * (p - 1)) * Math.sin(((p - 1 - shift) * 2 * Math.PI) / period)
    },
  bounce: () => p => {
    let left = 1 - p
    for (const [until, middle, height] of [
      [1 / 2.75, 0, 0],
      [2 / 2.75, 1.5 / 2.75, 0.75],
      [2.5 / 2.75, 2.25 / 2.75, 0.9375],
      [2, 2.625 / 2.75, 0.984375],
    ] as const)
      if (left < until) {
        left -= middle
        return 1 - (7.5625 * left * left + height)
      }
    return 0
  },
}
const powers = ['power0', 'power1', 'power2', 'power3', 'power4']
const others: Record<string, number> = { quad: 1, cubic: 2, quart: 3, quint: 4, strong: 4 }

const ways: Record<string, (set: Ease) => Ease> = {
  in: set => set,
  out: set => p => 1 - set(1 - p),
  inOut: set => p => (p < 0.5 ? set(p * 2) / 2 : 1 - set(2 - p * 2) / 2),
}

export function easeOf(given: unknown, own: ReadonlyMap<string, Ease> = new Map()): Ease {
  if (typeof given === 'function') return given as Ease
  const text = String(given ?? 'power1.out'),
    made = own.get(text)
  if (made) return made
  if (text === 'none' || text === 'linear') return p => p
  const [, name, way = 'out', args = ''] = text.match(/^([a-z]+\d?)(?:\.(\w+))?(?:\(([^)]*)\))?$/i) ?? []
  const numbers = args.split(',').filter(Boolean).map(Number)
  if (name === 'steps') return p => Math.floor(p * numbers[0]!) / numbers[0]!
  const power = powers.indexOf(name!) >= 0 ? powers.indexOf(name!) : others[name!],
    set =
      power !== undefined
        ? (p: number) => p ** (power + 1)
        : Object.hasOwn(sets, name ?? '') && sets[name!]!(...numbers)
  if (!set || !Object.hasOwn(ways, way)) throw new Error(`없는 ease 예요: ${text}`)
  return ways[way]!(set)
}

// Reads a hand-drawn curve: a path from 0,0 to 1,1, or the four numbers of a style sheet.
export function drawnEase(data: string): Ease {
  const numbers = data.match(/-?(?:\d*\.)?\d+(?:e-?\d+)?/gi)?.map(Number) ?? []
  const [x0 = 0, y0 = 0, ...rest] = numbers.length === 4 ? [0, 0, ...numbers, 1, 1] : numbers
  if (rest.length < 6 || rest.length % 6) throw new Error(`곡선을 읽을 수 없어요: ${data}`)
  const points: [number, number][] = [[x0, y0]]
  for (let at = 0; at < rest.length; at += 6) {
    const [a, b, c, d, e, f] = rest.slice(at, at + 6) as [number, number, number, number, number, number],
      [x, y] = points.at(-1)!
    for (let step = 1; step <= 64; step++) {
      const t = step / 64,
        on = (p: number, q: number, r: number, s: number) =>
          (1 - t) ** 3 * p + 3 * (1 - t) ** 2 * t * q + 3 * (1 - t) * t * t * r + t ** 3 * s
      points.push([on(x, a, c, e), on(y, b, d, f)])
    }
  }
  return p => {
    const next = points.findIndex(([x]) => x >= p)
    if (next <= 0) return points.at(next)![1]
    const [x, y] = points[next - 1]!,
      [to, end] = points[next]!
    return to === x ? end : y + ((end - y) * (p - x)) / (to - x)
  }
}
