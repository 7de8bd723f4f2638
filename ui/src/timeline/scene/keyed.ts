// Gives all animated values of a clip the same form, both its place in the picture and the values of its module. Times
// are frames of the scene.
import { bezierAt } from '../../frames/player/transform'
import type { Field } from '../../frames/player/protocol'
import { numberText } from '../../kit/fields/expression'
import type { Model } from '../../kit/timeline/graph'
import { editClips, isMedia } from './clips'
import type { Bezier, Clip, KeyCurve, CurvePoint, Edit, Key, MediaParams, Motion } from './scene'
import type { TimelineModule } from './modules'

export interface ValueKey {
  time: number
  value: number // colours are numbers too
  bezier?: Bezier // for places
  ease?: CurvePoint['ease'] // for a module's values
  data?: string | boolean
}
export interface Keyed {
  id: string // "place x", "module lineLength"
  name: string
  prop: string
  unit: 'px' | 'ratio' | 'gain' | 'deg' | 'number' | 'color' | 'other'
  keys: ValueKey[]
}

const placeNames: Record<Key['prop'], [name: string, unit: Keyed['unit']]> = {
  x: ['위치 X', 'px'],
  y: ['위치 Y', 'px'],
  scale: ['크기', 'ratio'],
  scaleX: ['가로 크기', 'ratio'],
  scaleY: ['세로 크기', 'ratio'],
  rotation: ['회전', 'deg'],
  opacity: ['불투명도', 'ratio'],
  volume: ['음량', 'gain'],
}
const usual: Bezier = [0.16, 1, 0.3, 1]

const curvesOf = (set: unknown): KeyCurve[] => {
  const { version, curves } = (set ?? {}) as Partial<Motion>
  return version === 1 && Array.isArray(curves) ? curves : []
}
// The clip's own curve replaces that of its module.
const curveOf = (clip: Clip, module: TimelineModule | undefined, key: string): KeyCurve | undefined =>
  [...curvesOf(clip.params.__mivexStudio), ...curvesOf(module?.default_params.__mivexMotion)].find(
    ({ kind, id }) => kind === 'param' && id === key,
  )

const startOf = (clip: Clip, fps: number) => clip.start_frame - (clip.source_offset ?? 0) * fps
const unitOf = ({ field_type }: Field): Keyed['unit'] =>
  field_type === 'number' || field_type === 'color' ? field_type : 'other'

export const ownVolume = (clip: Clip): number => (isMedia(clip) ? ((clip.params as MediaParams).volume ?? 1) : 1)

export function keyedPlace(clip: Clip, prop: Key['prop']): Keyed {
  const [name, unit] = placeNames[prop]
  const own = prop === 'volume' ? ownVolume(clip) : 1
  const keys = clip.keyframes
    .filter(key => key.prop === prop)
    .sort((a, b) => a.frame - b.frame)
    .map(({ frame, value, bezier }) => ({ time: frame, value: value * own, bezier: bezier ?? usual }))
  return { id: `place ${prop}`, name, prop, unit, keys }
}
export function keyedField(clip: Clip, module: TimelineModule | undefined, field: Field, fps: number): Keyed {
  const start = startOf(clip, fps)
  const points = curveOf(clip, module, field.key)?.points ?? []
  const keys = points.map(({ time, ...point }) => ({ ...point, time: Math.round((start + time * fps) * 1e4) / 1e4 }))
  return { id: `module ${field.key}`, name: field.label, prop: field.key, unit: unitOf(field), keys }
}
export const keyedOf = (clip: Clip, module: TimelineModule | undefined, fps: number): Keyed[] =>
  [
    ...(module?.params_schema ?? []).map(field => keyedField(clip, module, field, fps)),
    ...(Object.keys(placeNames) as Key['prop'][]).map(prop => keyedPlace(clip, prop)),
  ].filter(({ keys }) => keys.length > 0)

// ---- Changes, which always replace all keys of a value

const sorted = (keys: readonly ValueKey[]) => {
  // If two keys have the same time, the later one in the list is kept.
  const byTime = new Map(keys.map(key => [Math.round(key.time * 100), key]))
  return [...byTime.values()].sort((a, b) => a.time - b.time)
}

export const writeKeys =
  (clip: string, { id, prop, unit }: Keyed, keys: readonly ValueKey[]): Edit =>
  scene =>
    editClips(scene, [clip], clip => {
      if (id.startsWith('place ')) {
        const others = clip.keyframes.filter(key => key.prop !== prop)
        const whole = prop === 'volume' ? ownVolume(clip) : 1
        const part = (value: number) => (whole === 1 ? value : Math.round((value / (whole || 1)) * 1e6) / 1e6)
        const own = sorted(keys).map(({ time, value, bezier }): Key => ({
          frame: time,
          prop: prop as Key['prop'],
          value: part(value),
          ...(bezier && { bezier }),
        }))
        // A silent clip has no volume of which there could be a part.
        const params = whole || !own.length ? clip.params : { ...clip.params, volume: 1 }
        return { ...clip, params, keyframes: [...others, ...own] }
      }
      const start = startOf(clip, scene.fps)
      const before = curvesOf(clip.params.__mivexStudio)
      const old = before.find(curve => curve.id === prop && curve.kind === 'param')
      const points = sorted(keys).map(({ time, value, ease, data }): CurvePoint => ({
        time: Math.max(0, Math.round(((time - start) / scene.fps) * 1e6) / 1e6),
        ease: unit === 'other' ? 'hold' : (ease ?? 'smooth'),
        value,
        ...(data !== undefined && { data }),
      }))
      // A curve without points is also stored. It stops the animation that the module would have.
      const curve: KeyCurve = { group: '', dataType: unit, ...old, id: prop, kind: 'param', points }
      const curves = [...before.filter(one => one !== old), curve]
      return { ...clip, params: { ...clip.params, __mivexStudio: { version: 1, curves } } }
    })

export const keyNear = (keys: readonly ValueKey[], frame: number) =>
  keys.find(({ time }) => Math.abs(time - frame) < 0.5)

// ---- As curves

export const placeModel: Model<ValueKey> = {
  valueAt: (keys, time) => between(keys, time, (a, _, p) => bezierAt(a.bezier ?? usual, p)),
  handlesOf(from, to) {
    const [x1, y1, x2, y2] = from.bezier ?? usual
    const [length, rise] = [to.time - from.time, to.value - from.value]
    return { out: { time: x1 * length, value: y1 * rise }, in: { time: (x2 - 1) * length, value: (y2 - 1) * rise } }
  },
}
export const moduleModel: Model<ValueKey> = {
  valueAt: (keys, time) =>
    between(keys, time, ({ ease }, _, p) => (ease === 'hold' ? 0 : ease === 'smooth' ? p * p * (3 - 2 * p) : p)),
  handlesOf: () => null,
}
function between(keys: ValueKey[], time: number, way: (a: ValueKey, b: ValueKey, p: number) => number): number {
  const next = keys.findIndex(key => key.time > time)
  if (next <= 0) return (next ? keys.at(-1)! : keys[0]!).value
  const [a, b] = [keys[next - 1]!, keys[next]!]
  return a.value + (b.value - a.value) * way(a, b, (time - a.time) / (b.time - a.time))
}
export const valueOf = (keyed: Keyed, frame: number): number =>
  (keyed.id.startsWith('place ') ? placeModel : moduleModel).valueAt(keyed.keys, frame)

export const decibels = (value: number) => (value > 0 ? numberText(20 * Math.log10(value), 1) : '−∞')
export const textOf = ({ unit }: Pick<Keyed, 'unit'>, value: number): string => {
  const round = (value: number, by: number) => `${Math.round(value * by) / by}`
  if (unit === 'ratio') return `${round(value * 100, 1)}%`
  if (unit === 'gain') return `${decibels(value)} dB`
  if (unit === 'px') return round(value, 10)
  if (unit === 'deg') return `${round(value, 10)}°`
  if (unit === 'color') return `#${value.toString(16).padStart(6, '0').toUpperCase()}`
  return round(value, 100)
}
