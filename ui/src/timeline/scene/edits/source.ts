// Keeps the played part of a clip's source right when its ends move.
import { sourceTime, speedAt } from '../../../frames/player/source'
import type { Clip, MediaParams, Scene } from '../scene'

// Returns the length of a clip's source in seconds, or undefined if it has no end.
export type LengthOf = (clip: Clip) => number | undefined

const isStill = ({ params }: Clip) => (params as MediaParams).freeze !== undefined
export const hasSource = (clip: Clip) => (clip.kind === 'media' || clip.kind === 'audio') && !isStill(clip)

// Returns how many seconds of the source have been played at a time since the clip's start, which may be negative.
const gone = (clip: Clip, seconds: number) => {
  const forwards = { ...clip, source_offset: 1e6, params: { ...clip.params, reverse: false } }
  return sourceTime(forwards, seconds, 0) - 1e6
}
export const spanOf = (clip: Clip, fps: number) =>
  clip.source_span ?? gone(clip, (clip.end_frame - clip.start_frame) / fps)

// Cuts a curve of speed to a part of its length. Beyond its ends the speed stays constant.
function cutRamp(ramp: NonNullable<MediaParams['ramp']>, from: number, to: number): MediaParams['ramp'] {
  const inner = ramp.filter(([place]) => place > from + 1e-4 && place < to - 1e-4).map(([place]) => place)
  // The curve is smooth between its points, so a part of it needs additional points to keep its shape.
  const close = (a: number, b: number) => {
    const count = Math.min(8, Math.ceil((b - a) / 0.06))
    return Array.from({ length: count - 1 }, (_, at) => a + ((b - a) * (at + 1)) / count)
  }
  const [first, last] = [inner[0] ?? to, inner.at(-1)]
  const all = [from, ...close(from, first), ...inner, ...(last === undefined ? [] : close(last, to)), to]
  return all.map(place => [(place - from) / (to - from), speedAt(ramp, Math.max(0, Math.min(1, place)))])
}

// Moves the ends of a clip without moving the pictures of its source. If a module was split, its animation continues.
// Otherwise its entrance and exit move with its ends.
export function withEnds(clip: Clip, start_frame: number, end_frame: number, fps: number): Clip {
  const next: Clip = { ...clip, start_frame, end_frame }
  const before = (start_frame - clip.start_frame) / fps
  if (!hasSource(clip)) {
    if (clip.source_span !== undefined && before && clip.kind !== 'media')
      next.source_offset = Math.max(0, (clip.source_offset ?? 0) + before)
    return next
  }
  const { ramp, reverse } = clip.params as MediaParams
  const [span, from] = [spanOf(clip, fps), clip.source_offset ?? 0]
  const [first, last] = [gone(clip, before), gone(clip, (end_frame - clip.start_frame) / fps)]
  next.source_span = last - first
  next.source_offset = Math.max(0, reverse ? from + span - last : from + first)
  if (ramp?.length && span) next.params = { ...clip.params, ramp: cutRamp(ramp, first / span, last / span) }
  return next
}

// Returns how far the ends can move, in frames, before the source runs out.
export function reach(clip: Clip, fps: number, lengthOf: LengthOf): { start: number; end: number } {
  const length = hasSource(clip) ? lengthOf(clip) : undefined
  if (!length) return { start: 0, end: Infinity }
  const { speed = 1, ramp, reverse } = clip.params as MediaParams
  const from = clip.source_offset ?? 0
  const [before, behind] = [from, Math.max(0, length - from - spanOf(clip, fps))]
  const frames = (seconds: number, place: number) =>
    Math.floor((seconds / (ramp?.length ? speedAt(ramp, place) : speed)) * fps + 1e-3)
  return {
    start: Math.max(0, clip.start_frame - frames(reverse ? behind : before, 0)),
    end: clip.end_frame + frames(reverse ? before : behind, 1),
  }
}

// Plays an earlier or later part of the source while the clip stays in place.
export function slipped(clip: Clip, by: number, { fps }: Scene, lengthOf: LengthOf): Clip {
  if (!hasSource(clip)) return clip
  const { speed = 1, reverse } = clip.params as MediaParams
  const most = Math.max(0, (lengthOf(clip) ?? Infinity) - spanOf(clip, fps))
  const from = clip.source_offset ?? 0
  const source_offset = Math.max(0, Math.min(most, from + ((reverse ? -by : by) / fps) * speed))
  return source_offset === from ? clip : { ...clip, source_offset, source_span: spanOf(clip, fps) }
}
