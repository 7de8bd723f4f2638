// Finds the clips that move along with others, because they are linked to them or are captions of what is said there.
import { isCaption, isMedia, overlap } from '../clips'
import { heldIn } from '../locks'
import type { Clip, Scene } from '../scene'
import { shifted } from './shift'
import { speakers } from './story'

// Returns how far each clip moves. Linked clips move with their own film, or else with the nearest of those that are
// given. What is held stays.
export function linkedAlong(scene: Scene, by: ReadonlyMap<string, number>): Map<string, number> {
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
    const near = (own.length ? own : linked).reduce((a, b) => (overlap(b, clip) > overlap(a, clip) ? b : a))
    const leader = own.length ? near : (leaders.get(key) ?? near)
    leaders.set(key, leader)
    moves.set(clip.id, by.get(leader.id)!)
  }
  const isHeld = heldIn(scene)
  for (const clip of tracks) if (isHeld(clip)) moves.delete(clip.id)
  return moves
}
// Captions move with what is said below them, or with a silent film.
export function alongWith(scene: Scene, by: ReadonlyMap<string, number>): Map<string, number> {
  const moves = linkedAlong(scene, by)
  const isHeld = heldIn(scene)
  const captions = scene.tracks.filter(clip => isCaption(clip) && !moves.has(clip.id) && !isHeld(clip))
  if (!captions.length) return moves
  const speakerOf = speakers(scene)
  const films = scene.tracks.filter(clip => isMedia(clip) && moves.has(clip.id))
  for (const clip of captions) {
    const at = clip.start_frame
    const said = speakerOf(clip) ?? films.find(film => film.start_frame <= at && at < film.end_frame)
    if (said && moves.has(said.id)) moves.set(clip.id, moves.get(said.id)!)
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
