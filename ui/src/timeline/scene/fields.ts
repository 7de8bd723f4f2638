// Reads and changes the values of a clip that the inspector shows at the playhead. Values with keys get one there, and
// all others change for the whole clip.
import { transformAt } from '../../frames/player/transform'
import type { Field } from '../../frames/player/protocol'
import { inTurn } from './clips'
import { setPlace } from './edits/transform'
import { setParams } from './edits/values'
import { keyedField, keyedPlace, keyNear, moduleModel, ownVolume, writeKeys, type Keyed, type ValueKey } from './keyed'
import type { TimelineModule } from './modules'
import type { Clip, Edit, Key } from './scene'

export type Value = string | number | boolean
export interface ShownValue {
  keyed: Keyed
  now: Value
  here: boolean // whether there is a key at the playhead
}

const hex = (value: number) => `#${value.toString(16).padStart(6, '0').toUpperCase()}`

export function fieldOf(
  clip: Clip,
  module: TimelineModule | undefined,
  field: Field,
  frame: number,
  fps: number,
): ShownValue {
  const keyed = keyedField(clip, module, field, fps)
  const still = clip.params[field.key] ?? module?.default_params[field.key] ?? field.default_value ?? ''
  return { keyed, now: keyed.keys.length ? told(keyed, frame) : (still as Value), here: !!keyNear(keyed.keys, frame) }
}
function told({ keys, unit }: Keyed, frame: number): Value {
  if (unit === 'number') return moduleModel.valueAt(keys, frame)
  const key = keys.findLast(({ time }) => time <= frame) ?? keys[0]!
  return unit === 'color' ? (keyNear(keys, frame) ? hex(key.value) : mixed(keys, frame)) : (key.data ?? key.value)
}
function mixed(keys: ValueKey[], frame: number): string {
  const part = (bit: number) =>
    Math.round(
      moduleModel.valueAt(
        keys.map(key => ({ ...key, value: (key.value >> bit) & 255 })),
        frame,
      ),
    ) << bit
  return hex(part(16) | part(8) | part(0))
}

const keyFor = ({ unit }: Keyed, time: number, value: Value): ValueKey => {
  if (unit === 'color') return { time, value: parseInt(`${value}`.slice(1, 7), 16) || 0, data: `${value}` }
  if (typeof value === 'boolean') return { time, value: Number(value), data: value }
  return typeof value === 'number' ? { time, value } : { time, value: 0, data: value }
}
// A new key takes over the curve of the key before it, and an existing one keeps its own.
const put = (clip: Clip, keyed: Keyed, frame: number, value: Value): Edit => {
  const old = keyNear(keyed.keys, frame) ?? keyed.keys.findLast(({ time }) => time < frame)
  const { bezier, ease } = old ?? {}
  const key = { ...keyFor(keyed, frame, value), ...(bezier && { bezier }), ...(ease && { ease }) }
  return writeKeys(clip.id, keyed, [...keyed.keys.filter(key => key !== keyNear(keyed.keys, frame)), key])
}
export const setField = (clip: Clip, { keyed }: ShownValue, frame: number, value: Value): Edit =>
  keyed.keys.length ? put(clip, keyed, frame, value) : setParams([clip.id], { [keyed.prop]: value })

// When the last key is removed, the value stays as it is.
export function toggleKey(clip: Clip, { keyed, now, here }: ShownValue, frame: number): Edit {
  if (!here) return put(clip, keyed, frame, now)
  const left = keyed.keys.filter(key => key !== keyNear(keyed.keys, frame))
  const without = writeKeys(clip.id, keyed, left)
  if (left.length) return without
  return scene => setStill(clip, keyed, now)(without(scene))
}
// Some values are a pair for the user, such as X and Y. Their keys are added and removed together.
export const isKeyed = (all: readonly ShownValue[]) => all.every(({ here }) => here)
export const toggleKeys = (clip: Clip, all: readonly ShownValue[], frame: number): Edit =>
  inTurn(all.filter(({ here }) => here === isKeyed(all)).map(shown => toggleKey(clip, shown, frame)))
export const clearKeys = (clip: Clip, all: readonly ShownValue[]): Edit =>
  inTurn(all.flatMap(({ keyed, now }) => [writeKeys(clip.id, keyed, []), setStill(clip, keyed, now)]))
const setStill = (clip: Clip, { id, prop }: Keyed, value: Value): Edit =>
  id === 'place volume'
    ? setParams([clip.id], { volume: value })
    : id.startsWith('place ')
      ? setPlace(
          clip.id,
          0,
          prop === 'scale' ? { scaleX: value as number, scaleY: value as number } : { [prop]: value },
        )
      : setParams([clip.id], { [prop]: value })

// ---- Place in the picture, and volume

export function placeOf(clip: Clip, prop: Key['prop'], frame: number): ShownValue {
  const keyed = keyedPlace(clip, prop)
  const at = transformAt(clip, frame)
  const now =
    prop === 'volume'
      ? keyed.keys.length
        ? keyedValue(keyed, frame)
        : ownVolume(clip)
      : at[prop === 'scale' ? 'scaleX' : prop]
  return { keyed, now, here: !!keyNear(keyed.keys, frame) }
}
const keyedValue = ({ keys }: Keyed, frame: number) =>
  (keys.length &&
    transformAt(
      {
        transform: null,
        keyframes: keys.map(({ time, value, bezier }) => ({ frame: time, prop: 'x', value, bezier })),
      },
      frame,
    ).x) ||
  0
export const setPlaceValue = (clip: Clip, { keyed }: ShownValue, frame: number, value: number): Edit =>
  keyed.keys.length ? put(clip, keyed, frame, value) : setStill(clip, keyed, value)

// ---- Several clips, which get the same value

export const setPlaces = (clips: readonly Clip[], prop: Key['prop'], frame: number, value: number): Edit =>
  inTurn(clips.map(clip => setPlaceValue(clip, placeOf(clip, prop, frame), frame, value)))
