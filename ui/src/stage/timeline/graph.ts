// Value curves: where they stand and how they are drawn. Each has its own scale; the one in hand has the labels.
import { between, handlesOf, valueAt, type Handle } from '../../film/curves'
import { toKeyTime, type Clock } from '../../film/clocks'
import type { Key, Owner } from '../../film/document'
import type { Color } from './draw'
import { diamond } from './draw'
import { padding, toSeconds, toX, type Span } from './scale'

export interface Scale {
  low: number
  high: number
}
export type Look = 'active' | 'beside' | 'other'
export interface Curve {
  owner: Owner
  prop: string
  name: string
  keys: Key[]
  scale: Scale
  look: Look
  color: string
  clock: Clock | null
}

// Free above the curves, and below them, where the buttons are.
const above = (height: number) => height * 0.12
const room = (height: number) => height - above(height) - Math.min(height * 0.4, Math.max(height * 0.12, 50))

// What is seen, in the time that the curve's keys count in.
export const spanOf = ({ clock }: Pick<Curve, 'clock'>, span: Span): Span =>
  clock ? { from: toKeyTime(clock, span.from), to: toKeyTime(clock, span.to) } : span

export const toY = (value: number, { low, high }: Scale, height: number) =>
  above(height) + room(height) * (1 - (value - low) / (high - low))
export const toValue = (y: number, { low, high }: Scale, height: number) =>
  low + (1 - (y - above(height)) / room(height)) * (high - low)

// All that a curve reaches, between its keys too.
const known = new WeakMap<Key[], Scale>()
export function scaleOf(keys: Key[]): Scale {
  let scale = known.get(keys)
  if (!scale) known.set(keys, (scale = measure(keys)))
  return scale
}
function measure(keys: Key[]): Scale {
  let [low, high] = [Infinity, -Infinity]
  const steps = keys.length > 200 ? 1 : 12
  keys.forEach((key, index) => {
    const next = keys[index + 1]
    for (let step = 0; step < (next ? steps : 1); step++) {
      const value = next ? between(key, next, step / steps) : (key.value as number)
      low = Math.min(low, value)
      high = Math.max(high, value)
    }
  })
  if (high - low > 1e-9) return { low, high }
  const room = Math.abs(low) * 0.1 || 1
  return { low: low - room, high: high + room }
}

// Round values, some four of them.
export function marks({ low, high }: Scale): number[] {
  const rough = (high - low) / 4
  const power = 10 ** Math.floor(Math.log10(rough))
  const step = [1, 2, 5, 10].find(step => step * power >= rough * 0.8)! * power
  const list: number[] = []
  for (let at = Math.ceil((low - (high - low) * 0.1) / step); at * step <= high + (high - low) * 0.1; at++)
    list.push(Number((at * step).toPrecision(9)))
  return list
}

export interface Arm {
  curve: Curve
  index: number
  side: 'out' | 'in'
  handle: Handle
  x: number
  y: number
}

// Handles of chosen keys on the curve in hand.
export function arms(
  curve: Curve,
  picked: (time: number) => boolean,
  seen: Span,
  width: number,
  height: number,
): Arm[] {
  const span = spanOf(curve, seen)
  return curve.keys.flatMap((key, index): Arm[] => {
    if (!picked(key.time)) return []
    const [before, after] = [curve.keys[index - 1], curve.keys[index + 1]]
    const place = (side: 'out' | 'in', handle: Handle | undefined): Arm[] =>
      handle
        ? [
            {
              curve,
              index,
              side,
              handle,
              x: toX(key.time + handle.time, span, width),
              y: toY((key.value as number) + handle.value, curve.scale, height),
            },
          ]
        : []
    return [...place('in', before && handlesOf(before, key)?.in), ...place('out', after && handlesOf(key, after)?.out)]
  })
}

export interface Graph {
  curves: Curve[]
  arms: Arm[]
  picked: (curve: Curve, time: number) => boolean
  span: Span
  width: number
  height: number
  valueText: (value: number) => string
}

export function drawGraph(
  pen: CanvasRenderingContext2D,
  { curves, arms, picked, span, width, height, valueText }: Graph,
  color: Color,
) {
  pen.clearRect(0, 0, width, height)
  const active = curves.find(curve => curve.look === 'active')
  const levels = active ? marks(active.scale) : []
  pen.fillStyle = color('line')
  for (const value of levels)
    pen.fillRect(padding, Math.round(toY(value, active!.scale, height)), width - 2 * padding, 1)

  const order = { other: 0, beside: 1, active: 2 }
  const sorted = [...curves].sort((a, b) => order[a.look] - order[b.look])
  for (const curve of sorted) {
    const seen = spanOf(curve, span)
    pen.beginPath()
    for (let x = padding; x <= width - padding; x++)
      pen.lineTo(x, toY(valueAt(curve.keys, toSeconds(x, seen, width)), curve.scale, height))
    pen.strokeStyle = color(curve.color)
    pen.lineWidth = curve.look === 'active' ? 2.25 : 1.5
    pen.lineJoin = 'round'
    pen.stroke()
  }

  pen.textBaseline = 'middle'
  pen.font = '400 10px "JetBrains Mono", monospace'
  for (const value of levels) {
    const [text, y] = [valueText(value), toY(value, active!.scale, height)]
    pen.fillStyle = color('panel')
    pen.fillRect(4, y - 6, pen.measureText(text).width + 6, 12)
    pen.fillStyle = color('text-3')
    pen.fillText(text, 7, y + 0.5)
  }
  drawNames(pen, sorted, width, height, span, color)

  pen.strokeStyle = color('now')
  pen.lineWidth = 1
  for (const { curve, index, x, y } of arms) {
    const key = curve.keys[index]!
    pen.beginPath()
    pen.moveTo(toX(key.time, spanOf(curve, span), width), toY(key.value as number, curve.scale, height))
    pen.lineTo(x, y)
    pen.stroke()
  }
  for (const curve of sorted)
    if (curve.look !== 'other')
      drawKeys(pen, curve, time => picked(curve, time), spanOf(curve, span), width, height, color)
  pen.fillStyle = color('now')
  for (const { x, y } of arms) {
    pen.beginPath()
    pen.arc(x, y, 3.5, 0, 2 * Math.PI)
    pen.fill()
  }
}

// Names stand above the ends of their curves and make room for each other.
function drawNames(
  pen: CanvasRenderingContext2D,
  curves: Curve[],
  width: number,
  height: number,
  span: Span,
  color: Color,
) {
  pen.font = '400 11px "Pretendard Variable", sans-serif'
  pen.textAlign = 'right'
  const taken: number[] = []
  for (const curve of [...curves].reverse()) {
    let y = toY(valueAt(curve.keys, spanOf(curve, span).to), curve.scale, height) - 11
    while (taken.some(other => Math.abs(other - y) < 14)) y += 14
    taken.push(y)
    pen.fillStyle = color('panel')
    pen.fillRect(
      width - padding - pen.measureText(curve.name).width - 6,
      y - 7,
      pen.measureText(curve.name).width + 6,
      14,
    )
    pen.fillStyle = color(curve.look === 'other' ? 'text-3' : curve.color)
    pen.fillText(curve.name, width - padding, y + 0.5)
  }
  pen.textAlign = 'left'
}

function drawKeys(
  pen: CanvasRenderingContext2D,
  { keys, scale, look }: Curve,
  picked: (time: number) => boolean,
  span: Span,
  width: number,
  height: number,
  color: Color,
) {
  let last = -Infinity
  for (const key of keys) {
    const x = Math.round(toX(key.time, span, width)) + 0.5
    const on = picked(key.time)
    if (x < -9 || x > width + 9 || (!on && x - last < 2)) continue
    last = x
    const y = toY(key.value as number, scale, height)
    const dot = (half: number, fill: string) => {
      diamond(pen, x, y, half)
      pen.fillStyle = color(fill)
      pen.fill()
    }
    if (on) (dot(8.4, 'accent'), dot(5.8, 'now'))
    else if (look === 'active') dot(6.4, 'key')
    else (dot(5.6, 'key'), dot(3.4, 'panel'))
  }
}
