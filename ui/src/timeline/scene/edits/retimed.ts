// Agents and models give clips new times without knowing what belongs to them. This makes the edit that a person would have
// made by dragging: the source plays the same pictures at the same time, keys move along, and so do linked clips.
import { heldIn } from '../locks'
import { same } from '../merge'
import type { Clip, Scene } from '../scene'
import { shifted } from './shift'
import { reach, withEnds, type LengthOf } from './source'

type Span = [start: number, end: number]
const spanOf = ({ start_frame, end_frame }: Clip): Span => [start_frame, end_frame]
const length = ([start, end]: Span) => end - start

// Trims a clip, or moves its beginning first, as far as its source reaches.
function placed(clip: Clip, [start, end]: Span, isMoved: boolean, fps: number, lengthOf: LengthOf): Clip {
  const at = isMoved ? shifted(clip, start - clip.start_frame) : clip
  const ends = reach(at, fps, lengthOf)
  return withEnds(
    at,
    Math.max(start, Math.min(at.start_frame, ends.start)),
    Math.min(end, Math.max(at.end_frame, ends.end)),
    fps,
  )
}
// Returns the new clip with the source, keys and markers of the old one, unless these were changed too.
function carried(was: Clip, is: Clip, next: Clip): Clip {
  const members = ['source_offset', 'source_span', 'keyframes', 'clip_markers'] as const
  const kept = members.filter(name => same(was[name], is[name])).map(name => [name, next[name]])
  const { ramp } = next.params
  const params = ramp && same(was.params.ramp, is.params.ramp) ? { ...is.params, ramp } : is.params
  return { ...is, ...Object.fromEntries(kept), params, start_frame: next.start_frame, end_frame: next.end_frame }
}

export function retimed(before: Scene, after: Scene, lengthOf: LengthOf): Scene {
  if (before.fps !== after.fps) return after
  const old = new Map(before.tracks.map(clip => [clip.id, clip]))
  const hasMoved = (clip: Clip) => old.has(clip.id) && !same(spanOf(old.get(clip.id)!), spanOf(clip))
  const moved = after.tracks.filter(hasMoved)
  if (!moved.length) return after
  const [wasHeld, isHeld] = [heldIn(before), heldIn(after)]
  const leaders = new Map(moved.flatMap(clip => (clip.link_id ? [[clip.link_id, clip]] : [])))
  const tracks = after.tracks.map(clip => {
    const was = old.get(clip.id)
    const leader = hasMoved(clip) ? clip : clip.link_id ? leaders.get(clip.link_id) : undefined
    if (!was || !leader) return clip
    if (wasHeld(was) && isHeld(clip)) return { ...clip, start_frame: was.start_frame, end_frame: was.end_frame }
    const [from, to] = [spanOf(old.get(leader.id)!), spanOf(leader)]
    // What gets a place without any of its old frames isn't trimmed.
    const isMoved = length(from) === length(to) || to[0] >= from[1] || to[1] <= from[0]
    const by = isMoved ? to[0] - from[0] : 0
    // Linked clips that began or ended together still do, unless nothing would be left of one.
    const edge = (at: 0 | 1) => (spanOf(was)[at] === from[at] ? to[at] : spanOf(was)[at] + by)
    const at: Span = edge(0) < edge(1) ? [edge(0), edge(1)] : [was.start_frame + by, was.end_frame + by]
    return carried(was, clip, placed(was, at, isMoved, after.fps, lengthOf))
  })
  return { ...after, tracks }
}
