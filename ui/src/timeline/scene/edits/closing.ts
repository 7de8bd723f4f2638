// Removes stretches of time from the film.
import type { Stretch } from '../../transcript/words'
import type { Clip, Scene } from '../scene'
import { withEnds } from './source'

// Sorts stretches and joins those that touch or overlap.
export function joined(stretches: readonly Stretch[]): Stretch[] {
  const all: Stretch[] = []
  for (const [from, to] of [...stretches].sort((a, b) => a[0] - b[0])) {
    const last = all.at(-1)
    if (last && from <= last[1]) last[1] = Math.max(last[1], to)
    else all.push([from, to])
  }
  return all
}

// Returns where a frame is after the stretches have been removed.
export const closing = (stretches: readonly Stretch[]) => (frame: number) =>
  stretches.reduce((at, [from, to]) => at - Math.max(0, Math.min(frame, to) - from), frame)

// Shortens a clip by the stretches that it covers. If it begins within one, its beginning is cut off. Returns null if
// nothing is left.
export function shortened(clip: Clip, stretches: readonly Stretch[], fps: number): Clip | null {
  const at = closing(stretches)
  const within = stretches.find(([from, to]) => from <= clip.start_frame && clip.start_frame < to)
  const start = within ? Math.min(within[1], clip.end_frame) : clip.start_frame
  const length = at(clip.end_frame) - at(clip.start_frame)
  if (length <= 0) return null
  if (length === clip.end_frame - clip.start_frame && at(clip.start_frame) === clip.start_frame) return clip
  const next = withEnds(clip, start, start + length, fps)
  const moved = { ...next, start_frame: at(clip.start_frame), end_frame: at(clip.end_frame) }
  const keys = new Map(clip.keyframes.map(key => [`${key.prop} ${at(key.frame)}`, { ...key, frame: at(key.frame) }]))
  if (keys.size) moved.keyframes = [...keys.values()]
  if (clip.clip_markers) moved.clip_markers = clip.clip_markers.map(mark => ({ ...mark, frame: at(mark.frame) }))
  return moved
}

// Moves what isn't in any lane: markers and the sections of the storyboard.
export const marksMoved = ({ markers, screens }: Scene, at: (frame: number) => number): Partial<Scene> => ({
  ...(markers && { markers: markers.map(mark => ({ ...mark, frame: at(mark.frame) })) }),
  screens: screens
    .map(screen => ({ ...screen, start_frame: at(screen.start_frame), end_frame: at(screen.end_frame) }))
    .filter(screen => screen.end_frame > screen.start_frame),
})
