// The path of a layer's position keys in the picture.
import { handlesOf, interpOf, valueAt } from '../../film/keys/curves'
import { keysOf, type Interp, type Key, type Layer } from '../../film/document/document'
import { keyAt } from '../../film/edits/edits'
import type { Command } from '../../film/document/command'
import type { Point } from '../../kit/picture/geometry'

const axes = ['position.x', 'position.y'] as const
export interface PathStop {
  time: number
  at: Point
  in?: Point
  out?: Point
}

const fixed = (layer: Layer, prop: string) => Number(layer.props?.[prop] ?? 0)
export const placeAt = (layer: Layer, time: number) =>
  axes.map(prop => {
    const keys = keysOf(layer, prop)
    return keys.length ? valueAt(keys, time) : fixed(layer, prop)
  }) as Point

// Returns the keys at both ends of a segment, if both axes have them at the same times.
function pair(layer: Layer, from: number, to: number): [Key, Key][] | null {
  const pairs = axes.map(prop => {
    const keys = keysOf(layer, prop)
    return [keyAt(keys, from), keyAt(keys, to)] as const
  })
  return pairs.every((pair): pair is readonly [Key, Key] => !!pair[0] && !!pair[1])
    ? pairs.map(([a, b]) => [a, b])
    : null
}
const ends = (layer: Layer, from: number, to: number) => {
  const [x, y] = pair(layer, from, to)?.map(([a, b]) => handlesOf(a, b)) ?? []
  return x && y ? { out: [x.out.value, y.out.value] as Point, in: [x.in.value, y.in.value] as Point } : null
}

export function motionOf(layer: Layer): { stops: PathStop[]; line: Point[] } {
  const times = [...new Set(axes.flatMap(prop => keysOf(layer, prop).map(key => key.time)))].sort((a, b) => a - b)
  if (times.length < 2) return { stops: [], line: [] }
  const stops = times.map((time, index): PathStop => {
    const [before, after] = [times[index - 1], times[index + 1]]
    return {
      time,
      at: placeAt(layer, time),
      in: before === undefined ? undefined : ends(layer, before, time)?.in,
      out: after === undefined ? undefined : ends(layer, time, after)?.out,
    }
  })
  const steps = Math.max(4, Math.min(40, Math.ceil(600 / times.length)))
  const line = times
    .slice(1)
    .flatMap((to, index) =>
      Array.from({ length: steps }, (_, step) => placeAt(layer, times[index]! + ((to - times[index]!) * step) / steps)),
    )
  return { stops, line: [...line, stops.at(-1)!.at] }
}

const tidy = (value: number) => Math.round(value * 100) / 100

export const moveStop = (layer: Layer, time: number, to: Point): Command[] =>
  axes.map((prop, axis) => {
    const path = { target: layer.id, prop }
    return keysOf(layer, prop).length
      ? { op: 'set_key', path, time, value: tidy(to[axis]!) }
      : { op: 'set_prop', path, value: tidy(to[axis]!) }
  })

// Moves a handle, which bends its segment. The opposite handle rotates too, unless they become independent.
export function bendStop(
  layer: Layer,
  stops: PathStop[],
  index: number,
  side: 'in' | 'out',
  to: Point,
  apart: boolean,
): Command[] {
  const bend = (from: PathStop, end: PathStop, change: { in?: Point; out?: Point }): Command[] =>
    (pair(layer, from.time, end.time) ?? []).flatMap(([a, b], axis) => {
      const old = handlesOf(a, b)
      if (!old) return []
      const handles = {
        out: { ...old.out, value: change.out?.[axis] ?? old.out.value },
        in: { ...old.in, value: change.in?.[axis] ?? old.in.value },
      }
      // Both axes need a curve with offsets, because others can't leave the straight line.
      const interp: Interp = interpOf({ ...a, interp: { type: 'value_curve' } }, b, handles)
      return [{ op: 'set_key_interp', path: { target: layer.id, prop: axes[axis]! }, time: a.time, interp }]
    })
  const stop = stops[index]!
  const [before, after] = [stops[index - 1], stops[index + 1]]
  const other = side === 'in' ? stop.out : stop.in
  const length = Math.hypot(...to)
  const across =
    !apart && other && length ? (to.map(value => (-value * Math.hypot(...other)) / length) as Point) : undefined
  const [back, on] = side === 'in' ? [to, across] : [across, to]
  return [
    ...(before && back ? bend(before, stop, { in: back }) : []),
    ...(after && on ? bend(stop, after, { out: on }) : []),
  ]
}
