// The place of a clip in the picture. Values with keys get one at the playhead, and all others change for the whole
// clip.
import { transformAt } from '../../../frames/player/transform'
import type { Placement } from '../../../kit/picture/geometry'
import type { Clip, Edit, Scene, Transform } from '../scene'
import { keysOf, putKey, type Prop } from './keys'
import { setTransform } from './values'

export type Place = Pick<Transform, 'x' | 'y' | 'scaleX' | 'scaleY' | 'rotation' | 'opacity' | 'anchorX' | 'anchorY'>
const keyed = ['x', 'y', 'scaleX', 'scaleY', 'rotation', 'opacity'] as const satisfies Prop[]

export const setPlace =
  (id: string, frame: number, change: Partial<Place>): Edit =>
  scene => {
    const clip = scene.tracks.find(clip => clip.id === id)
    if (!clip) return scene
    const { anchorX, anchorY } = change
    const still: Partial<Transform> = {
      ...(anchorX !== undefined && { anchorX }),
      ...(anchorY !== undefined && { anchorY }),
    }
    const edits: Edit[] = []
    const both = keysOf(clip, 'scale').length > 0
    if (both && (change.scaleX ?? change.scaleY) !== undefined)
      edits.push(putKey(id, 'scale', frame, (change.scaleX ?? change.scaleY)!))
    for (const prop of keyed) {
      const value = change[prop]
      if (value === undefined || (both && (prop === 'scaleX' || prop === 'scaleY'))) continue
      if (keysOf(clip, prop).length) edits.push(putKey(id, prop, frame, value))
      else still[prop] = value
    }
    if (Object.keys(still).length) edits.push(setTransform([id], still))
    return edits.reduce((scene, edit) => edit(scene), scene)
  }

// Describes how a clip is placed in the scene, with the top left corner of its box as the origin of its pixels.
const boxOf = ({ transform }: Clip, { width, height }: Scene): [number, number] => [
  (width * (transform?.widthPct ?? 100)) / 100,
  (height * (transform?.heightPct ?? 100)) / 100,
]
export function placementOf(clip: Clip, frame: number, scene: Scene): Placement {
  const at = transformAt(clip, frame)
  const [width, height] = boxOf(clip, scene)
  return {
    x: scene.width / 2 + at.x + (at.anchorX - 0.5) * width,
    y: scene.height / 2 + at.y + (at.anchorY - 0.5) * height,
    scaleX: at.scaleX,
    scaleY: at.scaleY,
    rotation: at.rotation,
    anchorX: at.anchorX * width,
    anchorY: at.anchorY * height,
  }
}
// Converts the result of a drag into the clip's own values.
export function placeFrom(placement: Placement, clip: Clip, scene: Scene): Partial<Place> {
  const [width, height] = boxOf(clip, scene)
  const round = (value: number, by: number) => Math.round(value * by) / by
  return {
    x: round(placement.x - scene.width / 2 - placement.anchorX + width / 2, 10),
    y: round(placement.y - scene.height / 2 - placement.anchorY + height / 2, 10),
    scaleX: round(placement.scaleX, 1e4),
    scaleY: round(placement.scaleY, 1e4),
    rotation: round(placement.rotation, 100),
  }
}
export const changed = (before: Partial<Place>, after: Partial<Place>): Partial<Place> =>
  Object.fromEntries(Object.entries(after).filter(([name, value]) => value !== before[name as keyof Place]))
