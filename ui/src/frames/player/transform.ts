// The position and look of a clip at a frame or between two frames.
import type { Bezier, Clip, Key, MediaParams, Transform } from '../../timeline/scene/scene'

const still: Transform = {
  x: 0,
  y: 0,
  widthPct: 100,
  heightPct: 100,
  scaleX: 1,
  scaleY: 1,
  rotation: 0,
  opacity: 1,
  anchorX: 0.5,
  anchorY: 0.5,
  blendMode: 'normal',
}
const usual: Bezier = [0.16, 1, 0.3, 1]

// Returns the progress of a movement after the fraction `p` of its time. The number of steps is fixed, because exported
// films and the preview must get the same result.
export function bezierAt([x1, y1, x2, y2]: Bezier, p: number): number {
  if (p <= 0 || p >= 1) return p <= 0 ? 0 : 1
  if (x1 === y1 && x2 === y2) return p
  const on = (a: number, b: number, t: number) => 3 * (1 - t) ** 2 * t * a + 3 * (1 - t) * t * t * b + t ** 3
  const slope = (t: number) => 3 * (1 - t) ** 2 * x1 + 6 * (1 - t) * t * (x2 - x1) + 3 * t * t * (1 - x2)
  let t = p
  for (let step = 0; step < 8; step++) {
    const off = on(x1, x2, t) - p
    if (Math.abs(off) < 1e-6) return on(y1, y2, t)
    if (Math.abs(slope(t)) < 1e-6) break
    t -= off / slope(t)
  }
  let low = 0,
    high = 1
  t = p
  for (let step = 0; step < 12; step++) {
    const off = on(x1, x2, t) - p
    if (Math.abs(off) < 1e-5) break
    if (off < 0) low = t
    else high = t
    t = (low + high) / 2
  }
  return on(y1, y2, t)
}

// `keys` all belong to the same property.
export function keyedAt(keys: readonly Key[], frame: number): number {
  const sorted = [...keys].sort((a, b) => a.frame - b.frame)
  const next = sorted.findIndex((key, at) => at > 0 && frame <= key.frame)
  if (frame <= sorted[0]!.frame) return sorted[0]!.value
  if (next < 0) return sorted.at(-1)!.value
  const [a, b] = [sorted[next - 1]!, sorted[next]!]
  const p = (frame - a.frame) / Math.max(1, b.frame - a.frame)
  return a.value + (b.value - a.value) * bezierAt(a.bezier ?? usual, p)
}

export interface Size {
  width: number
  height: number
}
// Returns the size of a clip's box before scaling. A film that covers its box is usually cut off there. With `whole` the box
// is as large as the film, so that moving it shows another part. `ratio` is the film's.
export function boxOf({ kind, transform, params }: Clip, scene: Size, ratio?: number): Size {
  const { widthPct = 100, heightPct = 100 } = transform ?? {},
    width = (scene.width * widthPct) / 100,
    height = (scene.height * heightPct) / 100,
    { fit, whole } = (params ?? {}) as MediaParams
  if (kind !== 'media' || fit !== 'cover' || !whole || !ratio) return { width, height }
  return { width: Math.max(width, height * ratio), height: Math.max(height, width / ratio) }
}

export function transformAt({ transform, keyframes }: Pick<Clip, 'transform' | 'keyframes'>, frame: number): Transform {
  const now: Transform = { ...still, ...transform }
  if (keyframes?.length) {
    const keyed = (prop: Key['prop']) => {
      const keys = keyframes.filter(key => key.prop === prop)
      return keys.length ? keyedAt(keys, frame) : undefined
    }
    for (const prop of ['x', 'y', 'scaleX', 'scaleY', 'rotation', 'opacity'] as const)
      now[prop] = keyed(prop) ?? now[prop]
    const scale = keyed('scale')
    if (scale !== undefined) now.scaleX = now.scaleY = scale
  }
  now.opacity = Math.min(1, Math.max(0, now.opacity))
  return now
}
