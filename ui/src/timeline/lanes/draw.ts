// Draws the lanes on their canvas. What is drawn depends only on the arguments.
import type { Stack } from '../../kit/stack'
import { cut, drawKeys, drawStrip, drawWave, type Color } from '../../kit/timeline/draw'
import type { Slide } from '../../kit/timeline/lanes'
import { toX, type Span } from '../../kit/timeline/scale'
import { isCaption, isSound } from '../scene/clips'
import { keysOf } from '../scene/edits/keys'
import { hasSource } from '../scene/edits/source'
import { keyedAt } from '../../frames/player/transform'
import { ownVolume, type Keyed } from '../scene/keyed'
import type { Clip, MediaParams } from '../scene/scene'
import type { Landing } from './landing'
import type { Row } from './rows'

export interface Filled {
  tile?: (seconds: number) => ImageBitmap | undefined // by seconds since the start of the clip
  peaks?: Uint8Array
  beats?: readonly { frame: number; bar: boolean }[]
  missing?: boolean
  off?: string // why the clip isn't visible
}
export interface Lanes {
  rows: readonly Row[]
  stack: Stack
  top: number
  width: number
  height: number
  span: Span
  fps: number
  selected: ReadonlySet<string>
  now: (clip: Clip) => Clip | undefined // the changed clip during a drag
  afloat: readonly Landing[] // dragged clips, drawn above all others
  called: (clip: Clip) => string
  slide: Slide | null
  picked: (value: Keyed, time: number) => boolean
  filling: (clip: Clip) => Filled
  missing: (clip: Clip) => boolean // whether its file is missing
  icon: (clip: Clip, color: string) => CanvasImageSource | undefined
}

export const lookOf = (clip: Clip): string =>
  isSound(clip)
    ? 'sound'
    : isCaption(clip)
      ? 'text'
      : clip.kind === 'media'
        ? 'media'
        : clip.kind === 'camera'
          ? 'shape'
          : 'html'

const head = 16 // the height of the name above a film's pictures
const sans = '"Pretendard Variable", sans-serif'

function hatch(pen: CanvasRenderingContext2D, x: number, y: number, width: number, height: number, color: string) {
  pen.strokeStyle = color
  pen.globalAlpha *= 0.35
  pen.beginPath()
  for (let at = x - height; at < x + width; at += 8) (pen.moveTo(at, y + height), pen.lineTo(at + height, y))
  pen.stroke()
  pen.globalAlpha /= 0.35
}

// Draws the clip's volume as a line with its keys.
function drawVolume(pen: CanvasRenderingContext2D, clip: Clip, y: number, height: number, lanes: Lanes, color: Color) {
  const keys = keysOf(clip, 'volume')
  if (!keys.length) return
  const xOf = (frame: number) => toX(frame, lanes.span, lanes.width)
  const own = ownVolume(clip)
  const yOf = (value: number) => y + 4 + (height - 8) * (1 - Math.min(1, value * own))
  pen.strokeStyle = pen.fillStyle = color('now')
  pen.lineWidth = 1.25
  pen.beginPath()
  const [from, to] = [Math.max(0, xOf(clip.start_frame)), Math.min(lanes.width, xOf(clip.end_frame))]
  for (let x = from; x <= to; x += 2) {
    const frame =
      clip.start_frame +
      ((x - xOf(clip.start_frame)) / (xOf(clip.end_frame) - xOf(clip.start_frame))) *
        (clip.end_frame - clip.start_frame)
    pen.lineTo(x, yOf(keyedAt(keys, frame)))
  }
  pen.stroke()
  for (const key of keys) {
    pen.beginPath()
    pen.arc(xOf(key.frame), yOf(key.value), 2.5, 0, 7)
    pen.fill()
  }
}

function drawFades(
  pen: CanvasRenderingContext2D,
  clip: Clip,
  [a, b]: [number, number],
  y: number,
  height: number,
  lanes: Lanes,
  color: Color,
) {
  const long = (frames: number) => toX(frames, lanes.span, lanes.width) - toX(0, lanes.span, lanes.width)
  pen.fillStyle = color('panel')
  pen.globalAlpha *= 0.55
  for (const [at, frames, side] of [
    [a, clip.fade_in ?? 0, 1],
    [b, clip.fade_out ?? 0, -1],
  ] as const) {
    if (!frames) continue
    pen.beginPath()
    pen.moveTo(at, y)
    pen.lineTo(at + side * long(frames), y)
    pen.lineTo(at, y + height)
    pen.fill()
  }
  pen.globalAlpha /= 0.55
}

const alphaOf = ({ muted, locked }: Clip, off?: string) => (muted || off ? 0.4 : locked ? 0.7 : 1)
const barOf = (clip: Clip, on: boolean, missing?: boolean) =>
  missing ? 'warning-fill' : `${lookOf(clip)}-bar${on ? '-on' : ''}`

// Clips that are only a few pixels wide are drawn without details, and neighbours are joined into one bar. Otherwise
// thousands of them would take longer than a frame.
const narrow = 4
class Narrow {
  #run: { from: number; to: number; alpha: number; look: string } | null = null
  constructor(
    readonly pen: CanvasRenderingContext2D,
    readonly y: number,
    readonly height: number,
    readonly color: Color,
  ) {}
  add(from: number, to: number, look: string, alpha: number) {
    const run = this.#run
    if (run && run.look === look && run.alpha === alpha && from <= run.to) return void (run.to = Math.max(run.to, to))
    this.end()
    this.#run = { from, to, look, alpha }
  }
  end() {
    if (!this.#run) return
    const { from, to, look, alpha } = this.#run
    this.#run = null
    this.pen.globalAlpha = alpha
    this.pen.fillStyle = this.color(look)
    this.pen.fillRect(from, this.y, to - from, this.height)
    this.pen.globalAlpha = 1
  }
}

function drawClip(
  pen: CanvasRenderingContext2D,
  clip: Clip,
  [top, tall]: readonly [number, number],
  lanes: Lanes,
  color: Color,
  carried = false,
) {
  const { span, width, fps, selected } = lanes
  const [a, b] = [Math.round(toX(clip.start_frame, span, width)), Math.round(toX(clip.end_frame, span, width))]
  if (b < 0 || a > width) return
  const [on, look] = [carried || selected.has(clip.id), lookOf(clip)]
  const [y, height, wide] = [top + 2, tall - 4, Math.max(2, b - a - 1)]
  const { tile, peaks, beats, missing, off } = lanes.filling(clip)
  pen.save()
  pen.globalAlpha = alphaOf(clip, off)
  pen.beginPath()
  pen.roundRect(a, y, wide, height, 3)
  pen.clip()
  pen.fillStyle = color(barOf(clip, on, missing))
  pen.fillRect(a, y, wide, height)
  const film = clip.kind === 'media' && height > 40
  const [inner, room] = film ? [y + head, height - head] : [y, height]
  if (missing) hatch(pen, Math.max(0, a), inner, Math.min(width, b) - Math.max(0, a), room, color('warning'))
  else if (tile)
    drawStrip(pen, { from: 0, speed: 1 / fps, tile }, [a, b], clip.end_frame - clip.start_frame, inner, room, width)
  if (peaks)
    drawWave(
      pen,
      peaks,
      [a, b],
      inner + room / 2 + (height > 30 ? 5 : 0),
      room / 2 - (height > 30 ? 7 : 2),
      width,
      color('sound-ink'),
    )
  pen.fillStyle = color('sound-ink')
  for (const { frame, bar } of beats ?? []) {
    const x = Math.round(toX(frame, span, width))
    if (x > 0 && x < width) pen.fillRect(x, y + height - (bar ? 7 : 4), 1, bar ? 7 : 4)
  }
  drawFades(pen, clip, [a, b], inner, room, lanes, color)
  if (isSound(clip)) drawVolume(pen, clip, y, height, lanes, color)
  pen.fillStyle = color(missing ? 'warning' : `${look}-ink`)
  if (wide > narrow) pen.fillRect(a, y, 2, height)

  // Keeps the name visible while any part of the clip is.
  const x = Math.max(a, 0) + 7
  const { speed, ramp } = (hasSource(clip) ? clip.params : {}) as MediaParams // modules may have values of these names
  const note = ramp?.length ? '곡선' : speed && speed !== 1 ? `${Math.round(speed * 100)}%` : ''
  pen.textBaseline = 'middle'
  pen.fillStyle = color(missing ? 'warning' : 'text')
  pen.font = `${on ? 500 : 400} 11px ${sans}`
  const line = film || isSound(clip) ? y + head / 2 + 0.5 : y + height / 2 + 0.5
  const icon = look === 'html' || look === 'shape' ? lanes.icon(clip, color(on ? 'text' : `${look}-ink`)) : undefined
  const text = icon ? x + 17 : x
  if (icon && b - x > 24) pen.drawImage(icon, x, Math.round(line - 6.5), 12, 12)
  const name = lanes.called(clip)
  const shown = off ? `${name}, 꺼 둠` : name
  pen.fillText(cut(pen, shown, b - text - 6 - (note ? 34 : 0)), text, line)
  if (note && b - a > 70) {
    pen.fillStyle = color(`${look}-ink`)
    pen.textAlign = 'right'
    pen.fillText(note, b - 7, line)
    pen.textAlign = 'left'
  }
  pen.restore()
  if (on && (tile || missing || carried)) {
    pen.strokeStyle = color(missing ? 'warning' : 'accent')
    pen.lineWidth = 1.5
    pen.beginPath()
    pen.roundRect(a + 0.75, y + 0.75, wide - 1.5, height - 1.5, 3)
    pen.stroke()
  }
}

export function drawLanes(pen: CanvasRenderingContext2D, lanes: Lanes, color: Color) {
  const { rows, stack, top, width, height, span, slide, now, afloat, selected, missing } = lanes
  const moving = new Set(afloat.map(({ clip }) => clip.id))
  pen.clearRect(0, 0, width, height)
  const [first, end] = stack.between(top, top + height)
  for (let at = first; at < end; at++) {
    const row = rows[at]!
    const y = stack.top(at) - top
    if (row.kind !== 'lane') {
      pen.fillStyle = color('selected-weak')
      pen.fillRect(0, y, width, row.height)
    }
    if (row.kind === 'lane') {
      const few = new Narrow(pen, y + 2, row.height - 4, color)
      // Skips clips that aren't visible, since there may be thousands.
      for (const clip of row.lane.clips) {
        const is = now(clip)
        if (!is || moving.has(is.id) || is.end_frame < span.from - 1 || is.start_frame > span.to + 1) continue
        const [a, b] = [toX(is.start_frame, span, width), toX(is.end_frame, span, width)].map(Math.round) as [
          number,
          number,
        ]
        if (b - a > narrow + 1) drawClip(pen, is, [y, row.height], lanes, color)
        else few.add(a, Math.max(a + 2, b - 1), barOf(is, selected.has(is.id), missing(is)), alphaOf(is))
      }
      few.end()
    } else if (row.kind === 'value') {
      const picked = (time: number) => lanes.picked(row.value, time)
      const shift = (now(row.clip)?.start_frame ?? row.clip.start_frame) - row.clip.start_frame
      drawKeys(pen, row.keys, { middle: y + 12, shift, picked, slide }, span, width, color)
    }
  }
  for (const { clip, row, between } of afloat) {
    const y = stack.top(row) - top
    const place = between ? [Math.max(0, y - parted / 2), parted] : [y, stack.height(row)]
    const [at, tall] = rows.length ? place : isSound(clip) ? [74, 30] : [4, 62] // in an empty film: what goes where
    drawClip(pen, clip, [at!, tall!], lanes, color, true)
  }
}
const parted = 34 // pixels, the height of a clip that is inserted between two rows
