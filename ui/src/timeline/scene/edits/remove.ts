// Removes clips and closes gaps.
import { isSound } from '../clips'
import { laneKey, laneKind, lanesOf, type Lane } from '../lanes'
import { heldIn, lockFault, looseWith } from '../locks'
import type { Stretch } from '../../transcript/words'
import type { Clip, Edit, Scene } from '../scene'
import { joined } from './closing'
import { move } from './place'
import { closeUp, filmLane, musicFollows, rearranged } from './ripple'
import { closeSections } from './sections'

export const remove =
  (ids: readonly string[], { ripple: follows = false } = {}): Edit =>
  scene => {
    const gone = looseWith(scene, ids)
    if (!gone.length) return scene
    const goes = new Set(gone)
    const left = { ...scene, tracks: scene.tracks.filter(clip => !goes.has(clip)) }
    if (!follows) return left
    const next = closeSections(scene, left)
    return musicFollows(scene, next === left ? closed(left, gone, filmLane(scene)) : next)
  }
// Removes all clips that use a file. Clips that the user has linked to them stay, since they may use other files.
export const removeFile =
  (media_id: string): Edit =>
  scene => {
    const isHeld = heldIn(scene)
    const tracks = scene.tracks.filter(clip => isHeld(clip) || clip.params.media_id !== media_id)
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
  const above = { place: (start: number, length: number): [number, number] => [start, start + length], least: 0.5 }
  return musicFollows(scene, closeUp(scene, leading(scene, lane, gaps), gaps, above))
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
    const held = lane?.clips.find(heldIn(scene))
    if (held) throw lockFault(scene, held)
    if (!lane || !clip) return scene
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

// Moves a film or picture along its lane. Where others are in the way, it changes places with those of which it covers
// more than half, or stops beside them.
export const moveAmong =
  (id: string, by: number): Edit =>
  scene => {
    const dragged = scene.tracks.find(clip => clip.id === id)
    if (!dragged) return scene
    const clips = scene.tracks
      .filter(clip => laneKey(clip) === laneKey(dragged))
      .sort((a, b) => a.start_frame - b.start_frame)
    const at = clips.indexOf(dragged)
    const { start_frame: start, end_frame: end } = dragged
    const middle = (clip: Clip) => (clip.start_frame + clip.end_frame) / 2
    const passed = clips.filter((clip, index) =>
      index < at ? start + by < middle(clip) : index > at && end + by > middle(clip),
    )
    if (passed.length) return reorder(id, at + Math.sign(by) * passed.length)(scene)
    const least = (clips[at - 1]?.end_frame ?? 0) - start
    const most = (clips[at + 1]?.start_frame ?? Infinity) - end
    return move([id], { by: Math.max(least, Math.min(most, by)) })(scene)
  }
