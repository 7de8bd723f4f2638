// Finds films that are covered by another film. During playback they aren't shown, to save processor time.
import type { Clip, Look, Scene } from '../../timeline/scene/scene'
import type { Seen } from './order'
import type { Media } from './protocol'
import { transformAt } from './transform'

const isWhole = ({ cropL, cropT, cropR, cropB, radius, blur }: Partial<Look> = {}) =>
  [cropL, cropT, cropR, cropB, radius, blur].every(value => !value)

// Whether a film or picture reaches all edges of the frame. If its proportions aren't known, it is assumed to.
export function fills(clip: Clip, frame: number, scene: Scene, media: Record<string, Media>): boolean {
  if (clip.kind !== 'media') return false
  const { ratio } = media[clip.params?.media_id as string] ?? {},
    at = transformAt(clip, frame),
    width = (scene.width * at.widthPct) / 100,
    height = (scene.height * at.heightPct) / 100
  return (
    (!ratio || clip.params?.fit === 'cover' || Math.abs(width / ratio - height) < 1) &&
    Math.min(at.widthPct, at.heightPct) >= 100 &&
    Math.min(at.scaleX, at.scaleY) >= 1 &&
    !at.x &&
    !at.y &&
    !at.rotation
  )
}

// Whether a clip hides everything below it. Clips with keys don't count, since they may become transparent at any time.
function covers({ clip, cut }: Seen, frame: number, scene: Scene, media: Record<string, Media>): boolean {
  const { start_frame, end_frame, fade_in = 0, fade_out = 0, params, look, keyframes } = clip
  if (!media[params?.media_id as string]?.solid || cut || keyframes?.length || !isWhole(look)) return false
  if (frame < start_frame + fade_in || frame >= end_frame - fade_out) return false
  const { opacity, blendMode } = transformAt(clip, frame)
  return opacity >= 1 && blendMode === 'normal' && fills(clip, frame, scene, media)
}

export function withoutCovered(seen: Seen[], frame: number, scene: Scene, media: Record<string, Media>): Seen[] {
  const isFilm = ({ clip }: Seen) => media[clip.params?.media_id as string]?.kind === 'video'
  // Cameras can shift layers, so that covered ones become visible.
  if (seen.filter(isFilm).length < 2 || seen.some(({ clip }) => clip.kind === 'camera')) return seen
  const under = Math.max(0, ...seen.filter(one => covers(one, frame, scene, media)).map(({ height }) => height))
  return seen.filter(one => one.height >= under || !isFilm(one))
}
