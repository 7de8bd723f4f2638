// A clip's own time. If an earlier part of the clip was cut off, its time starts where that part ended.
import type { Clip } from '../../timeline/scene/scene'

export interface Moment {
  at: number // frames since the module began
  span: number // the module's length in frames
  progress: number // 0 to 1
  seconds: number
}

export const spanOf = ({ source_span, start_frame, end_frame }: Clip, fps: number) =>
  source_span ? source_span * fps : Math.max(1, end_frame - start_frame)

// During transitions, a clip is also visible before its start and after its end. Its first or last frame is shown then.
export function momentOf(clip: Clip, frame: number, fps: number): Moment {
  const last = Math.max(0, clip.end_frame - clip.start_frame - 1 + (frame % 1)),
    here = Math.min(Math.max(frame - clip.start_frame, 0), last),
    at = Math.round((here + (clip.source_offset ?? 0) * fps) * 1e4) / 1e4,
    span = spanOf(clip, fps)
  return { at, span, progress: Math.min(1, at / span), seconds: at / fps }
}
