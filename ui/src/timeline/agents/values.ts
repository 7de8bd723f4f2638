// Sets the values that the inspector shows for clips.
import { inTurn, isSound, linkedWith } from '../scene/clips'
import { setFit, showWhole } from '../scene/edits/part'
import { setPlace, type Place } from '../scene/edits/transform'
import { link, lockClips, setClips, setLook, setTransform } from '../scene/edits/values'
import { placeOf, setPlaceValue } from '../scene/fields'
import { refuseLocked } from '../scene/locks'
import type { Edit, Look, Scene, Transform } from '../scene/scene'
import { playhead } from '../scene/playhead.svelte'
import { reel } from '../scene/reel.svelte'

export interface Values {
  label?: string
  muted?: boolean
  locked?: boolean
  solo?: boolean
  linked?: boolean
  volume?: number
  fade_in?: number
  fade_out?: number
  fit?: 'contain' | 'cover'
  look?: Partial<Look>
  transform?: Partial<Place & Pick<Transform, 'blendMode'>>
}

// For a film, this means its sound, which is a separate clip.
const loudness =
  (ids: readonly string[], volume: number): Edit =>
  scene => {
    const linked = new Set(linkedWith(scene, ids))
    const sounds = scene.tracks.filter(clip => linked.has(clip.id) && isSound(clip))
    if (!sounds.length) throw new Error('소리가 없는 클립이에요')
    const at = playhead.frame
    return inTurn(sounds.map(clip => setPlaceValue(clip, placeOf(clip, 'volume', at), at, volume)))(scene)
  }

// Returns which of the given values have keys. As in the inspector, those only change at the playhead, which agents
// don't see.
export function keyedValues(scene: Scene, ids: readonly string[], { transform = {}, volume }: Values): string[] {
  const heard = linkedWith(scene, ids)
  const isKeyed = (name: string) =>
    scene.tracks.some(
      ({ id, keyframes }) =>
        (name === 'volume' ? heard : ids).includes(id) &&
        keyframes.some(({ prop }) => prop === name || (prop === 'scale' && name.startsWith(prop))),
    )
  return [...Object.keys(transform), ...(volume === undefined ? [] : ['volume'])].filter(isKeyed)
}

// Most edits skip locked clips. If nothing is left, agents have to hear why.
const needLoose =
  (ids: readonly string[]): Edit =>
  scene => {
    refuseLocked(
      scene,
      scene.tracks.filter(({ id }) => ids.includes(id)),
    )
    return scene
  }

export function setValues(ids: readonly string[], values: Values): Edit {
  const { label, muted, solo, locked, linked, volume, fade_in, fade_out, fit, look, transform } = values
  const plain = {
    ...(label !== undefined && { label }),
    ...(muted !== undefined && { muted }),
    ...(solo !== undefined && { solo }),
    ...(fade_in !== undefined && { fade_in }),
    ...(fade_out !== undefined && { fade_out }),
  }
  const edits: Edit[] = []
  if (Object.keys(plain).length) edits.push(setClips(ids, plain))
  if (volume !== undefined) edits.push(loudness(ids, volume))
  if (fit) edits.push(setFit(ids, fit, reel.mediaOf))
  if (look) edits.push(setLook(ids, look))
  if (transform) {
    const { blendMode, ...place } = transform
    if (place.x !== undefined || place.y !== undefined) edits.push(showWhole(ids, reel.mediaOf))
    edits.push(...ids.map(id => setPlace(id, playhead.frame, place)))
    if (blendMode) edits.push(setTransform(ids, { blendMode }))
  }
  if (linked !== undefined) edits.push(link(ids, linked))
  if (edits.length) edits.unshift(needLoose(ids))
  if (locked === false) edits.unshift(lockClips(ids, false))
  if (locked) edits.push(lockClips(ids, true))
  if (!edits.length) throw new Error('바꿀 속성을 적어 주세요')
  return inTurn(edits)
}
