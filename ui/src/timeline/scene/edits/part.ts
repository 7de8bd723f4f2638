// Which part of a film or photo is visible. Those that fill the picture show another part of themselves when they are
// moved, instead of leaving it.
import { boxOf, transformAt, type Size } from '../../../frames/player/transform'
import { editClips } from '../clips'
import { ratioOf } from '../opening'
import type { Clip, Edit, Look, MediaParams, Scene } from '../scene'
import type { Rect } from './apart'

export type SizeOf = (clip: Clip) => Size | undefined // the size of a clip's film or picture

const formOf = (film: Size | undefined) => (film?.width && film.height ? film.width / film.height : undefined)
export const boxIn = (scene: Size, clip: Clip, film: Size | undefined) => boxOf(clip, scene, formOf(film))

// Returns the size before scaling, without empty parts of the box.
export function sizeIn(scene: Size, clip: Clip, film: Size | undefined): Size {
  const ratio = formOf(film)
  const box = boxIn(scene, clip, film)
  if (!ratio || (clip.params as MediaParams).fit === 'cover') return box
  return { width: Math.min(box.width, box.height * ratio), height: Math.min(box.height, box.width / ratio) }
}

// The part of a picture that its crop leaves visible: its size, and the distance of its centre from that of the box.
export interface Part extends Size {
  x: number
  y: number
}
export function partOf({ look = {} }: Clip, box: Size, film: Size): Part {
  const along = (side: keyof Size, from = 0, to = 0) => {
    const edge = (box[side] - film[side]) / 2
    const [start, end] = [Math.max(edge, (box[side] * from) / 100), Math.max(edge, (box[side] * to) / 100)]
    return { size: Math.max(1, box[side] - start - end), off: (start - end) / 2 }
  }
  const [across, down] = [along('width', look.cropL, look.cropR), along('height', look.cropT, look.cropB)]
  return { width: across.size, height: down.size, x: across.off, y: down.off }
}

// The crop is stored in per cent of the box, but the user crops the picture in it.
export type CropSide = keyof Look & `crop${string}`
function emptyAt(side: CropSide, clip: Clip, scene: Size, film: Size | undefined): number {
  const along = side === 'cropL' || side === 'cropR' ? 'width' : 'height'
  return 50 * (1 - sizeIn(scene, clip, film)[along] / boxIn(scene, clip, film)[along])
}
export function cropOf(side: CropSide, clip: Clip, scene: Size, film: Size | undefined): number {
  const empty = emptyAt(side, clip, scene, film)
  return (Math.max(0, (clip.look?.[side] ?? 0) - empty) * 100) / (100 - 2 * empty)
}
function cropped(clip: Clip, side: CropSide, part: number, scene: Size, film: Size | undefined): Clip {
  const empty = emptyAt(side, clip, scene, film)
  return { ...clip, look: { ...clip.look, [side]: part && empty + (part * (100 - 2 * empty)) / 100 } }
}
export const setCrop =
  (ids: readonly string[], side: CropSide, part: number, sizeOf: SizeOf): Edit =>
  scene =>
    editClips(scene, ids, clip => cropped(clip, side, part, scene, sizeOf(clip)))

// In another film or with another fit, a picture lies elsewhere in its box. The same part of it stays cropped.
export function cropLike(old: Clip, next: Clip, from: Size, to: Size, film: Size | undefined): Clip {
  if (old.kind !== 'media') return next
  const sides = (['cropL', 'cropR', 'cropT', 'cropB'] as const).filter(side => old.look?.[side])
  return sides.reduce((clip, side) => cropped(clip, side, cropOf(side, old, from, film), to, film), next)
}
export const setSize =
  (size: Size, sizeOf: SizeOf): Edit =>
  scene => ({
    ...scene,
    ...size,
    aspect_ratio: ratioOf(size.width, size.height),
    tracks: scene.tracks.map(clip => cropLike(clip, clip, scene, size, sizeOf(clip))),
  })

// Returns where a film or picture is visible, by default in the middle of its time. Its box may be larger.
export function visibleRect(
  clip: Clip,
  scene: Size,
  film: Size | undefined,
  frame = (clip.start_frame + clip.end_frame) / 2,
): Rect {
  const at = transformAt(clip, frame)
  const part = partOf(clip, boxIn(scene, clip, film), sizeIn(scene, clip, film))
  const [x, y] = [scene.width / 2 + at.x + part.x * at.scaleX, scene.height / 2 + at.y + part.y * at.scaleY]
  const [half, tall] = [Math.abs(part.width * at.scaleX) / 2, Math.abs(part.height * at.scaleY) / 2]
  return { left: x - half, right: x + half, top: y - tall, bottom: y + tall }
}

export const keyTimes = ({ start_frame, keyframes }: Clip) => [start_frame, ...keyframes.map(({ frame }) => frame)]

// Whether a film or picture reaches from edge to edge all the time. A narrow gap is an oversight.
export function fills(clip: Clip, scene: Size, film: Size | undefined): boolean {
  const { cropL, cropR, cropT, cropB, radius } = clip.look ?? {}
  if (clip.kind !== 'media' || cropL || cropR || cropT || cropB || radius) return false
  const [across, down] = [scene.width * 0.025, scene.height * 0.025]
  return keyTimes(clip).every(frame => {
    const { rotation, anchorX, anchorY } = transformAt(clip, frame)
    const { left, right, top, bottom } = visibleRect(clip, scene, film, frame)
    return (
      !rotation &&
      anchorX === 0.5 &&
      anchorY === 0.5 &&
      Math.max(left, scene.width - right) <= across &&
      Math.max(top, scene.height - bottom) <= down
    )
  })
}

// Lets clips that cover the picture show their other parts when they are moved. They look the same until then.
export const showWhole =
  (ids: readonly string[], sizeOf: SizeOf): Edit =>
  scene =>
    editClips(scene, ids, clip => {
      const { fit, whole } = clip.params as MediaParams
      if (fit !== 'cover' || whole || !fills(clip, scene, sizeOf(clip))) return clip
      return { ...clip, params: { ...clip.params, whole: true } }
    })

// Fits a clip that fills the picture into another size. It still fills that, no larger than necessary, and shows the same
// part of itself as far as its edges allow.
export function refilled(clip: Clip, from: Size, to: Size, film: Size | undefined, fit: 'cover' | 'contain'): Clip {
  const { widthPct: _, heightPct: __, ...transform } = clip.transform ?? {}
  const all: Clip = { ...clip, params: { ...clip.params, whole: true } }
  const old = sizeIn(from, all, film)
  const next = sizeIn(to, { ...all, transform: null, params: { ...all.params, fit } }, film)
  const scales = keyTimes(clip).map(frame => {
    const { scaleX, scaleY } = transformAt(clip, frame)
    return { x: Math.abs(scaleX), y: Math.abs(scaleY) }
  })
  const zoomOf = ({ x, y }: { x: number; y: number }) =>
    Math.min((old.width * x) / from.width, (old.height * y) / from.height)
  const least = scales.reduce((a, b) => (zoomOf(b) < zoomOf(a) ? b : a))
  const zoom = zoomOf(least) < 1.025 ? 1 : zoomOf(least)
  const fitting = [to.width / (next.width * least.x), to.height / (next.height * least.y)]
  const by = zoom * (fit === 'cover' ? Math.max(...fitting) : Math.min(...fitting))

  const scaled = (value: number) => Math.round(value * by * 1e4) / 1e4
  const placed = (prop: 'x' | 'y', value: number, scale: number) => {
    const side = prop === 'x' ? 'width' : 'height'
    // On a blurred background, a zoom still aims at the same detail.
    const seen = Math.min(to[side], (next[side] * by * least[prop]) / zoom)
    const most = Math.max(0, Math.floor((next[side] * by * scale - seen) / 2))
    const wanted = (value * next[side] * by) / old[side]
    return Math.round(Math.max(-most, Math.min(most, wanted))) || 0
  }
  const keyframes = clip.keyframes.map(key => {
    if (key.prop.startsWith('scale')) return { ...key, value: scaled(key.value) }
    if (key.prop !== 'x' && key.prop !== 'y') return key
    const { scaleX, scaleY } = transformAt(clip, key.frame)
    return { ...key, value: placed(key.prop, key.value, Math.abs(key.prop === 'x' ? scaleX : scaleY)) }
  })
  const { x = 0, y = 0, scaleX = 1, scaleY = 1 } = transform
  const place = {
    x: placed('x', x, least.x),
    y: placed('y', y, least.y),
    scaleX: scaled(scaleX),
    scaleY: scaled(scaleY),
  }
  const isMoved = place.x || place.y || keyframes.some(({ prop, value }) => (prop === 'x' || prop === 'y') && value)
  const { whole: ___, ...params } = clip.params
  return {
    ...clip,
    keyframes,
    transform: clip.transform && { ...transform, ...place },
    params: { ...params, fit, ...(isMoved && fit === 'cover' && { whole: true }) },
  }
}

// Chooses how films and pictures lie in their boxes. One that was enlarged until it filled the picture isn't enlarged
// again. If all of it is to be seen, it can't stay where another part was chosen.
export const setFit =
  (ids: readonly string[], fit: 'cover' | 'contain', sizeOf: SizeOf): Edit =>
  scene =>
    editClips(scene, ids, clip => {
      if (clip.kind !== 'media') return clip
      const { whole, ...params } = clip.params
      if (fit === 'cover' && params.fit !== 'cover' && fills(clip, scene, sizeOf(clip)))
        return refilled(clip, scene, scene, sizeOf(clip), fit)
      const fitted =
        !whole || fit === 'cover'
          ? { ...clip, params: { ...clip.params, fit } }
          : {
              ...clip,
              params: { ...params, fit },
              transform: { ...clip.transform, x: 0, y: 0 },
              keyframes: clip.keyframes.filter(({ prop }) => prop !== 'x' && prop !== 'y'),
            }
      return cropLike(clip, fitted, scene, scene, sizeOf(clip))
    })

// Returns where a clip is that shows a part of itself, or null if it has no other.
export function wholeRect(clip: Clip, scene: Scene, film: Size | undefined, frame: number): Rect | null {
  const shown = showWhole([clip.id], () => film)(scene).tracks.find(({ id }) => id === clip.id)
  if (!shown?.params.whole || shown.params.fit !== 'cover' || !fills(shown, scene, film)) return null
  const rect = visibleRect(shown, scene, film, frame)
  const isLarger = rect.right - rect.left > scene.width + 1 || rect.bottom - rect.top > scene.height + 1
  return isLarger ? rect : null
}
