// A layer's placement as numbers and keys, and arithmetic with them. Has no state, so tests can run it.
import { valueAt } from '../keys/curves'
import { keysOf, type Key, type Layer } from '../document/document'
import type { Command } from '../document/command'
import { holdStill, makeWay } from './edits'
import { placingProps } from './placing'

// A fixed or animated value. Null if it can't be expressed by keys.
export type Track = number | Key[] | null
export const tidy = (value: number) => Number(value.toFixed(6))
export const moves = (track: Track) => typeof track !== 'number'
export const isSame = (a: unknown, b: unknown) => JSON.stringify(a) === JSON.stringify(b)

export function scaled(track: Track, by: number, plus = 0): Track {
  if (!by) return plus
  if (typeof track === 'number') return track * by + plus
  if (!track) return null
  return track.map(key => {
    const { dv1, dv2 } = key.interp as { dv1?: number; dv2?: number }
    const interp = key.interp.type === 'value_curve' ? { ...key.interp, dv1: dv1! * by, dv2: dv2! * by } : key.interp
    return { ...key, value: (key.value as number) * by + plus, interp }
  })
}
export const product = (a: Track, b: Track): Track =>
  typeof a === 'number' ? scaled(b, a) : typeof b === 'number' ? scaled(a, b) : null
const mostFrames = 3000
// Adds two animated values: key by key if their keys have the same times and easing, otherwise frame by frame if the
// length of a frame is given.
export function sum(a: Track, b: Track, frame?: number): Track {
  if (typeof a === 'number') return scaled(b, 1, a)
  if (typeof b === 'number') return scaled(a, 1, b)
  if (!a || !b) return null
  const plain = (keys: Key[]) => keys.map(({ time, interp }) => [time, interp])
  if (!a.some(key => key.interp.type === 'value_curve') && isSame(plain(a), plain(b)))
    return a.map((key, index) => ({ ...key, value: (key.value as number) + (b[index]!.value as number) }))
  if (!frame) return null
  const start = Math.min(a[0]!.time, b[0]!.time)
  const frames = Math.round((Math.max(a.at(-1)!.time, b.at(-1)!.time) - start) / frame)
  if (frames > mostFrames) return null
  return Array.from({ length: frames + 1 }, (_, index): Key => {
    const time = start + index * frame
    return { time, value: valueAt(a, time) + valueAt(b, time), interp: { type: 'linear' } }
  })
}

export type Tracks = Record<keyof typeof placingProps | 'opacity', Track>
const names = { ...placingProps, opacity: 'opacity' }
export function tracksOf(layer: Layer): Tracks {
  const track = ([member, prop]: [string, string]): [string, Track] => {
    const keys = keysOf(layer, prop)
    return [member, keys.length ? keys : Number(layer.props?.[prop] ?? (/^(scale|opacity)/.test(prop) ? 1 : 0))]
  }
  return Object.fromEntries(Object.entries(names).map(track)) as Tracks
}

// Gives the layer these values and keys.
export function setTracks(layer: Layer, next: Partial<Tracks>): Command[] {
  const own = tracksOf(layer)
  return (Object.entries(next) as [keyof Tracks, number | Key[]][]).flatMap(([member, track]): Command[] => {
    const path = { target: layer.id, prop: names[member] }
    if (typeof track === 'number') {
      const value = tidy(track)
      if (moves(own[member])) return holdStill(layer, path.prop, value)
      return value === own[member] ? [] : [{ op: 'set_prop', path, value }]
    }
    const keys = track.map(key => ({ ...key, value: tidy(key.value as number) }))
    return isSame(keys, own[member]) ? [] : [...makeWay(layer, path.prop), { op: 'set_channel', path, keys }]
  })
}
