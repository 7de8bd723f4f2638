// How numbers change between keys, computed as the program does.
import type { Handle } from '../../kit/timeline/graph'
import type { Interp, Key } from '../document/document'

const unit = (first: number, second: number, s: number) =>
  3 * (1 - s) ** 2 * s * first + 3 * (1 - s) * s * s * second + s ** 3

// Solves the curve for a fraction of its time, which always increases along the curve.
function solve(x1: number, x2: number, u: number): number {
  let [low, high] = [0, 1]
  for (let step = 0; step < 24; step++) {
    const middle = (low + high) / 2
    if (unit(x1, x2, middle) < u) low = middle
    else high = middle
  }
  return (low + high) / 2
}

function elastic(u: number, amplitude: number, period: number, ease: unknown): number {
  const shift = (period / (2 * Math.PI)) * Math.asin(1 / amplitude)
  const out = (x: number) => amplitude * 2 ** (-10 * x) * Math.sin(((x - shift) * 2 * Math.PI) / period) + 1
  if (ease === 'in') return 1 - out(1 - u)
  if (ease === 'out') return out(u)
  return u < 0.5 ? (1 - out(1 - 2 * u)) / 2 : out(2 * u - 1) / 2 + 0.5
}

function spring(u: number, frequency: number, damping: number, speed: number): number {
  let position: number, momentum: number
  if (damping < 1) {
    const swing = frequency * Math.sqrt(1 - damping * damping)
    const envelope = Math.exp(-frequency * damping * u)
    position = envelope * Math.cos(swing * u)
    momentum = swing > 0 ? (envelope * Math.sin(swing * u)) / swing : envelope * u
  } else if (damping > 1) {
    const root = Math.sqrt(damping * damping - 1)
    const envelope = Math.exp((-frequency * u) / (damping + root))
    const spread = 2 * frequency * root
    position = (envelope * (Math.exp(-spread * u) + 1)) / 2
    momentum = spread > 0 ? (envelope * -Math.expm1(-spread * u)) / spread : envelope * u
  } else {
    position = Math.exp(-frequency * u)
    momentum = u * position
  }
  return 1 - (position + momentum * (frequency * damping - speed))
}

// A spring without a given length reaches the next key up to a thousandth.
function fitted(bounce: number) {
  const damping = Math.min(1 - bounce, 0.9999)
  return (Math.log(1 + damping / Math.sqrt(1 - damping * damping)) + Math.log(1000)) / damping
}

export type BezierCurve = readonly [x1: number, y1: number, x2: number, y2: number]
export const smooth: BezierCurve = [0.42, 0, 0.58, 1]

function progress(interp: Interp, u: number, duration: number): number {
  const number = (name: string) => Number(interp[name])
  switch (interp.type) {
    case 'hold':
      return 0
    case 'smooth':
      return unit(smooth[1], smooth[3], solve(smooth[0], smooth[2], u))
    case 'bezier':
      return unit(number('y1'), number('y2'), solve(number('x1'), number('x2'), u))
    case 'elastic':
      return elastic(u, number('amplitude'), number('period'), interp.ease)
    case 'spring': {
      const [mass, stiffness] = [number('mass'), number('stiffness')]
      return spring(
        u,
        duration * Math.sqrt(stiffness / mass),
        number('damping') / (2 * Math.sqrt(mass * stiffness)),
        duration * number('velocity'),
      )
    }
    case 'spring_fit':
      return spring(u, fitted(number('bounce')), 1 - number('bounce'), 0)
    default:
      return u
  }
}

export const isNumeric = (keys: Key[]) => keys.length > 0 && typeof keys[0]!.value === 'number'

// Returns the value at the fraction `u` between two keys with numbers.
export function between(from: Key, to: Key, u: number): number {
  const [a, b] = [from.value as number, to.value as number]
  if (u <= 0) return a
  if (u >= 1) return b
  if (from.interp.type !== 'value_curve') return a + (b - a) * progress(from.interp, u, to.time - from.time)
  const { x1, dv1, x2, dv2 } = from.interp as unknown as Record<string, number>
  const s = solve(x1!, x2!, u)
  return a * (1 - s) ** 3 + 3 * (a + dv1!) * (1 - s) ** 2 * s + 3 * (b + dv2!) * (1 - s) * s * s + b * s ** 3
}

// Returns the index of the last key at or before a time, or -1.
export function keyBefore(keys: Key[], time: number): number {
  let [low, high] = [0, keys.length]
  while (low < high) {
    const middle = (low + high) >> 1
    if (keys[middle]!.time <= time) low = middle + 1
    else high = middle
  }
  return low - 1
}
export function valueAt(keys: Key[], time: number): number {
  const index = keyBefore(keys, time)
  const [from, to] = [keys[Math.max(0, index)]!, keys[index + 1]]
  return index < 0 || !to ? (from.value as number) : between(from, to, (time - from.time) / (to.time - from.time))
}

// Handles

// Returns the two handles of a segment as offsets from their keys, in seconds and values.
export function handlesOf(from: Key, to: Key): { out: Handle; in: Handle } | null {
  const [a, b, length] = [from.value as number, to.value as number, to.time - from.time]
  const place = (x1: number, dv1: number, x2: number, dv2: number) => ({
    out: { time: x1 * length, value: dv1 },
    in: { time: (x2 - 1) * length, value: dv2 },
  })
  const curve = ([x1, y1, x2, y2]: BezierCurve) => place(x1, y1 * (b - a), x2, (y2 - 1) * (b - a))
  const { type, x1, y1, x2, y2, dv1, dv2 } = from.interp as { type: string } & Record<string, number>
  switch (type) {
    case 'linear':
      return curve([1 / 3, 1 / 3, 2 / 3, 2 / 3])
    case 'smooth':
      return curve(smooth)
    case 'bezier':
      return curve([x1!, y1!, x2!, y2!])
    case 'value_curve':
      return place(x1!, dv1!, x2!, dv2!)
    default:
      return null
  }
}

const tidy = (value: number) => Number(value.toPrecision(6))
const within = (value: number) => tidy(Math.min(1, Math.max(0, value)))

// Returns the interpolation with these handles. Between equal values, only a curve with offsets can bend.
export function interpOf(from: Key, to: Key, handles: { out: Handle; in: Handle }): Interp {
  const [rise, length] = [(to.value as number) - (from.value as number), to.time - from.time]
  const [x1, x2] = [within(handles.out.time / length), within(1 + handles.in.time / length)]
  return from.interp.type === 'bezier' && rise
    ? { type: 'bezier', x1, y1: tidy(handles.out.value / rise), x2, y2: tidy(1 + handles.in.value / rise) }
    : { type: 'value_curve', x1, dv1: tidy(handles.out.value), x2, dv2: tidy(handles.in.value) }
}

// Returns a key that continues the curve between two others from a time on.
function keyBetween(from: Key, to: Key, time: number): Key {
  const value = between(from, to, (time - from.time) / (to.time - from.time))
  const key = { ...from, time, value }
  const handles = from.interp.type === 'linear' ? null : handlesOf(from, to)
  if (!handles) return key
  const [start, end] = [from, to].map(({ time, value }) => ({ time, value: value as number })) as [Handle, Handle]
  const add = (a: Handle, b: Handle, by = 1) => ({ time: a.time + by * b.time, value: a.value + by * b.value })
  const mix = (a: Handle, b: Handle) => add(a, add(b, a, -1), s)
  const length = to.time - from.time
  const s = solve(handles.out.time / length, 1 + handles.in.time / length, (time - from.time) / length)
  const [first, second] = [add(start, handles.out), add(end, handles.in)]
  const last = mix(second, end)
  const next = mix(mix(first, second), last)
  return { ...key, interp: interpOf(key, to, { out: add(next, { time, value }, -1), in: add(last, end, -1) }) }
}
// Leaves out what comes before a time. The curve after it stays as it is.
export function keysFrom(keys: Key[], time: number): Key[] {
  const index = keyBefore(keys, time)
  const [from, to] = [keys[index], keys[index + 1]]
  if (!from || from.time === time) return keys.slice(Math.max(0, index))
  return [to && isNumeric(keys) ? keyBetween(from, to, time) : { ...from, time }, ...keys.slice(index + 1)]
}

// The initial settings for each kind of easing. A curve keeps its present shape.
export const interps = ['hold', 'linear', 'smooth', 'bezier', 'value_curve', 'elastic', 'spring', 'spring_fit'] as const
export type InterpType = (typeof interps)[number]

export function newInterp(type: InterpType, from: Key, to?: Key): Interp {
  const numbers = typeof from.value === 'number' && typeof to?.value === 'number'
  const handles = numbers ? handlesOf(from, to) : null
  switch (type) {
    case 'bezier':
      return { type, x1: 0.16, y1: 0.84, x2: 0.44, y2: 1 }
    case 'value_curve':
      return handles && to
        ? interpOf({ ...from, interp: { type } }, to, handles)
        : { type, x1: 1 / 3, dv1: 0, x2: 2 / 3, dv2: 0 }
    case 'elastic':
      return { type, amplitude: 1, period: 0.3, ease: 'out' }
    case 'spring':
      return { type, mass: 1, stiffness: 120, damping: 12, velocity: 0 }
    case 'spring_fit':
      return { type, bounce: 0.4 }
    default:
      return { type }
  }
}
