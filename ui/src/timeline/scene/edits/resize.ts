// Makes a section longer or shorter where nothing moves in it, so that all movements stay as fast as they were. What follows
// moves along.
import type { Stretch } from '../stretches'
import { isSound, lastOf, leadOf, startOf } from '../clips'
import type { Clip, Edit, Scene, Screen } from '../scene'
import { closing, shortened } from './closing'
import { musicFollows, retimed } from './ripple'
import { clipsIn } from './sections'
import { shifted } from './shift'
import { reach, withEnds, type LengthOf } from './source'

const near = 0.25 // seconds
// Returns whether a clip is among those that end their section, perhaps a little before the others.
export const lastsIn = (scene: Scene, section: Screen, clip: Clip) =>
  clip.end_frame > Math.min(section.end_frame, lastOf(clipsIn(scene, section))) - near * scene.fps

// Returns the stretches in which nothing begins, ends or changes its movement, the longest first.
function restsIn({ tracks }: Scene, { start_frame: start, end_frame: end }: Screen): Stretch[] {
  const frames = tracks.flatMap(clip =>
    isSound(clip) ? [] : [clip.start_frame, clip.end_frame, ...clip.keyframes.map(({ frame }) => frame)],
  )
  // Keys can lie between frames.
  const changes = [...new Set([start, end, ...frames.map(Math.round)])].filter(frame => start <= frame && frame <= end)
  return changes
    .sort((a, b) => a - b)
    .slice(1)
    .map((to, at): Stretch => [changes[at]!, to])
    .sort((a, b) => b[1] - b[0] - (a[1] - a[0]))
}

// What is seen just before `from` lasts longer, films as far as their sources reach.
function drawnOut(scene: Scene, from: number, by: number, lengthOf: LengthOf): Scene {
  const { fps } = scene
  const at = (frame: number) => (frame >= from ? frame + by : frame)
  const longer = (clip: Clip, isLater: boolean): Clip => {
    if (isLater) return shifted(clip, by)
    if (clip.end_frame < from) return clip
    const end = Math.min(clip.end_frame + by, reach(clip, fps, lengthOf).end)
    const next = withEnds(clip, clip.start_frame, end, fps)
    const moved = <T extends { frame: number }>(one: T): T => ({ ...one, frame: at(one.frame) })
    return {
      ...next,
      keyframes: next.keyframes.map(moved),
      ...(next.clip_markers && { clip_markers: next.clip_markers.map(moved) }),
    }
  }
  // A film stays in time with its sound, whichever of them begins first.
  const seen = (clips: readonly Clip[]) => {
    const lead = leadOf(clips)
    const isOwn = ({ params }: Clip) => !!params.media_id && params.media_id === lead.params.media_id
    return clips.map(clip => longer(clip, (isOwn(clip) ? lead : clip).start_frame >= from))
  }
  const way = (clips: readonly Clip[]) => at(startOf(clips)) - startOf(clips)
  return retimed(scene, { at, story: [], cuts: [from], heard: way, seen })
}

export const resizeSection =
  (section: Screen, length: number, lengthOf: LengthOf): Edit =>
  scene => {
    const { fps } = scene
    const by = Math.round(length) - (section.end_frame - section.start_frame)
    const rests = restsIn(scene, section)
    if (by > 0) return drawnOut(scene, rests[0]![1], by, lengthOf)
    let left = -by
    const gone = rests
      .flatMap(([from, to]): Stretch[] => {
        const part = Math.min(left, to - from - 1)
        left -= Math.max(0, part)
        return part > 0 ? [[to - part, to]] : []
      })
      .sort((a, b) => a[0] - b[0])
    if (!gone.length) return scene
    const at = closing(gone)
    const next = retimed(scene, {
      at,
      story: [],
      cuts: gone.flat(),
      heard: clips => at(startOf(clips)) - startOf(clips),
      seen: clips => shortened(clips, gone, fps, at),
    })
    return musicFollows(scene, next, at)
  }
