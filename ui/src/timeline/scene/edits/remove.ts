// Clips that go, and gaps.
import { linkedWith } from '../clips'
import { laneKey, lanesOf } from '../lanes'
import type { Clip, Edit, Scene } from '../scene'
import { ripple, shift } from './shift'

export const remove =
  (ids: readonly string[], { ripple: follows = false } = {}): Edit =>
  scene => {
    const wanted = new Set(linkedWith(scene, ids))
    const gone = scene.tracks.filter(clip => wanted.has(clip.id) && !clip.locked)
    if (!gone.length) return scene
    const left = { ...scene, tracks: scene.tracks.filter(clip => !gone.includes(clip)) }
    return follows ? closed(left, gone) : left
  }
// All that shows a file or plays it, but not what the user has linked to that: it may have other files.
export const removeFile =
  (media_id: string): Edit =>
  scene => {
    const tracks = scene.tracks.filter(clip => clip.locked || clip.params.media_id !== media_id)
    return tracks.length === scene.tracks.length ? scene : { ...scene, tracks }
  }
// Stretches that were taken out close up, the last one first. What reaches over a stretch in its lane keeps it open.
function closed(scene: Scene, gone: readonly Clip[]): Scene {
  const stretches = new Map<string, { from: number; to: number; lanes: Set<string> }>()
  for (const clip of gone) {
    const key = `${clip.start_frame} ${clip.end_frame}`
    const stretch = stretches.get(key) ?? { from: clip.start_frame, to: clip.end_frame, lanes: new Set() }
    stretches.set(key, stretch)
    stretch.lanes.add(laneKey(clip))
  }
  return [...stretches.values()]
    .sort((a, b) => b.from - a.from)
    .reduce((scene, { from, to, lanes }) => closeGap(scene, lanes, from, to), scene)
}
function closeGap(scene: Scene, lanes: ReadonlySet<string>, from: number, to: number): Scene {
  const open = scene.tracks.some(clip => lanes.has(laneKey(clip)) && clip.start_frame < to && clip.end_frame > from)
  return open ? scene : ripple(scene, lanes, to, from - to)
}

// The empty stretch of a lane at a frame; none behind its last clip.
export function gapAt(clips: readonly Clip[], frame: number): [number, number] | null {
  if (clips.some(clip => clip.start_frame <= frame && frame < clip.end_frame)) return null
  const next = Math.min(...clips.filter(clip => clip.start_frame > frame).map(clip => clip.start_frame))
  return next === Infinity
    ? null
    : [Math.max(0, ...clips.filter(clip => clip.end_frame <= frame).map(clip => clip.end_frame)), next]
}
export const removeGap =
  (clip: Clip, [from, to]: readonly [number, number]): Edit =>
  scene =>
    closeGap(scene, new Set([laneKey(clip)]), from, to)

// Clips of a lane, or of all, follow each other. Sounds that are linked go with their pictures and never alone.
export const closeGaps =
  (lane?: string): Edit =>
  scene => {
    const lanes = lanesOf(scene).filter(({ id, kind }) => (lane ? id === lane : kind !== 'caption'))
    const moved = new Set<string>()
    return lanes
      .sort((a, b) => Number(a.kind === 'sound') - Number(b.kind === 'sound'))
      .reduce((scene, { clips }) => {
        const now = new Map(scene.tracks.map(clip => [clip.id, clip]))
        const own = clips.map(({ id }) => now.get(id)!)
        let end = own[0]!.start_frame
        const moves = new Map<string, number>()
        for (const clip of own) {
          const fixed = clip.locked || moved.has(clip.id) || (clip.kind === 'audio' && clip.link_id && !lane)
          const by = fixed ? 0 : Math.min(0, end - clip.start_frame)
          if (by) moves.set(clip.id, by)
          end = clip.end_frame + by
        }
        linkedWith(scene, [...moves.keys()]).forEach(id => moved.add(id))
        return shift(scene, moves)
      }, scene)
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
    return shift(scene, moves)
  }
