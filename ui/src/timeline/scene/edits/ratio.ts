// Converts a film to another format. Modules adapt by themselves. Clips with a place of their own keep their size and
// their distance to the nearest edge. Films fill the picture or get a blurred background. Afterwards, apart.ts
// separates what overlaps.
import { isLogo, logoPlace, usualSize, type Corner } from '../../../brand/logo'
import type { Size } from '../../../frames/player/transform'
import { isSound, newId } from '../clips'
import { filmSide, maxSide, minSide } from '../limits'
import { ratioOf } from '../opening'
import type { Clip, Edit, Key, MediaParams } from '../scene'
import { boxIn, cropLike, fills, partOf, refilled, sizeIn, type Part, type SizeOf } from './part'

export type { Size, SizeOf }
export type Filling = 'auto' | 'cover' | 'blur' | 'fit'

// Accepts "4:5", which keeps the length of the film's short side, or "1080x1440".
export function sizeFor(wanted: string, scene: Size): Size | null {
  const [, wide, sign, high] = wanted.trim().match(/^(\d+(?:\.\d+)?)\s*([:x×])\s*(\d+(?:\.\d+)?)$/i) ?? []
  const [a, b] = [Number(wide), Number(high)]
  if (!sign || !(a > 0 && b > 0) || a / b > 8 || b / a > 8) return null
  if (sign !== ':')
    return Math.min(a, b) >= minSide && Math.max(a, b) <= maxSide ? { width: filmSide(a), height: filmSide(b) } : null
  const short = Math.min(scene.width, scene.height)
  return a > b
    ? { width: filmSide((short * a) / b), height: filmSide(short) }
    : { width: filmSide(short), height: filmSide((short * b) / a) }
}

// ---- Position along one axis

// Keeps the distance to an edge if that is near, and otherwise the relative position.
function centre(from: number, old: { all: number; size: number }, next: { all: number; size: number }, unit: number) {
  const [before, behind] = [from - old.size / 2, old.all - from - old.size / 2]
  const share = before + behind ? before / (before + behind) : 0.5
  if (share < 0.25) return before * unit + next.size / 2
  if (share > 0.75) return next.all - behind * unit - next.size / 2
  return (next.all - next.size) * share + next.size / 2
}

const stretchKeys = (keys: readonly Key[], across: number, down: number): Key[] =>
  keys.map(key =>
    key.prop === 'x' || key.prop === 'y' ? { ...key, value: key.value * (key.prop === 'x' ? across : down) } : key,
  )

interface Change {
  from: Size
  to: Size
  unit: number // by how much one per cent of the short side grows
}

// Converts a clip with its own box, or a picture that doesn't fill the film. `part` is the visible part of the box.
function moved(clip: Clip, box: Size, { from, to, unit }: Change, part: Part = { ...box, x: 0, y: 0 }): Clip {
  if (from.width === to.width && from.height === to.height) return clip
  const { x = 0, y = 0, scaleX = 1, scaleY = 1 } = clip.transform ?? {}
  const by = unit * Math.min(1, to.width / (part.width * scaleX * unit), to.height / (part.height * scaleY * unit))
  const at = (place: number, side: keyof Size, off: number, scale: number) => {
    const old = { all: from[side], size: part[side] * scale }
    const next = { all: to[side], size: part[side] * by * scale }
    return Math.round(centre(from[side] / 2 + place + off * scale, old, next, unit) - to[side] / 2 - off * by * scale)
  }
  return {
    ...clip,
    keyframes: stretchKeys(clip.keyframes, to.width / from.width, to.height / from.height),
    transform: {
      ...clip.transform,
      x: at(x, 'width', part.x, scaleX),
      y: at(y, 'height', part.y, scaleY),
      widthPct: ((box.width * by) / to.width) * 100,
      heightPct: ((box.height * by) / to.height) * 100,
    },
  }
}
// Converts a clip that is as large as the film.
function spread(clip: Clip, { from, to }: Change): Clip {
  const [across, down] = [to.width / from.width, to.height / from.height]
  const { x = 0, y = 0 } = clip.transform ?? {}
  if (!x && !y && !clip.keyframes.some(({ prop }) => prop === 'x' || prop === 'y')) return clip
  return {
    ...clip,
    keyframes: stretchKeys(clip.keyframes, across, down),
    transform: { ...clip.transform, x: Math.round(x * across), y: Math.round(y * down) },
  }
}

// A shape has its own size within the clip, in hundredths of the short side. One that reaches from edge to edge still does.
function filled(clip: Clip, { from, to }: Change): Clip {
  if (clip.module_id !== 'basic-shape') return clip
  const whole = (film: Size, side: keyof Size) => (100 * film[side]) / Math.min(film.width, film.height)
  const sides = (['width', 'height'] as const).flatMap(side => {
    const [size, old] = [Number(clip.params[side]), whole(from, side)]
    return size > old - 0.5 ? [[side, Math.round((10 * size * whole(to, side)) / old) / 10]] : []
  })
  return sides.length ? { ...clip, params: { ...clip.params, ...Object.fromEntries(sides) } } : clip
}

// ---- Films

const isGround = (clip: Clip) => clip.params.ground === true

const partSeen = (film: Size, { width, height }: Size) => {
  const by = film.width / film.height / (width / height)
  return Math.min(by, 1 / by)
}
// A film fills the picture only if at least half of it stays visible, or as much as before.
function fillingFor(film: Size | undefined, to: Size, wanted: Filling, before = 1): 'cover' | 'contain' | 'blur' {
  if (wanted !== 'auto') return wanted === 'fit' ? 'contain' : wanted
  if (!film?.width || !film.height) return 'cover'
  return partSeen(film, to) >= Math.min(0.5, before) ? 'cover' : 'blur'
}
// It is linked to its film, so that it always plays the same pictures. In a transition, the player changes both together.
const groundOf = (clip: Clip, layer: number, unit: number): Clip => {
  const { transition_in: _, ...rest } = clip
  return {
    ...rest,
    id: newId('media'),
    label: `${clip.label} 바탕`,
    layer,
    transform: null,
    keyframes: [],
    look: { ...clip.look, cropL: 0, cropR: 0, cropT: 0, cropB: 0, blur: Math.round(3.5 * unit), brightness: 0.72 },
    params: { ...clip.params, fit: 'cover', ground: true },
  }
}

function film(clip: Clip, change: Change, sizeOf: SizeOf, wanted: Filling, hasGround: boolean) {
  const { from, to } = change
  const { fit = 'contain' } = clip.params as MediaParams
  const size = sizeOf(clip)
  const isFull = fills(clip, from, size)
  const filling = fillingFor(size, to, wanted, isFull && size ? partSeen(size, from) : 1)
  const next = filling === 'cover' ? 'cover' : 'contain'
  if (isFull) return { clip: refilled(clip, from, to, size, next), blurred: filling === 'blur' }

  const box = boxIn(from, clip, size)
  const seen = sizeIn(from, clip, size)
  const part = partOf(clip, box, seen)
  const left = (part.width * part.height) / (seen.width * seen.height)
  const { scaleX = 1, scaleY = 1 } = clip.transform ?? {}
  const [across, down] = [seen.width * scaleX > from.width * 0.95, seen.height * scaleY > from.height * 0.95]
  // The crop is relative to the box, so the box stays.
  if ((!across && !down) || left < 0.75)
    return { clip: moved(clip, left < 1 ? box : seen, change, part), blurred: false }
  const { widthPct: _, heightPct: __, ...transform } = clip.transform ?? {}
  const shaped = spread({ ...clip, transform: clip.transform && transform }, change)
  // What was seen whole, on the film's own ground, still is.
  const isWhole = wanted === 'auto' && fit === 'contain' && !(across && down) && !hasGround
  const fitted: Clip = { ...shaped, params: { ...clip.params, fit: isWhole ? 'contain' : next } }
  return {
    clip: cropLike(clip, fitted, from, to, size),
    blurred: !isWhole && filling === 'blur',
  }
}

// ---- All

export const reshape =
  (to: Size, sizeOf: SizeOf, filling: Filling = 'auto'): Edit =>
  scene => {
    const from = { width: scene.width, height: scene.height }
    const change = { from, to, unit: Math.min(to.width, to.height) / Math.min(from.width, from.height) }
    const grounds: Clip[] = []
    const own = scene.tracks.filter(clip => !isGround(clip))
    const grounded = new Set(scene.tracks.filter(isGround).map(({ link_id }) => link_id))
    const below = Math.min(1, ...own.filter(clip => !isSound(clip)).map(({ layer }) => layer)) - 1
    const tracks = own.map(clip => {
      if (isSound(clip) || clip.kind === 'camera') return clip
      if (isLogo(clip)) {
        const { brand_logo, logo_size = usualSize, logo_form } = clip.params
        const place = logoPlace({ ...scene, ...to }, logo_form as Size, brand_logo as Corner, logo_size as number)
        return { ...clip, transform: { ...clip.transform, ...place } }
      }
      if (clip.kind === 'media') {
        const hasGround = !!clip.link_id && grounded.has(clip.link_id)
        const { clip: next, blurred } = film(clip, change, sizeOf, filling, hasGround)
        if (!blurred) return next
        const linked = { ...next, link_id: next.link_id ?? newId('link') }
        grounds.push(groundOf(linked, below, Math.min(to.width, to.height) / 100))
        return linked
      }
      const box = boxIn(from, clip, undefined)
      return box.width < from.width || box.height < from.height
        ? moved(clip, box, change)
        : filled(spread(clip, change), change)
    })
    return { ...scene, ...to, aspect_ratio: ratioOf(to.width, to.height), tracks: [...grounds, ...tracks] }
  }
