// The values of a module at a given time, from the module, the clip, and the curves of both.
import type { KeyCurve, CurvePoint, Motion } from '../../timeline/scene/scene'
import type { Module } from './protocol'

type Values = Record<string, unknown>

const channels = [16, 8, 0]
const mix = (a: number, b: number, k: number) => a + (b - a) * k
const hex = (color: number) => `#${color.toString(16).padStart(6, '0').toUpperCase()}`

// All times are in seconds.
function curveAt({ dataType, points }: KeyCurve, time: number): unknown {
  const told = ({ value, data }: CurvePoint) =>
    dataType === 'number' ? value : dataType === 'color' ? hex(value) : (data ?? value)
  const next = points.findIndex(point => point.time > time)
  const before = points.at(next < 0 ? -1 : Math.max(0, next - 1))!
  if (next <= 0 || before.ease === 'hold' || (dataType !== 'number' && dataType !== 'color')) return told(before)
  const after = points[next]!,
    p = (time - before.time) / (after.time - before.time),
    k = before.ease === 'smooth' ? p * p * (3 - 2 * p) : p
  if (dataType === 'number') return mix(before.value, after.value, k)
  const parts = channels.map(bit => Math.round(mix((before.value >> bit) & 255, (after.value >> bit) & 255, k)) << bit)
  return hex(parts.reduce((sum, part) => sum | part))
}

const curvesOf = (set: unknown): KeyCurve[] => {
  const { version, curves } = (set ?? {}) as Partial<Motion>
  return version === 1 && Array.isArray(curves) ? curves : []
}

export interface ValueSet {
  still: Values // set in the editor
  moving: KeyCurve[]
}

// A clip's curve replaces its module's curve. If it has no points, the value doesn't change over time.
export function valuesOf(module: Module | undefined, params: Values): ValueSet {
  const still: Values = {}
  for (const { key, default_value } of module?.params_schema ?? [])
    if (default_value !== undefined && default_value !== null) still[key] = default_value
  Object.assign(still, module?.default_params, params)
  const own = curvesOf(still.__mivexStudio)
  const moving = [
    ...curvesOf(still.__mivexMotion).filter(({ kind, id }) => !own.some(one => one.kind === kind && one.id === id)),
    ...own,
  ].filter(({ kind, points }) => kind === 'param' && points?.length)
  // Names that begin with "__" are the editor's own. Modules only get the seed of a procedural block.
  for (const name of Object.keys(still)) if (name.startsWith('__') && name !== '__mivexBlock') delete still[name]
  return { still, moving }
}

export const valuesAt = ({ still, moving }: ValueSet, time: number): Values =>
  moving.length ? { ...still, ...Object.fromEntries(moving.map(curve => [curve.id, curveAt(curve, time)])) } : still
