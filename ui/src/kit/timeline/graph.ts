// Value curves and their place on the canvas. Each has its own scale; the labels belong to the active one.
import { toKeyTime, type Clock } from './clock'
import type { Span } from './scale'

export interface CurveKey {
  time: number
  value: number
  tangent?: string // how its two handles are linked: "aligned", "mirrored", or not at all
}
// The position of a handle relative to its key.
export interface Handle {
  time: number
  value: number
}
// How the keys of an editor form a curve. Segments without handles get their shape in another way.
export interface Model<K extends CurveKey> {
  valueAt: (keys: K[], time: number) => number
  handlesOf: (from: K, to: K) => { out: Handle; in: Handle } | null
}
export interface Scale {
  low: number
  high: number
}
export type Look = 'active' | 'beside' | 'other' // being edited, shown together with it, or in the background
export interface Curve {
  id: string
  name: string
  keys: CurveKey[]
  model: Model<any> // the one for these keys
  scale: Scale
  look: Look
  color: string
  clock: Clock | null
}

// The free space above the curves and below them, where the buttons are.
const above = (height: number) => height * 0.12
const room = (height: number) => height - above(height) - Math.min(height * 0.4, Math.max(height * 0.12, 50))

// The visible time span, in the curve's own time.
export const spanOf = ({ clock }: Pick<Curve, 'clock'>, span: Span): Span =>
  clock ? { from: toKeyTime(clock, span.from), to: toKeyTime(clock, span.to) } : span

export const toY = (value: number, { low, high }: Scale, height: number) =>
  above(height) + room(height) * (1 - (value - low) / (high - low))
export const toValue = (y: number, { low, high }: Scale, height: number) =>
  low + (1 - (y - above(height)) / room(height)) * (high - low)

// The range of a curve's values, including those between its keys.
const known = new WeakMap<CurveKey[], Scale>()
export function scaleOf<K extends CurveKey>(keys: K[], model: Model<K>): Scale {
  let scale = known.get(keys)
  if (!scale) known.set(keys, (scale = measure(keys, model)))
  return scale
}
function measure<K extends CurveKey>(keys: K[], { valueAt }: Model<K>): Scale {
  let [low, high] = [Infinity, -Infinity]
  const steps = keys.length > 200 ? 1 : 12
  keys.forEach((key, index) => {
    const next = keys[index + 1]
    for (let step = 0; step < (next ? steps : 1); step++) {
      const value = step ? valueAt(keys, key.time + ((next!.time - key.time) * step) / steps) : key.value
      low = Math.min(low, value)
      high = Math.max(high, value)
    }
  })
  if (high - low > 1e-9) return { low, high }
  const room = Math.abs(low) * 0.1 || 1
  return { low: low - room, high: high + room }
}

// Returns about four round values.
export function marks({ low, high }: Scale): number[] {
  const rough = (high - low) / 4
  const power = 10 ** Math.floor(Math.log10(rough))
  const step = [1, 2, 5, 10].find(step => step * power >= rough * 0.8)! * power
  const list: number[] = []
  for (let at = Math.ceil((low - (high - low) * 0.1) / step); at * step <= high + (high - low) * 0.1; at++)
    list.push(Number((at * step).toPrecision(9)))
  return list
}
