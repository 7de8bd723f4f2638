// Ruler and lanes on their canvases: functions of what is seen, without any state.
import { lookColor, lookOf, type Fps, type Layer, type Marker, type Media, type Range } from '../../film/document'
import { keyTimes } from '../../film/edits'
import type { Filling } from './fillings.svelte'
import { rowHeight, type PropRow, type Row } from './rows'
import { ticks, toX, type Span } from './scale'

export type Color = (name: string) => string
export interface Lanes {
  rows: Row[]
  top: number
  width: number
  height: number
  span: Span
  selected: ReadonlySet<string>
  media: Media[]
  whole: Range
  half: number
  picked: (row: PropRow, time: number) => boolean
  keysBy: number
  keysStay: boolean
  filling: (layer: Layer) => Filling | undefined
  rangeOf: (layer: Layer) => Range
  shift: (layer: Layer) => number
}

const mono = '"JetBrains Mono", monospace'

export function drawRuler(
  pen: CanvasRenderingContext2D,
  width: number,
  height: number,
  span: Span,
  fps: Fps,
  markers: { time: number; marker: Marker }[],
  played: Range | null,
  color: Color,
) {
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
    if (major && x + 34 < width && x - last > 40) (pen.fillText(text, x + 5, height - 4), (last = x))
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

export function diamond(pen: CanvasRenderingContext2D, x: number, y: number, half: number) {
  pen.beginPath()
  pen.moveTo(x, y - half)
  pen.lineTo(x + half, y)
  pen.lineTo(x, y + half)
  pen.lineTo(x - half, y)
  pen.closePath()
}

function drawStrip(
  pen: CanvasRenderingContext2D,
  strip: NonNullable<Filling['strip']>,
  [a, b]: [number, number],
  range: Range,
  y: number,
  width: number,
) {
  const high = rowHeight - 6
  const wide = Math.round((high * 16) / 9)
  for (let x = a + 2 + Math.max(0, Math.floor((-a - 2) / wide)) * wide; x < Math.min(b, width); x += wide) {
    const picture = strip.tile(strip.from + ((x + wide / 2 - a) / (b - a)) * (range.end - range.start) * strip.speed)
    if (!picture) continue
    // Cut to the shape of the others.
    const cut = Math.min(picture.height, (picture.width * 9) / 16)
    pen.drawImage(picture, 0, (picture.height - cut) / 2, picture.width, cut, x, y, wide, high)
  }
}
export function drawWave(
  pen: CanvasRenderingContext2D,
  peaks: Uint8Array,
  [a, b]: [number, number],
  middle: number,
  half: number,
  width: number,
  ink: string,
) {
  pen.fillStyle = ink
  pen.globalAlpha *= 0.7
  for (let x = Math.max(a, 0); x < Math.min(b, width); x++) {
    let loud = 0
    const end = Math.ceil(((x + 1 - a) / (b - a)) * peaks.length)
    for (let at = Math.floor(((x - a) / (b - a)) * peaks.length); at < end; at++) loud = Math.max(loud, peaks[at]!)
    // Quiet places stay visible.
    const high = Math.max(0.5, (loud / 255) ** 0.7 * half)
    pen.fillRect(x, middle - high, 1, 2 * high)
  }
  pen.globalAlpha /= 0.7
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
  const filling = lanes.filling(layer)
  if (filling?.strip) drawStrip(pen, filling.strip, [a, b], range, y + 3, width)
  if (filling?.peaks)
    drawWave(pen, filling.peaks, [a, b], y + rowHeight / 2, rowHeight / 2 - 4, width, color(`${look}-ink`))
  pen.fillStyle = color(`${look}-ink`)
  pen.fillRect(a, y + 3, 2, rowHeight - 6)
  pen.restore()
  pen.globalAlpha = 1
}

export function drawLanes(pen: CanvasRenderingContext2D, lanes: Lanes, color: Color) {
  const { rows, top, width, height, span, selected } = lanes
  pen.clearRect(0, 0, width, height)
  for (
    let index = Math.max(0, Math.floor(top / rowHeight));
    index < rows.length && index * rowHeight < top + height;
    index++
  ) {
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
      let last = -Infinity
      for (const time of keyTimes(row.layer)) {
        const x = Math.round(toX(time + by, span, width)) + 0.5
        if (x === last || x < -4 || x > width + 4) continue
        diamond(pen, (last = x), middle, 3.5)
        pen.fill()
      }
      pen.globalAlpha = 1
      continue
    }
    const xs = row.keys.map(key => Math.round(toX(key.time + by, span, width)) + 0.5)
    // Chosen ones lie on top, where they would come to stand.
    const chosen: number[] = []
    let last = -Infinity
    let [first, end] = [xs[0] ?? 0, xs.at(-1) ?? 0]
    if (lanes.keysBy) {
      const moved = row.keys.map((key, at) =>
        lanes.picked(row, key.time) ? Math.round(toX(key.time + by + lanes.keysBy, span, width)) + 0.5 : xs[at]!,
      )
      ;[first, end] = [Math.min(...moved), Math.max(...moved)]
    }
    pen.fillStyle = color('key-weak')
    if (xs.length > 1)
      pen.fillRect(Math.max(-1, first), Math.floor(middle), Math.min(width, end) - Math.max(-1, first), 1)
    row.keys.forEach((key, at) => {
      if (lanes.picked(row, key.time)) {
        chosen.push(Math.round(toX(key.time + by + lanes.keysBy, span, width)) + 0.5)
        if (lanes.keysBy && !lanes.keysStay) return
      }
      const x = xs[at]!
      if (x < -8 || x > width + 8 || x === last) return
      last = x
      diamond(pen, x, middle, 6.4)
      pen.fillStyle = color('key')
      pen.fill()
    })
    for (const x of chosen) {
      diamond(pen, x, middle, 8)
      pen.fillStyle = color('accent')
      pen.fill()
      diamond(pen, x, middle, 5.6)
      pen.fillStyle = color('now')
      pen.fill()
    }
  }
}
