// Films under another film. While the scene plays they needn't be shown, which leaves the processor to those that are seen.
import type { Look, Scene } from '../../timeline/scene/scene'
import type { Seen } from './order'
import type { Media } from './protocol'
import { transformAt } from './transform'

const isWhole = ({ cropL, cropT, cropR, cropB, radius, blur }: Partial<Look> = {}) =>
  [cropL, cropT, cropR, cropB, radius, blur].every(value => !value)

// Whether nothing can be seen of what lies below. What has keys may let it through at any time.
function covers({ clip, cut }: Seen, frame: number, scene: Scene, media: Record<string, Media>): boolean {
  const { start_frame, end_frame, fade_in = 0, fade_out = 0, params, look, keyframes } = clip,
    { ratio } = media[params?.media_id as string] ?? {}
  if (clip.kind !== 'media' || !ratio || cut || keyframes?.length || !isWhole(look)) return false
  if (frame < start_frame + fade_in || frame >= end_frame - fade_out) return false
  const at = transformAt(clip, frame),
    width = (scene.width * at.widthPct) / 100,
    height = (scene.height * at.heightPct) / 100
  return (
    (params?.fit === 'cover' || Math.abs(width / ratio - height) < 1) &&
    Math.min(at.widthPct, at.heightPct) >= 100 &&
    Math.min(at.scaleX, at.scaleY) >= 1 &&
    !at.x &&
    !at.y &&
    !at.rotation &&
    at.opacity >= 1 &&
    at.blendMode === 'normal'
  )
}

export function withoutCovered(seen: Seen[], frame: number, scene: Scene, media: Record<string, Media>): Seen[] {
  const isFilm = ({ clip }: Seen) => media[clip.params?.media_id as string]?.kind === 'video'
  // Cameras move layers apart.
  if (seen.filter(isFilm).length < 2 || seen.some(({ clip }) => clip.kind === 'camera')) return seen
  const under = Math.max(0, ...seen.filter(one => covers(one, frame, scene, media)).map(({ height }) => height))
  return seen.filter(one => one.height >= under || !isFilm(one))
}
