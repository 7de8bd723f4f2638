// Moves clips in time, with everything that belongs to them.
import { isCaption, isMedia } from '../clips'
import { heldIn } from '../locks'
import type { Clip, Scene } from '../scene'

// Keys and markers have positions in the scene's time, so they move with the clip.
export function shifted(clip: Clip, by: number): Clip {
  if (!by) return clip
  const next = { ...clip, start_frame: clip.start_frame + by, end_frame: clip.end_frame + by }
  if (clip.keyframes.length) next.keyframes = clip.keyframes.map(key => ({ ...key, frame: key.frame + by }))
  if (clip.clip_markers) next.clip_markers = clip.clip_markers.map(mark => ({ ...mark, frame: mark.frame + by }))
  return next
}

// Negative if the clips overlap.
const between = (a: Clip, b: Clip) => Math.max(a.start_frame, b.start_frame) - Math.min(a.end_frame, b.end_frame)

// Returns how far each clip moves. Linked clips move with their own film, or else with the nearest of those that are
// given. Captions move with the speech below them, and what is held stays.
export function alongWith(scene: Scene, by: ReadonlyMap<string, number>): Map<string, number> {
  const { tracks } = scene
  const moves = new Map(by)
  const links = new Map<string, Clip[]>()
  for (const clip of tracks)
    if (clip.link_id && by.has(clip.id)) links.set(clip.link_id, [...(links.get(clip.link_id) ?? []), clip])
  const leaders = new Map<string, Clip>() // the same one for a picture and its sound
  for (const clip of links.size ? tracks : []) {
    const linked = !by.has(clip.id) && clip.link_id ? links.get(clip.link_id) : undefined
    if (!linked) continue
    const { media_id } = clip.params
    const key = `${clip.link_id} ${media_id ?? clip.id}`
    const own = linked.filter(one => media_id && one.params.media_id === media_id)
    const near = (own.length ? own : linked).reduce((a, b) => (between(b, clip) < between(a, clip) ? b : a))
    const leader = own.length ? near : (leaders.get(key) ?? near)
    leaders.set(key, leader)
    moves.set(clip.id, by.get(leader.id)!)
  }
  const isHeld = heldIn(scene)
  for (const clip of tracks) if (isHeld(clip)) moves.delete(clip.id)
  const captions = tracks.filter(clip => isCaption(clip) && !moves.has(clip.id) && !isHeld(clip))
  const speech = captions.length ? tracks.filter(clip => isMedia(clip) && moves.has(clip.id)) : []
  for (const clip of captions) {
    const said = speech.find(
      one =>
        one.start_frame <= clip.start_frame &&
        clip.start_frame < one.end_frame &&
        (!clip.params.speech || clip.params.speech === one.params.media_id),
    )
    if (said) moves.set(clip.id, moves.get(said.id)!)
  }
  return moves
}
export function shift(scene: Scene, by: ReadonlyMap<string, number>): Scene {
  const moves = alongWith(scene, by)
  if (![...moves.values()].some(Boolean)) return scene
  return {
    ...scene,
    tracks: scene.tracks.map(clip => shifted(clip, moves.get(clip.id) ?? 0)),
  }
}
