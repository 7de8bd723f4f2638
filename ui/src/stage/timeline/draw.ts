// Ruler and lanes on their canvases: functions of what is seen, without any state.
import { lookColor, lookOf, type Fps, type Layer, type Marker, type Media, type Range } from '../../film/document'
import { keyTimes } from '../../film/edits'
import { rowHeight, type Row } from './rows'
import { ticks, toX, type Span } from './scale'

export type Color = (name: string) => string
export interface Lanes {
  rows: Row[]; top: number; width: number; height: number; span: Span
  selected: ReadonlySet<string>; media: Media[]; whole: Range; time: number; half: number
  rangeOf: (layer: Layer) => Range; shift: (layer: Layer) => number
}

const mono = '"JetBrains Mono", monospace'

export function drawRuler(pen: CanvasRenderingContext2D, width: number, height: number, span: Span, fps: Fps, markers: { time: number; marker: Marker }[], played: Range | null, color: Color) {
  pen.clearRect(0, 0, width, height)
  if (played) {
    const [a, b] = [toX(played.start, span, width), toX(played.end, span, width)]
    pen.fillStyle = color('selected')
    pen.fillRect(a, height - 14, b - a, 14)
  }
  pen.font = `400 10px ${mono}`
  pen.textBaseline = 'alphabetic'
  let last = -Infinity
  for (const { time, major, text } of ticks(span, width, fps)) {
    const x = Math.round(toX(time, span, width))
    pen.fillStyle = color(major ? 'text-3' : 'line-strong')
    pen.fillRect(x, height - (major ? 9 : 4), 1, major ? 9 : 4)
    // The last mark stands at the edge: its text would be cut.
    if (major && x + 34 < width && x - last > 40) pen.fillText(text, x + 5, height - 4), (last = x)
  }
  for (const { time, marker } of markers) {
    const x = Math.round(toX(time, span, width))
    pen.font = '400 10px "Pretendard Variable", sans-serif'
    const label = marker.label.length > 24 ? `${marker.label.slice(0, 23)}…` : marker.label
    pen.fillStyle = color('text-bar')
    pen.fillRect(x, 2, pen.measureText(label).width + 13, 14)
    pen.fillStyle = marker.color || color('marker')
    pen.fillRect(x, 2, 2, 14)
    pen.fillStyle = color('text')
    pen.fillText(label, x + 7, 12.5)
  }
}

function diamond(pen: CanvasRenderingContext2D, x: number, y: number, half: number) {
  pen.beginPath()
  pen.moveTo(x, y - half)
  pen.lineTo(x + half, y)
  pen.lineTo(x, y + half)
  pen.lineTo(x - half, y)
  pen.closePath()
}

function bar(pen: CanvasRenderingContext2D, lanes: Lanes, layer: Layer, y: number, color: Color) {
  const { span, width } = lanes
  const range = lanes.rangeOf(layer)
  const [a, b] = [Math.round(toX(range.start, span, width)), Math.round(toX(range.end, span, width))]
  if (b < 0 || a > width) return
  const look = lookColor(lookOf(layer, lanes.media))
  const on = lanes.selected.has(layer.id)
  const whole = range.start <= lanes.whole.start + lanes.half && range.end >= lanes.whole.end - lanes.half
  pen.globalAlpha = on ? 1 : layer.locked || !layer.visible ? 0.34 : whole && layer.kind.type !== 'media' ? 0.58 : 1
  pen.save()
  pen.beginPath()
  pen.roundRect(a, y + 3, Math.max(2, b - a), rowHeight - 6, 3)
  pen.clip()
  pen.fillStyle = color(on ? `${look}-bar-on` : `${look}-bar`)
  pen.fillRect(a, y + 3, Math.max(2, b - a), rowHeight - 6)
  pen.fillStyle = color(`${look}-ink`)
  pen.fillRect(a, y + 3, 2, rowHeight - 6)
  pen.restore()
  pen.globalAlpha = 1
}

export function drawLanes(pen: CanvasRenderingContext2D, lanes: Lanes, color: Color) {
  const { rows, top, width, height, span, selected } = lanes
  pen.clearRect(0, 0, width, height)
  for (let index = Math.max(0, Math.floor(top / rowHeight)); index < rows.length && index * rowHeight < top + height; index++) {
    const row = rows[index]!
    const y = index * rowHeight - top
    const on = selected.has(row.layer.id)
    if (on) {
      pen.fillStyle = color('selected-weak')
      pen.fillRect(0, y, width, rowHeight)
    }
    const middle = y + rowHeight / 2
    const by = lanes.shift(row.layer)
    if (row.kind === 'layer') {
      bar(pen, lanes, row.layer, y, color)
      if (row.open) continue
      pen.fillStyle = color('text')
      pen.globalAlpha = 0.8
      for (const time of keyTimes(row.layer)) diamond(pen, Math.round(toX(time + by, span, width)) + 0.5, middle, 3.5), pen.fill()
      pen.globalAlpha = 1
      continue
    }
    const xs = row.keys.map(key => Math.round(toX(key.time + by, span, width)) + 0.5)
    pen.fillStyle = color('key-weak')
    if (xs.length > 1) pen.fillRect(xs[0]!, Math.floor(middle), xs.at(-1)! - xs[0]!, 1)
    row.keys.forEach((key, at) => {
      const here = on && Math.abs(key.time - lanes.time) <= lanes.half
      diamond(pen, xs[at]!, middle, here ? 8 : 6.4)
      pen.fillStyle = color(here ? 'accent' : 'key')
      pen.fill()
      if (!here) return
      diamond(pen, xs[at]!, middle, 5.6)
      pen.fillStyle = color('now')
      pen.fill()
    })
  }
}
