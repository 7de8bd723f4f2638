// Letters that come one after another: keys of their own, which the timeline shows and moves like all others.
import { clockOf, toKeyTime } from '../document/clocks'
import type { Command } from '../document/command'
import { pathOf, pathName, wordOf, type Layer } from '../document/document'
import { lettersOf } from './styles'

// What each way begins with; all end as the text stands.
const ways = {
  rise: { 'offset.y': 0.8, opacity: 0 }, // a part of the letters' size
  fade: { opacity: 0 },
  grow: { scale: 0, opacity: 0 },
} satisfies Record<string, Partial<Record<string, number>>>
export type Way = keyof typeof ways
const ends: Record<string, number> = { 'offset.y': 0, scale: 1, opacity: 1 }
const length = 0.6 // seconds that a letter takes
const soft = { type: 'bezier', x1: 0.16, y1: 1, x2: 0.3, y2: 1 }

const within = (layer: Layer, start: number, end: number) =>
  (layer.char_channels ?? []).filter(channel => channel.start >= start && channel.end <= end)

// From the layer's first moment on, each letter `gap` seconds after the one before it.
export function comeIn(layer: Layer, way: Way, gap: number, start: number, end: number): Command[] {
  const first = Math.max(0, toKeyTime(clockOf(layer, layer), layer.range.start))
  const size = Number(layer.props?.['font.size'] ?? 64)
  const seen = lettersOf(wordOf(layer.props?.text)).flatMap((letter, index) =>
    index >= start && index < end && letter.trim() ? [index] : [],
  )
  return [
    ...stay(layer, start, end),
    ...seen.flatMap((letter, place) =>
      Object.entries(ways[way]).map(([prop, from]): Command => {
        const time = first + place * gap
        const value = prop === 'offset.y' ? Math.round(from * size) : from
        return {
          op: 'set_channel',
          path: pathOf(layer, pathName({ prop, sub: { type: 'chars', start: letter, end: letter + 1 } })),
          keys: [
            { time, value, interp: soft },
            { time: time + length, value: ends[prop], interp: { type: 'linear' } },
          ],
        }
      }),
    ),
  ]
}

// Takes the letters' own movements away.
export const stay = (layer: Layer, start: number, end: number): Command[] =>
  within(layer, start, end).map(({ prop, start, end }) => ({
    op: 'clear_channel',
    path: { target: layer.id, prop, sub: { type: 'chars', start, end } },
  }))
