// Finds what is hidden by a film or picture above it. During playback, films that can't be seen aren't shown, to save
// processor time.
import type { Look, Scene } from '../../timeline/scene/scene'
import type { Seen } from './order'
import type { Media } from './protocol'
import { transformAt } from './transform'

const isWhole = ({ cropL, cropT, cropR, cropB, radius }: Partial<Look> = {}) =>
  [cropL, cropT, cropR, cropB, radius].every(value => !value)

// Whether a film or picture hides everything below it, apart from a transition. Clips with keys don't count, since they may
// move or become transparent at any time.
export function hides({ clip, fade }: Seen, frame: number, scene: Scene, media: Record<string, Media>): boolean {
  const { kind, params, look, keyframes } = clip,
    { solid, missing, ratio } = media[params?.media_id as string] ?? {}
  if (kind !== 'media' || !solid || missing || fade < 1 || !isWhole(look)) return false
  if (keyframes?.some(({ prop }) => prop !== 'volume')) return false
  const at = transformAt(clip, frame),
    width = (scene.width * at.widthPct) / 100,
    height = (scene.height * at.heightPct) / 100
  return (
    at.opacity >= 1 &&
    at.blendMode === 'normal' &&
    (!ratio || params.fit === 'cover' || Math.abs(width / ratio - height) < 1) &&
    Math.min(at.widthPct, at.heightPct) >= 100 &&
    Math.min(at.scaleX, at.scaleY) >= 1 &&
    !at.x &&
    !at.y &&
    !at.rotation
  )
}

export function withoutCovered(seen: Seen[], frame: number, scene: Scene, media: Record<string, Media>): Seen[] {
  const isFilm = ({ clip }: Seen) => media[clip.params?.media_id as string]?.kind === 'video'
  // Cameras can shift layers, so that covered ones become visible.
  if (seen.filter(isFilm).length < 2 || seen.some(({ clip }) => clip.kind === 'camera')) return seen
  const covers = (one: Seen) => !one.cut && hides(one, frame, scene, media),
    under = Math.max(0, ...seen.filter(covers).map(({ height }) => height))
  return seen.filter(one => one.height >= under || !isFilm(one))
}
