// Moves clips in time, with everything that belongs to them.
import { heldIn, isCaption, isMedia } from '../clips'
import type { Clip, Scene } from '../scene'

// Keys and markers have positions in the scene's time, so they move with the clip.
export function shifted(clip: Clip, by: number): Clip {
  if (!by) return clip
  const next = { ...clip, start_frame: clip.start_frame + by, end_frame: clip.end_frame + by }
  if (clip.keyframes.length) next.keyframes = clip.keyframes.map(key => ({ ...key, frame: key.frame + by }))
  if (clip.clip_markers) next.clip_markers = clip.clip_markers.map(mark => ({ ...mark, frame: mark.frame + by }))
  return next
}

// Returns how far each clip moves. Linked clips move together, captions move with the speech below them, and locked
// clips stay.
export function alongWith(scene: Scene, by: ReadonlyMap<string, number>): Map<string, number> {
  const { tracks } = scene
  const moves = new Map(by)
  const links = new Map(
    tracks.flatMap(clip => (clip.link_id && by.has(clip.id) ? [[clip.link_id, by.get(clip.id)!]] : [])),
  )
  for (const clip of tracks)
    if (clip.link_id && links.has(clip.link_id) && !moves.has(clip.id)) moves.set(clip.id, links.get(clip.link_id)!)
  const captions = tracks.filter(clip => isCaption(clip) && !moves.has(clip.id))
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
  const isHeld = heldIn(scene)
  for (const clip of tracks) if (isHeld(clip)) moves.delete(clip.id)
  return moves
}
export function shift(scene: Scene, by: ReadonlyMap<string, number>): Scene {
  const moves = alongWith(scene, by)
  if (![...moves.values()].some(Boolean)) return scene
  return {
    ...scene,
    tracks: scene.tracks.map(clip => shifted(clip, Math.max(-clip.start_frame, moves.get(clip.id) ?? 0))),
  }
}
