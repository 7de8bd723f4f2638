// The second of its source that a clip plays, and when.
import type { Clip, MediaParams } from '../scene'

const steps = 2000
const tables = new WeakMap<object, number[]>()
// The speed changes smoothly from one point of a curve to the next, and stays the same before the first and after the
// last one.
function speedOn(ramp: [number, number][], place: number): number {
  const behind = ramp.findIndex(([at]) => at > place)
  if (behind <= 0) return ramp.at(behind)![1]
  const [[a, slow], [b, fast]] = [ramp[behind - 1]!, ramp[behind]!]
  const part = (place - a) / (b - a)
  return slow + (fast - slow) * (3 * part ** 2 - 2 * part ** 3)
}
// Returns the seconds of the film and those of the source that have been played by the end of each step.
export function playing({ params, source_span: span = 0 }: Clip): [times: number[], played: number[]] {
  const { speed = 1, ramp } = params as MediaParams
  if (!ramp?.length)
    return [
      [0, span / speed],
      [0, span],
    ]
  let known = tables.get(ramp)
  if (!known) {
    known = [0]
    for (let step = 0; step < steps; step++) known.push(known.at(-1)! + 1 / steps / speedOn(ramp, (step + 0.5) / steps))
    tables.set(ramp, known)
  }
  return [known.map(time => time * span), known.map((_, step) => (step / steps) * span)]
}
// Returns the value that belongs to `x` on a line through points.
function along(xs: readonly number[], ys: readonly number[], x: number): number {
  const next = xs.findIndex(one => one > x)
  const at = next < 0 ? xs.length - 1 : Math.max(1, next)
  const [a, b] = [xs[at - 1]!, xs[at]!]
  return ys[at - 1]! + ((x - a) / (b - a)) * (ys[at]! - ys[at - 1]!)
}
export function secondAt(clip: Clip, frame: number, fps: number): number {
  const { source_offset: from = 0, source_span: span = 0, params } = clip
  const played = along(...playing(clip), (frame - clip.start_frame) / fps)
  return params.reverse ? from + span - played : from + played
}
export function frameOf(clip: Clip, second: number, fps: number): number {
  const { source_offset: from = 0, source_span: span = 0, params } = clip
  const [times, played] = playing(clip)
  return clip.start_frame + along(played, times, params.reverse ? from + span - second : second - from) * fps
}
