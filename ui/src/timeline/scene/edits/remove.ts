// Clips that go, and gaps.
import { linkedWith } from '../clips'
import { laneKey, laneKind, lanesOf } from '../lanes'
import type { Stretch } from '../../transcript/words'
import type { Clip, Edit, Scene } from '../scene'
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
// Stretches that were taken out close up, the last one first. Where pictures of the film went, these say how far: their sounds
// may begin and end elsewhere, and what stood over them has no stretches of its own.
function closed(scene: Scene, gone: readonly Clip[], film?: string): Scene {
  const pictures = gone.filter(clip => laneKey(clip) === film)
  const links = new Set(pictures.flatMap(({ link_id }) => link_id ?? []))
  const along = gone.filter(({ link_id }) => link_id && links.has(link_id)).map(laneKey)
  const stretches = new Map<string, { at: Stretch; lanes: Set<string> }>()
  for (const clip of pictures.length ? pictures : gone) {
    const key = `${clip.start_frame} ${clip.end_frame}`
    const stretch = stretches.get(key) ?? { at: [clip.start_frame, clip.end_frame], lanes: new Set(along) }
    stretches.set(key, stretch)
    stretch.lanes.add(laneKey(clip))
  }
  return [...stretches.values()]
    .sort((a, b) => b.at[0] - a.at[0])
    .reduce((scene, { at, lanes }) => closeGap(scene, lanes, at), scene)
}
// What reaches over a stretch in its lane keeps it open, and behind the last clip there is nothing to close. Of a film and its
// sounds the pictures count.
function closeGap(scene: Scene, lanes: ReadonlySet<string>, [from, to]: Stretch, stays?: (clip: Clip) => Clip): Scene {
  const film = filmLane(scene)
  const own = scene.tracks.filter(clip => (film && lanes.has(film) ? laneKey(clip) === film : lanes.has(laneKey(clip))))
  const open = own.some(clip => clip.start_frame < to && clip.end_frame > from)
  return open || !own.some(clip => clip.start_frame >= to) ? scene : closeUp(scene, lanes, [from, to], stays)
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
const toStart =
  ([start]: Stretch) =>
  (title: Clip) =>
    shifted(title, start - title.start_frame)
export const removeGap =
  (clip: Clip, gap: Stretch): Edit =>
  scene =>
    musicFollows(scene, closeGap(scene, new Set([laneKey(clip)]), gap, toStart(gap)))

// All gaps of a lane, else those of the film. Where there are neither films nor pictures nothing at all is seen in one.
export const closeGaps =
  (lane?: string): Edit =>
  scene => {
    const film = filmLane(scene)
    const own = lane
      ? (lanesOf(scene).find(({ id }) => id === lane)?.clips ?? [])
      : scene.tracks.filter(clip => (film ? laneKey(clip) === film : laneKind(clip) === 'picture'))
    const lanes = new Set(own.map(laneKey))
    const gaps: Stretch[] = []
    let end = Infinity
    for (const clip of [...own].sort((a, b) => a.start_frame - b.start_frame)) {
      if (clip.start_frame > end) gaps.push([end, clip.start_frame])
      end = Math.max(end === Infinity ? 0 : end, clip.end_frame)
    }
    return musicFollows(
      scene,
      gaps.reduceRight((scene, gap) => closeGap(scene, lanes, gap, toStart(gap)), scene),
    )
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
