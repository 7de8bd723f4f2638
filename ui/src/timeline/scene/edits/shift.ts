// Moves a clip in time.
import type { Clip } from '../scene'

// Keys and markers have positions in the scene's time, so they move with the clip.
export function shifted(clip: Clip, by: number): Clip {
  if (!by) return clip
  const next = {
    ...clip,
    start_frame: clip.start_frame + by,
    end_frame: clip.end_frame + by,
  }
  if (clip.keyframes.length)
    next.keyframes = clip.keyframes.map(key => ({
      ...key,
      frame: key.frame + by,
    }))
  if (clip.clip_markers)
    next.clip_markers = clip.clip_markers.map(mark => ({
      ...mark,
      frame: mark.frame + by,
    }))
  return next
}
