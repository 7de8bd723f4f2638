// Puts a brand's logo in a corner of the film, as a clip above all others that lasts as long as the film.
import { newClip } from '../timeline/scene/edits/media'
import type { Clip, Scene } from '../timeline/scene/scene'

export type Corner = 'left-top' | 'right-top' | 'left-bottom' | 'right-bottom'
export interface Logo {
  media_id: string
  width: number
  height: number
}

export const usualSize = 14 // % of the shorter side
const layer = 80 // only cameras are above it

export const isLogo = (clip: Clip) => clip.params.brand_logo !== undefined
export const logoCorner = ({ tracks }: Scene): Corner | undefined =>
  tracks.find(isLogo)?.params.brand_logo as Corner | undefined
export const logoSizeIn = ({ tracks }: Scene): number =>
  (tracks.find(isLogo)?.params.logo_size as number | undefined) ?? usualSize

// Films that show a logo themselves, such as those from templates, have no room for another one in a corner.
const endings = new Set(['logo', 'ticket-stub', 'postcard-back'])
export const showsLogo = ({ tracks }: Scene) => tracks.some(({ module_id }) => endings.has(module_id))
export const usualCorner = (scene: Scene): Corner | 'none' =>
  logoCorner(scene) ?? (showsLogo(scene) ? 'none' : 'right-top')

// Sizes wide and tall logos so that they look as large as square ones.
export function logoSize(logo: Pick<Logo, 'width' | 'height'>, size: number): [wide: number, high: number] {
  const form = Math.min(6, Math.max(1 / 3, logo.width / logo.height || 1))
  return [size * Math.sqrt(form), size / Math.sqrt(form)]
}
// On tall pictures, this leaves room at the edges for controls that phones show there.
export function logoPlace(
  { width, height }: Scene,
  logo: Pick<Logo, 'width' | 'height'>,
  corner: Corner,
  size: number,
) {
  const unit = Math.min(width, height) / 100
  const [wide, high] = logoSize(logo, size * unit)
  const tall = height > width * 1.1
  const [side, top, bottom] = tall ? [7, 12, 18] : [7, 7, 7]
  const [across, down] = corner.split('-')
  const x = width / 2 - side * unit - wide / 2
  return {
    x: Math.round(across === 'left' ? -x : x),
    y: Math.round(down === 'top' ? top * unit + high / 2 - height / 2 : height / 2 - bottom * unit - high / 2),
    widthPct: (wide / width) * 100,
    heightPct: (high / height) * 100,
  }
}

// If `logo` is null, the existing picture is kept. If `corner` is undefined, so is its position.
export function withLogo(scene: Scene, logo: Logo | null, corner?: Corner | 'none', size?: number): Scene {
  const old = scene.tracks.find(isLogo)
  const others = scene.tracks.filter(clip => !isLogo(clip))
  const tracks = logo ? others.map(clip => named(clip, logo)) : others
  if (corner === 'none') return { ...scene, tracks }
  const at = corner ?? logoCorner(scene)
  const media_id = logo?.media_id ?? (old?.params.media_id as string | undefined)
  if (!at || !media_id) return { ...scene, tracks: old ? [...tracks, old] : tracks }
  const form = logo ?? (old!.params.logo_form as { width: number; height: number })
  const large = size ?? logoSizeIn(scene)
  const was = old?.params.logo_form as Logo | undefined
  const same = old?.params.brand_logo === at && old.params.logo_size === large
  // A logo of the same form stays where it was moved by hand.
  const stays = same && was!.width * form.height === was!.height * form.width
  const clip: Clip = {
    ...(old ?? newClip('media', 'media', '로고', 0, scene.total_frames)),
    layer: old?.layer ?? layer,
    transform: { ...old?.transform, ...(!stays && logoPlace(scene, form, at, large)) },
    params: {
      ...old?.params,
      media_id,
      brand_logo: at,
      logo_size: large,
      logo_form: { width: form.width, height: form.height },
    },
  }
  return { ...scene, tracks: [...tracks, clip] }
}
// Makes modules that show a logo show this one.
const named = (clip: Clip, { media_id }: Logo): Clip =>
  clip.module_id === 'logo' && !clip.locked ? { ...clip, params: { ...clip.params, logo: media_id } } : clip
