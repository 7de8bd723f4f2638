// A clip's own time. An earlier piece of it may have been cut off: then it goes on where that ended.
import type { Clip } from '../../timeline/scene/scene'

export interface Moment {
  at: number // frames since its module began
  span: number // frames that its module has
  progress: number // 0 to 1
  seconds: number
}

export const spanOf = ({ source_span, start_frame, end_frame }: Clip, fps: number) =>
  source_span ? source_span * fps : Math.max(1, end_frame - start_frame)

// Within a transition a clip is also seen before it begins and when it has ended: then it stands.
export function momentOf(clip: Clip, frame: number, fps: number): Moment {
  const last = Math.max(0, clip.end_frame - clip.start_frame - 1 + (frame % 1)),
    here = Math.min(Math.max(frame - clip.start_frame, 0), last),
    at = Math.round((here + (clip.source_offset ?? 0) * fps) * 1e4) / 1e4,
    span = spanOf(clip, fps)
  return { at, span, progress: Math.min(1, at / span), seconds: at / fps }
}
