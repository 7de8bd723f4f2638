// Draws the curves, without any state.
import type { Arm } from './bending'
import { diamond, type Color } from './draw'
import { marks, spanOf, toY, type Curve } from './graph'
import { padding, toTime, toX, type Span } from './scale'

export interface Graph<C extends Curve> {
  curves: C[]
  arms: Arm[]
  picked: (curve: C, time: number) => boolean
  span: Span
  width: number
  height: number
  valueText: (value: number) => string
}

export function drawGraph<C extends Curve>(
  pen: CanvasRenderingContext2D,
  { curves, arms, picked, span, width, height, valueText }: Graph<C>,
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
      pen.lineTo(x, toY(curve.model.valueAt(curve.keys, toTime(x, seen, width)), curve.scale, height))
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
    pen.moveTo(toX(key.time, spanOf(curve, span), width), toY(key.value, curve.scale, height))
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

// Names are above the ends of their curves and move up to make room for each other, because the last key is below.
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
    const end = toY(curve.model.valueAt(curve.keys, spanOf(curve, span).to), curve.scale, height)
    const isTaken = (y: number) => taken.some(other => Math.abs(other - y) < 14)
    let y = end - 14
    while (isTaken(y)) y -= 14
    if (y < 7) for (y = end + 14; isTaken(y);) y += 14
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
    const y = toY(key.value, scale, height)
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
