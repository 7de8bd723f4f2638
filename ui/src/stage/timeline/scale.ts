// Seconds and pixels of the time column, and the ruler's marks.
import type { Fps } from '../../film/document'
import { rate } from '../../film/time'

export interface Span {
  from: number
  to: number
}
export const padding = 16

export const toX = (seconds: number, span: Span, width: number) =>
  padding + ((seconds - span.from) / (span.to - span.from)) * (width - 2 * padding)
export const toSeconds = (x: number, span: Span, width: number) =>
  span.from + ((x - padding) / (width - 2 * padding)) * (span.to - span.from)

// Nearer or farther around a point that stays; never beyond the whole, never under a few frames.
export function zoomed(span: Span, whole: Span, by: number, at: number): Span {
  const length = Math.min(whole.to - whole.from, Math.max(0.2, (span.to - span.from) / by))
  return held({ from: at - ((at - span.from) * length) / (span.to - span.from), to: 0 }, whole, length)
}
export function held(span: Span, whole: Span, length = span.to - span.from): Span {
  const from = Math.max(whole.from, Math.min(span.from, whole.to - length))
  return { from, to: from + length }
}

export interface Tick {
  time: number
  major: boolean
  text: string
}

export function ticks(span: Span, width: number, fps: Fps): Tick[] {
  const frames = Math.max(1, Math.round(rate(fps)))
  const perSecond = (width - 2 * padding) / (span.to - span.from)
  const steps = [
    ...[1, 2, 5, 10, 15].filter(step => frames % step === 0 && step < frames).map(step => step / frames),
    1,
    2,
    5,
    10,
    15,
    30,
    60,
    120,
    300,
    600,
  ]
  const major = steps.find(step => step * perSecond >= 80) ?? 1200
  const minor =
    steps.find(step => step * perSecond >= 9 && Math.abs(major / step - Math.round(major / step)) < 1e-6) ?? major
  const list: Tick[] = []
  for (let index = Math.ceil(span.from / minor - 1e-6); index * minor <= span.to + 1e-6; index++) {
    const time = index * minor
    const isMajor = Math.abs(time / major - Math.round(time / major)) < 1e-6
    const frame = Math.round(time * frames)
    list.push({
      time,
      major: isMajor,
      text: isMajor ? `${Math.floor(frame / frames)}:${`${frame % frames}`.padStart(2, '0')}` : '',
    })
  }
  return list
}
