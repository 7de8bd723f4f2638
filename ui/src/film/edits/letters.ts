// Makes letters appear one after another. They get their own keys, which the timeline shows and moves like all others.
import { clockOf, toKeyTime } from '../document/clocks'
import type { Command } from '../document/command'
import { pathOf, pathName, wordOf, type Key, type Layer } from '../document/document'
import { lettersOf } from './styles'

// The initial values of each way. All of them end with the text as it is.
const ways = {
  rise: { 'offset.y': 0.8, opacity: 0 }, // in relation to the font size
  fade: { opacity: 0 },
  grow: { scale: 0, opacity: 0 },
} satisfies Record<string, Partial<Record<string, number>>>
export type LetterEntrance = keyof typeof ways
const ends: Record<string, number> = { 'offset.y': 0, scale: 1, opacity: 1 }
const length = 0.6 // seconds for each letter
const soft = { type: 'bezier', x1: 0.16, y1: 1, x2: 0.3, y2: 1 }

const within = (layer: Layer, start: number, end: number) =>
  (layer.char_channels ?? []).filter(channel => channel.start >= start && channel.end <= end)

// Starts with the layer, and each letter follows `gap` seconds after the previous one.
export function comeIn(layer: Layer, way: LetterEntrance, gap: number, start: number, end: number): Command[] {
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

// Removes the keys of these letters.
export const stay = (layer: Layer, start: number, end: number): Command[] =>
  within(layer, start, end).map(({ prop, start, end }) => ({
    op: 'clear_channel',
    path: { target: layer.id, prop, sub: { type: 'chars', start, end } },
  }))

// ---- Keeping letters animated when the text changes

export type Channel = NonNullable<Layer['char_channels']>[number]

// Returns the old index of each letter or word, or -1 for new ones. Only those between the common start and end are new.
function origins(before: string[], after: string[]): number[] {
  const least = Math.min(before.length, after.length)
  let [start, end] = [0, 0]
  while (start < least && before[start] === after[start]) start++
  while (end < least - start && before.at(-1 - end) === after.at(-1 - end)) end++
  return after.map((_, index) =>
    index < start ? index : index >= after.length - end ? index + before.length - after.length : -1,
  )
}

// Finds out whether letters do the same one after another, at equal intervals up to a frame. If so, `turn` returns the
// keys for each place in the order.
const frame = 1 / 20
function sequence(given: Channel[]): { turn: (place: number) => Key[]; letters: Set<number> } | null {
  const channels = [...given].sort((a, b) => a.start - b.start)
  const [first, last] = [channels[0]!, channels.at(-1)!]
  if (channels.length < 2 || channels.some(({ start, end }) => end !== start + 1)) return null
  const gap = (last.keys[0]!.time - first.keys[0]!.time) / (channels.length - 1)
  const turn = (place: number) =>
    channels[place]?.keys ?? first.keys.map(key => ({ ...key, time: key.time + place * gap }))
  const told = (key: Key | undefined) => JSON.stringify({ ...key, time: 0 })
  const same = channels.every(
    ({ keys }, place) =>
      keys.length === first.keys.length &&
      keys.every((key, index) => {
        const other = first.keys[index]!
        return Math.abs(key.time - other.time - place * gap) < frame && told(key) === told(other)
      }),
  )
  return same ? { turn, letters: new Set(channels.map(({ start }) => start)) } : null
}

// Finds the start and end of each word.
const wordsOf = (letters: string[]) =>
  letters.flatMap((letter, start) => {
    if (!letter.trim() || letters[start - 1]?.trim()) return []
    const end = letters.findIndex((other, index) => index > start && !other.trim())
    return [{ start, end: end < 0 ? letters.length : end }]
  })

// Whether no word has keys for only a part of it.
function areWords(channels: Channel[], letters: string[]): boolean {
  const cutsWord = (at: number) => letters[at - 1]?.trim() && letters[at]?.trim()
  return !channels.some(({ start, end }) => cutsWord(start) || cutsWord(end))
}

// Words that replace others get their keys, one after another, and the last one shares its keys with any further ones.
function followWords(channels: Channel[], before: string[], after: string[]): Channel[] {
  const [olds, news] = [wordsOf(before), wordsOf(after)]
  const from = origins(
    olds.map(({ start, end }) => before.slice(start, end).join('')),
    news.map(({ start, end }) => after.slice(start, end).join('')),
  )
  const gone = olds.map((_, old) => old).filter(old => !from.includes(old))
  let place = 0
  const sources = from.map(old => (old < 0 ? (gone[place++] ?? gone.at(-1)) : old)).map(old => olds[old ?? -1])
  return channels.flatMap(channel => {
    const own = news.filter((_, index) => {
      const old = sources[index]
      return old && old.start >= channel.start && old.end <= channel.end
    })
    return own.length ? [{ ...channel, start: own[0]!.start, end: own.at(-1)!.end }] : []
  })
}

// New letters next to a sequence join it, and so do all letters of an entirely different text. Other keys stay with
// their words or letters.
function follow(channels: Channel[], before: string[], after: string[]): Channel[] {
  const from = origins(before, after)
  const line = sequence(channels)
  if (!line && areWords(channels, before)) return followWords(channels, before, after)
  if (!line)
    return channels.flatMap(channel => {
      const own = from.flatMap((old, index) => (old >= channel.start && old < channel.end ? [index] : []))
      return own.length ? [{ ...channel, start: own[0]!, end: own.at(-1)! + 1 }] : []
    })
  const letters = after.flatMap((letter, index) => (letter.trim() ? [index] : []))
  const kept = letters.filter(index => from[index]! >= 0)
  const joins = (index: number) => {
    const beside =
      from[index]! >= 0 ? [index] : [kept.findLast(other => other < index), kept.find(other => other > index)]
    return !kept.length || beside.some(other => other !== undefined && line.letters.has(from[other]!))
  }
  return letters.filter(joins).map((start, place) => ({
    prop: channels[0]!.prop,
    start,
    end: start + 1,
    keys: line.turn(place),
  }))
}

const eachProp = <T>(channels: Channel[], run: (own: Channel[]) => T): T[] =>
  [...new Set(channels.map(({ prop }) => prop))].map(prop => run(channels.filter(channel => channel.prop === prop)))

// Returns where these keys belong if the text is another one.
export const keysAlong = (channels: Channel[], before: string, after: string): Channel[] =>
  eachProp(channels, own => follow(own, lettersOf(before), lettersOf(after))).flat()

// Whether all letters or words of the text have keys, in an order that other texts can have too.
export function suitOthers(channels: Channel[], text: string): boolean {
  const letters = lettersOf(text)
  return eachProp(channels, own => {
    const all = letters.every((letter, at) => !letter.trim() || own.some(({ start, end }) => start <= at && at < end))
    return all && (!!sequence(own) || areWords(own, letters))
  }).every(Boolean)
}

// Returns the commands to run before the text is changed, and those to run afterwards.
export function lettersAlong(layer: Layer, text: string): { gone: Command[]; come: Command[] } {
  const all = layer.char_channels ?? []
  const next = keysAlong(all, wordOf(layer.props?.text), text)
  const path = ({ prop, start, end }: Channel) => pathOf(layer, pathName({ prop, sub: { type: 'chars', start, end } }))
  const others = (list: Channel[], than: Channel[]) => {
    const same = new Set(than.map(channel => JSON.stringify([path(channel), channel.keys])))
    return list.filter(channel => !same.has(JSON.stringify([path(channel), channel.keys])))
  }
  return {
    gone: others(all, next).map(channel => ({ op: 'clear_channel', path: path(channel) })),
    come: others(next, all).map(channel => ({ op: 'set_channel', path: path(channel), keys: channel.keys })),
  }
}
