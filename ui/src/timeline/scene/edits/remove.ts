// Removes clips and closes gaps.
import { heldIn, isSound, linkedWith } from '../clips'
import { laneKey, laneKind, lanesOf, type Lane } from '../lanes'
import type { Stretch } from '../../transcript/words'
import type { Clip, Edit, Scene } from '../scene'
import { closing, joined } from './closing'
import { closeUp, filmLane, musicFollows, rearranged } from './ripple'
import { closeSections } from './sections'
import { shifted } from './shift'

export const remove =
  (ids: readonly string[], { ripple: follows = false } = {}): Edit =>
  scene => {
    const wanted = new Set(linkedWith(scene, ids))
    const isHeld = heldIn(scene)
    const goes = (clip: Clip) => wanted.has(clip.id) && !isHeld(clip)
    const gone = scene.tracks.filter(goes)
    const held = scene.tracks.find(clip => wanted.has(clip.id) && clip.locked)
    if (held && !gone.length) throw new Error(`“${held.label}” 클립이 잠겨 있습니다. 먼저 잠금을 푸세요`)
    if (!gone.length) return scene
    const left = { ...scene, tracks: scene.tracks.filter(clip => !goes(clip)) }
    if (!follows) return left
    const next = closeSections(scene, left)
    return musicFollows(scene, next === left ? closed(left, gone, filmLane(scene)) : next)
  }
// Removes all clips that use a file. Clips that the user has linked to them stay, since they may use other files.
export const removeFile =
  (media_id: string): Edit =>
  scene => {
    const tracks = scene.tracks.filter(clip => clip.locked || clip.params.media_id !== media_id)
    return tracks.length === scene.tracks.length ? scene : { ...scene, tracks }
  }
// Closes the time of removed clips. If pictures of the film were removed, only they decide how much, since the clips
// above them close up with the film.
function closed(scene: Scene, gone: readonly Clip[], film?: string): Scene {
  const pictures = gone.filter(clip => laneKey(clip) === film)
  const links = new Set(gone.flatMap(clip => (clip.link_id && !isSound(clip) ? clip.link_id : [])))
  const leading = pictures.length ? pictures : gone.filter(clip => !isSound(clip) || !links.has(clip.link_id!))
  const lanes = new Map<string, Stretch[]>()
  for (const clip of leading)
    lanes.set(laneKey(clip), [...(lanes.get(laneKey(clip)) ?? []), [clip.start_frame, clip.end_frame]])
  return [...lanes].reduce((scene, [lane, stretches]) => {
    const own = scene.tracks.filter(clip => laneKey(clip) === lane)
    const isEmpty = ([from, to]: Stretch) => !own.some(clip => clip.start_frame < to && clip.end_frame > from)
    return closeUp(scene, lane, joined(stretches.filter(isEmpty)))
  }, scene)
}

// Returns the clips that fill a lane. In the main lane of the film, this includes titles between its pictures.
function filling(scene: Scene, lane: string | undefined): Clip[] {
  const own = scene.tracks.filter(clip => laneKey(clip) === lane)
  if (lane !== filmLane(scene)) return own
  const isCard = (clip: Clip) =>
    laneKind(clip) === 'picture' &&
    laneKey(clip) !== lane &&
    clip.kind !== 'camera' &&
    clip.kind !== 'transition' &&
    !own.some(picture => picture.start_frame < clip.end_frame && clip.start_frame < picture.end_frame)
  return [...own, ...scene.tracks.filter(isCard)]
}
// Returns the gaps of a lane, including the time before its first clip.
function gapsIn(scene: Scene, lane: string | undefined): Stretch[] {
  const filled = filling(scene, lane).map(({ start_frame, end_frame }): Stretch => [start_frame, end_frame])
  return joined(filled).map(([from], at, all) => [all[at - 1]?.[1] ?? 0, from])
}
// Gaps between the sounds of films are closed together with the pictures, if these have the same gaps.
function leading(scene: Scene, lane: string | undefined, gaps: readonly Stretch[]): string | undefined {
  const isTheirs = scene.tracks.some(clip => isSound(clip) && clip.link_id && laneKey(clip) === lane)
  const film = filmLane(scene)
  const open = isTheirs ? gapsIn(scene, film) : []
  return gaps.every(([from, to]) => open.some(gap => gap[0] <= from && to <= gap[1])) ? film : lane
}
// Clips above a gap are moved, not removed.
function withoutGaps(scene: Scene, lane: string | undefined, gaps: readonly Stretch[]): Scene {
  if (!gaps.length) return scene
  const at = closing(gaps)
  const stays = (clip: Clip) => shifted(clip, at(clip.start_frame) - clip.start_frame)
  return musicFollows(scene, closeUp(scene, leading(scene, lane, gaps), gaps, stays))
}

// Returns the gap of a lane at a frame, or nothing after its last clip.
export const gapAt = (scene: Scene, lane: Lane, frame: number): Stretch | undefined =>
  gapsIn(scene, laneKey(lane.clips[0]!)).find(([from, to]) => from <= frame && frame < to)
export const removeGap =
  (lane: Lane, gap: Stretch): Edit =>
  scene =>
    withoutGaps(scene, laneKey(lane.clips[0]!), [gap])

// Closes all gaps between the clips of a lane, or those of the film if no lane is given.
export const closeGaps =
  (id?: string): Edit =>
  scene => {
    const wanted = id && lanesOf(scene).find(lane => lane.id === id)
    const lane = wanted ? laneKey(wanted.clips[0]!) : filmLane(scene)
    return withoutGaps(scene, lane, gapsIn(scene, lane).slice(1))
  }

// Moves a clip to another place among the clips of its lane. The gaps between them stay where they are.
export const reorder =
  (id: string, index: number): Edit =>
  scene => {
    const lane = lanesOf(scene).find(({ clips }) => clips.some(clip => clip.id === id))
    const clip = lane?.clips.find(clip => clip.id === id)
    if (!lane || !clip || lane.clips.some(({ locked }) => locked)) return scene
    const others = lane.clips.filter(other => other !== clip)
    const order = [...others.slice(0, index), clip, ...others.slice(index)]
    let at = lane.clips[0]!.start_frame
    const moves = new Map<string, number>()
    order.forEach((clip, place) => {
      const gap = place ? lane.clips[place]!.start_frame - lane.clips[place - 1]!.end_frame : 0
      moves.set(clip.id, at + gap - clip.start_frame)
      at += gap + clip.end_frame - clip.start_frame
    })
    return rearranged(scene, laneKey(clip), moves)
  }
