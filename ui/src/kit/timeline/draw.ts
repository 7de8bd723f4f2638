// Draws ruler, bars and keys on their canvases, without any state.
import { cover } from '../picture/canvas'
import type { Slide } from './lanes'
import { ticks, toX, type Counting, type Span } from './scale'

export type Color = (name: string) => string
interface Range {
  start: number
  end: number
}
export interface Mark {
  id: string
  time: number
  label: string
  color?: string
}
// What a bar shows of its media.
export interface Filling {
  peaks?: Uint8Array // volumes over the whole bar
  strip?: { from: number; speed: number; tile: (time: number) => ImageBitmap | undefined } // in the source's time
}

const mono = '"JetBrains Mono", monospace'

export function drawRuler(
  pen: CanvasRenderingContext2D,
  width: number,
  height: number,
  span: Span,
  counting: Counting,
  marks: readonly Mark[],
  range: Range | null,
  color: Color,
) {
  pen.clearRect(0, 0, width, height)
  if (range) {
    const [a, b] = [toX(range.start, span, width), toX(range.end, span, width)]
    pen.fillStyle = color('selected')
    pen.fillRect(a, height - 14, b - a, 14)
  }
  pen.font = `400 10px ${mono}`
  pen.textBaseline = 'alphabetic'
  let last = -Infinity
  for (const { time, major, text } of ticks(span, width, counting)) {
    const x = Math.round(toX(time, span, width))
    pen.fillStyle = color(major ? 'text-3' : 'line-strong')
    pen.fillRect(x, height - (major ? 9 : 4), 1, major ? 9 : 4)
    // Text at the right edge would be cut off. The 8 pixels leave room for the playhead's grip.
    if (major && x + 37 < width && x - last > 40) (pen.fillText(text, x + 8, height - 4), (last = x))
  }
  for (const { time, label: whole, color: own } of marks) {
    const x = Math.round(toX(time, span, width))
    pen.font = '400 10px "Pretendard Variable", sans-serif'
    const label = whole.length > 24 ? `${whole.slice(0, 23)}…` : whole
    pen.fillStyle = color('text-bar')
    pen.fillRect(x, 2, pen.measureText(label).width + 13, 14)
    pen.fillStyle = own || color('marker')
    pen.fillRect(x, 2, 2, 14)
    pen.fillStyle = color('text')
    pen.fillText(label, x + 7, 12.5)
  }
}

// Shortens text to the room that it has.
export function cut(pen: CanvasRenderingContext2D, text: string, room: number): string {
  if (room < 8) return '' // there isn't even room for one letter
  if (pen.measureText(text).width <= room) return text
  let [low, high] = [0, text.length]
  while (low < high) {
    const middle = (low + high + 1) >> 1
    if (pen.measureText(`${text.slice(0, middle)}…`).width <= room) low = middle
    else high = middle - 1
  }
  return low ? `${text.slice(0, low)}…` : ''
}

export function diamond(pen: CanvasRenderingContext2D, x: number, y: number, half: number) {
  pen.beginPath()
  pen.moveTo(x, y - half)
  pen.lineTo(x + half, y)
  pen.lineTo(x, y + half)
  pen.lineTo(x - half, y)
  pen.closePath()
}

export function drawStrip(
  pen: CanvasRenderingContext2D,
  strip: NonNullable<Filling['strip']>,
  [a, b]: [number, number],
  length: number,
  y: number,
  high: number,
  width: number,
) {
  const wide = Math.round((high * 16) / 9)
  for (let x = a + 2 + Math.max(0, Math.floor((-a - 2) / wide)) * wide; x < Math.min(b, width); x += wide) {
    const picture = strip.tile(strip.from + ((x + wide / 2 - a) / (b - a)) * length * strip.speed)
    if (!picture) continue
    cover(pen, picture, x, y, wide, high)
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
    // Silence is still visible as a thin line.
    const high = Math.max(0.5, (loud / 255) ** 0.7 * half)
    pen.fillRect(x, middle - high, 1, 2 * high)
  }
  pen.globalAlpha /= 0.7
}

// `look` selects the colours, such as "media" or "sound". `on`: selected. `filling` is only called for bars in view.
export function drawBar(
  pen: CanvasRenderingContext2D,
  { start, end }: Range,
  {
    y,
    height,
    look,
    on,
    filling,
  }: { y: number; height: number; look: string; on: boolean; filling: () => Filling | undefined },
  span: Span,
  width: number,
  color: Color,
) {
  const [a, b] = [Math.round(toX(start, span, width)), Math.round(toX(end, span, width))]
  if (b < 0 || a > width) return
  pen.save()
  pen.beginPath()
  pen.roundRect(a, y, Math.max(2, b - a), height, 3)
  pen.clip()
  pen.fillStyle = color(on ? `${look}-bar-on` : `${look}-bar`)
  pen.fillRect(a, y, Math.max(2, b - a), height)
  const { strip, peaks } = filling() ?? {}
  if (strip) drawStrip(pen, strip, [a, b], end - start, y, height, width)
  if (peaks) drawWave(pen, peaks, [a, b], y + height / 2, height / 2 - 1, width, color(`${look}-ink`))
  pen.fillStyle = color(`${look}-ink`)
  pen.fillRect(a, y, 2, height)
  // The pictures cover the colour that marks a selected bar.
  if (on && strip) {
    pen.beginPath()
    pen.roundRect(a, y, Math.max(2, b - a), height, 3)
    pen.strokeStyle = color('accent')
    pen.lineWidth = 4 // its outer half is clipped
    pen.stroke()
  }
  pen.restore()
}

// Draws the keys of one row at the height `middle`. Chosen keys are on top, at the place to which they are being
// dragged. `shift`: how far all keys move with their bar.
export function drawKeys(
  pen: CanvasRenderingContext2D,
  keys: readonly { time: number }[],
  {
    middle,
    shift,
    picked,
    slide,
  }: { middle: number; shift: number; picked: (time: number) => boolean; slide: Slide | null },
  span: Span,
  width: number,
  color: Color,
) {
  const xs = keys.map(key => Math.round(toX(key.time + shift, span, width)) + 0.5)
  const chosen: number[] = []
  const by = slide?.by ?? 0
  let last = -Infinity
  let [first, end] = [xs[0] ?? 0, xs.at(-1) ?? 0]
  if (slide) {
    const moved = keys.map((key, at) =>
      picked(key.time) ? Math.round(toX(key.time + shift + by, span, width)) + 0.5 : xs[at]!,
    )
    ;[first, end] = [Math.min(...moved), Math.max(...moved)]
  }
  pen.fillStyle = color('key-weak')
  if (xs.length > 1)
    pen.fillRect(Math.max(-1, first), Math.floor(middle), Math.min(width, end) - Math.max(-1, first), 1)
  keys.forEach((key, at) => {
    if (picked(key.time)) {
      chosen.push(Math.round(toX(key.time + shift + by, span, width)) + 0.5)
      if (slide && !slide.copy) return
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
