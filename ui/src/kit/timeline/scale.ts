// Converts between time and pixels, and finds the ruler's marks. Times are seconds in one editor and frames in the
// other.

export interface Span {
  from: number
  to: number
}
// How an editor counts its time.
export interface Counting {
  frame: number // the length of a frame
  rate: number // frames per second, as a whole number
  snap: (time: number) => number // rounds to the nearest frame
  grid?: number // where time has no frames: drags that are near no line go to its multiples
  text: (time: number) => string // such as "2:12": seconds and frames
}
export const padding = 16

export const toX = (time: number, span: Span, width: number) =>
  padding + ((time - span.from) / (span.to - span.from)) * (width - 2 * padding)
export const toTime = (x: number, span: Span, width: number) =>
  span.from + ((x - padding) / (width - 2 * padding)) * (span.to - span.from)
// Returns how much time a number of pixels covers.
export const timeOf = (pixels: number, span: Span, width: number) =>
  (pixels / (width - 2 * padding)) * (span.to - span.from)

const fewest = 6 // number of frames at the largest zoom

// Zooms around a fixed point, within the whole time.
export function zoomed(span: Span, whole: Span, by: number, at: number, { frame }: Pick<Counting, 'frame'>): Span {
  const length = Math.min(whole.to - whole.from, Math.max(fewest * frame, (span.to - span.from) / by))
  return held({ from: at - ((at - span.from) * length) / (span.to - span.from), to: 0 }, whole, length)
}
export function held(span: Span, whole: Span, length = span.to - span.from): Span {
  const from = Math.max(whole.from, Math.min(span.from, whole.to - length))
  return { from, to: from + length }
}
// Scrolls so that a time is in view, with some room after it.
export function brought(span: Span, whole: Span, time: number): Span {
  const length = span.to - span.from
  if (time >= span.from && time <= span.to) return span
  return held({ from: time - length * (time < span.from ? 0.1 : 0.9), to: 0 }, whole, length)
}
// Returns the span after a turn of the wheel: with Ctrl it zooms around the pointer at `x`, otherwise it scrolls in
// time. Vertical scrolling is left to the rows.
export function wheeled(
  event: WheelEvent,
  x: number,
  span: Span,
  whole: Span,
  width: number,
  counting: Pick<Counting, 'frame'>,
): { span?: Span; down: number } {
  if (event.ctrlKey || event.metaKey) {
    const at = toTime(Math.max(padding, x), span, width)
    return { span: zoomed(span, whole, Math.exp(-event.deltaY * 0.0022), at, counting), down: 0 }
  }
  const [along, down] = event.shiftKey && !event.deltaX ? [event.deltaY, 0] : [event.deltaX, event.deltaY]
  return along ? { span: scrolledSpan(span, whole, along, width), down } : { down }
}
export const scrolledSpan = (span: Span, whole: Span, pixels: number, width: number): Span =>
  held({ from: span.from + timeOf(pixels, span, width), to: 0 }, whole, span.to - span.from)

export interface Tick {
  time: number
  major: boolean
  text: string
}

export function ticks(span: Span, width: number, { frame, rate, text }: Omit<Counting, 'snap'>): Tick[] {
  const perFrame = ((width - 2 * padding) / (span.to - span.from)) * frame
  const steps = [
    ...[1, 2, 5, 10, 15].filter(step => rate % step === 0 && step < rate),
    ...[1, 2, 5, 10, 15, 30, 60, 120, 300, 600].map(seconds => seconds * rate),
  ]
  const major = steps.find(step => step * perFrame >= 80) ?? 1200 * rate
  const minor = steps.find(step => step * perFrame >= 9 && major % step === 0) ?? major
  const list: Tick[] = []
  for (let at = Math.ceil(span.from / frame / minor - 1e-6) * minor; at * frame <= span.to + 1e-6 * frame; at += minor)
    list.push({ time: at * frame, major: at % major === 0, text: at % major === 0 ? text(at * frame) : '' })
  return list
}
