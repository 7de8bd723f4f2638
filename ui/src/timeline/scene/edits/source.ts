// Keeps the played part of a clip's source right when its ends move.
import { playedIn, playingTime, type Ramp } from '../../../frames/player/source'
import { isSpoken } from '../clips'
import type { Clip, MediaParams, Scene } from '../scene'

// Returns the length of a clip's source in seconds, or undefined if it has no end.
export type LengthOf = (clip: Clip) => number | undefined

const isStill = ({ params }: Clip) => (params as MediaParams).freeze !== undefined
export const hasSource = (clip: Clip) => (clip.kind === 'media' || clip.kind === 'audio') && !isStill(clip)

// Returns how many seconds of the source have been played at a time since the clip's start, which may be negative.
export const gone = (clip: Clip, seconds: number) => playedIn(clip.source_span, clip.params as MediaParams, seconds)
export const spanOf = (clip: Clip, fps: number) =>
  clip.source_span ?? gone(clip, (clip.end_frame - clip.start_frame) / fps)

// Returns the curve of speed for a part of a clip, from one place to another. It keeps all points, so that the part plays
// the same pictures as within the whole.
export const rampFor = (ramp: Ramp, from: number, to: number): Ramp =>
  from === 0 && to === 1 ? ramp : ramp.map(([place, speed]) => [(place - from) / (to - from), speed])

// The times of a caption's words count from its beginning.
const earlier = (times: string, by: number) =>
  times.replace(/[\d.]+/g, time => `${Math.max(0, Math.round((Number(time) - by) * 1000) / 1000)}`)

// Moves the ends of a clip without moving the pictures of its source. If a module was split, its animation continues.
// Otherwise its entrance and exit move with its ends.
export function withEnds(clip: Clip, start_frame: number, end_frame: number, fps: number): Clip {
  const next: Clip = { ...clip, start_frame, end_frame }
  const before = (start_frame - clip.start_frame) / fps
  if (!hasSource(clip)) {
    if (clip.source_span !== undefined && before && clip.kind !== 'media')
      next.source_offset = Math.max(0, (clip.source_offset ?? 0) + before)
    else if (isSpoken(clip) && before) next.params = { ...clip.params, times: earlier(`${clip.params.times}`, before) }
    return next
  }
  const { ramp, reverse } = clip.params as MediaParams
  const [span, from] = [spanOf(clip, fps), clip.source_offset ?? 0]
  const placeAt = (frame: number) => gone(clip, (frame - clip.start_frame) / fps)
  let [first, last] = [placeAt(start_frame), placeAt(end_frame)]
  // Backwards, the beginning of the source may lie within the last frame. All pictures would shift by what is missing.
  const missing = reverse ? last - span - from : 0
  if (missing > 0 && missing <= (last - placeAt(end_frame - 1)) / 2) last -= missing
  // What plays for as long as it is seen, like a picture, needs no length. With one it would count as a part of a film.
  if (clip.source_span !== undefined || reverse || ramp?.length) next.source_span = last - first
  next.source_offset = Math.max(0, reverse ? from + span - last : from + first)
  if (ramp?.length && span) next.params = { ...clip.params, ramp: rampFor(ramp, first / span, last / span) }
  return next
}

// Returns how far the ends can move, in frames, before the source runs out. That may be before the film's beginning.
export function reach(clip: Clip, fps: number, lengthOf: LengthOf): { start: number; end: number } {
  const length = hasSource(clip) ? lengthOf(clip) : undefined
  if (!length) return { start: -Infinity, end: Infinity }
  const { reverse } = clip.params as MediaParams
  const [from, span] = [clip.source_offset ?? 0, spanOf(clip, fps)]
  const [before, behind] = [from, Math.max(0, length - from - span)]
  const time = (played: number) => playingTime(span, clip.params as MediaParams, played)
  const frames = (seconds: number) => Math.floor(seconds * fps + 1e-3)
  return {
    start: clip.start_frame - frames(-time(reverse ? -behind : -before)),
    end: clip.end_frame + frames(time(span + (reverse ? before : behind)) - time(span)),
  }
}

// Plays an earlier or later part of the source while the clips stay in place. Linked clips move only as far as all of
// their sources reach, so that they stay in time.
export function slipped(clips: readonly Clip[], by: number, { fps }: Scene, lengthOf: LengthOf): Clip[] {
  const films = clips.filter(hasSource).map(clip => {
    const { speed = 1, ramp, reverse } = clip.params as MediaParams
    const rate = ((reverse ? -1 : 1) * (ramp?.length ? 1 : speed)) / fps // seconds of the source for each frame
    const [from, span] = [clip.source_offset ?? 0, spanOf(clip, fps)]
    const most = Math.max(from, (lengthOf(clip) ?? Infinity) - span)
    const ends = [-from / rate, (most - from) / rate].sort((a, b) => a - b) as [number, number]
    return { clip, span, from, rate, ends }
  })
  const [least, most] = [Math.max(...films.map(({ ends }) => ends[0])), Math.min(...films.map(({ ends }) => ends[1]))]
  const frames = Math.max(least, Math.min(most, by))
  return frames
    ? films.map(({ clip, span, from, rate }) => ({
        ...clip,
        source_offset: Math.max(0, from + frames * rate),
        source_span: span,
      }))
    : []
}
