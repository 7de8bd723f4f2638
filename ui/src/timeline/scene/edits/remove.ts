// Clips that go, and gaps.
import { isSound, linkedWith } from '../clips'
import { laneKey, laneKind, lanesOf } from '../lanes'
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
    const gone = scene.tracks.filter(clip => wanted.has(clip.id) && !clip.locked)
    if (!gone.length) return scene
    const left = { ...scene, tracks: scene.tracks.filter(clip => !gone.includes(clip)) }
    if (!follows) return left
    const next = closeSections(scene, left)
    return musicFollows(scene, next === left ? closed(left, gone, filmLane(scene)) : next)
  }
// All that shows a file or plays it, but not what the user has linked to that: it may have other files.
export const removeFile =
  (media_id: string): Edit =>
  scene => {
    const tracks = scene.tracks.filter(clip => clip.locked || clip.params.media_id !== media_id)
    return tracks.length === scene.tracks.length ? scene : { ...scene, tracks }
  }
// Where pictures of the film went, these say how far it closes up: what stood over them has no stretches of its own.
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

// The empty stretch of a lane at a frame; none behind its last clip.
export function gapAt(clips: readonly Clip[], frame: number): [number, number] | null {
  if (clips.some(clip => clip.start_frame <= frame && frame < clip.end_frame)) return null
  const next = Math.min(...clips.filter(clip => clip.start_frame > frame).map(clip => clip.start_frame))
  return next === Infinity
    ? null
    : [Math.max(0, ...clips.filter(clip => clip.end_frame <= frame).map(clip => clip.end_frame)), next]
}
// Words that stood there alone aren't lost.
const withoutGaps = (scene: Scene, lane: string | undefined, gaps: readonly Stretch[]): Scene => {
  const at = closing(gaps)
  const stays = (title: Clip) => shifted(title, at(title.start_frame) - title.start_frame)
  return musicFollows(scene, closeUp(scene, lane, gaps, stays))
}
export const removeGap =
  (clip: Clip, gap: Stretch): Edit =>
  scene =>
    withoutGaps(scene, laneKey(clip), [gap])

// All gaps of a lane, else those of the film. Where there are neither films nor pictures nothing at all is seen in one.
export const closeGaps =
  (id?: string): Edit =>
  scene => {
    const wanted = id && lanesOf(scene).find(lane => lane.id === id)
    const lane = wanted ? laneKey(wanted.clips[0]!) : filmLane(scene)
    const gaps: Stretch[] = []
    let end: number | undefined
    for (const clip of [...scene.tracks].sort((a, b) => a.start_frame - b.start_frame)) {
      if (lane ? laneKey(clip) !== lane : laneKind(clip) !== 'picture') continue
      if (end !== undefined && clip.start_frame > end) gaps.push([end, clip.start_frame])
      end = Math.max(end ?? 0, clip.end_frame)
    }
    return gaps.length ? withoutGaps(scene, lane, gaps) : scene
  }

// Another place among the clips of its lane. The gaps between them stay where they are.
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
