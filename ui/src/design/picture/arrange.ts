// The program identifies items by their number, which is also their order. Some numbers stay free, so that new items
// push few others away.
import { limits } from '../../native/commands'
import type { Item } from './records'

const every = 8 // one number is left free after this many items
export const { max_items } = limits

// Returns the numbers that can stay: the longest subsequence that rises.
function rising(numbers: readonly number[]): Set<number> {
  const ends: number[] = [],
    before: number[] = [] // indices in `numbers`
  numbers.forEach((number, place) => {
    let [low, high] = [0, ends.length]
    while (low < high) {
      const middle = (low + high) >> 1
      if (numbers[ends[middle]!]! < number) low = middle + 1
      else high = middle
    }
    before.push(low ? ends[low - 1]! : -1)
    ends[low] = place
  })
  const kept = new Set<number>()
  for (let place = ends.at(-1) ?? -1; place >= 0; place = before[place]!) kept.add(numbers[place]!)
  return kept
}

export type Slots = readonly (Item | null)[]
// The items that are drawn, and the number of each.
export interface Order {
  items: readonly Item[]
  numbers: readonly number[]
  slots: Slots
}
export const nothing: Order = { items: [], numbers: [], slots: [] }

function settle(old: Slots, items: readonly Item[], last: boolean): Slots {
  const numbers = new Map<Item, number>()
  old.forEach((item, number) => {
    if (item) numbers.set(item, number)
  })
  const known = items.flatMap(item => numbers.get(item) ?? [])
  const kept = known.every((number, i) => !i || number > known[i - 1]!) ? null : rising(known)

  const slots: (Item | null)[] = []
  let waiting: Item[] = []
  for (const item of items) {
    const number = numbers.get(item)
    if (number !== undefined && (!kept || kept.has(number)) && number >= slots.length + waiting.length) {
      for (const other of waiting) slots.push(other)
      while (slots.length < number) slots.push(null)
      slots.push(item)
      waiting = []
    } else {
      waiting.push(item)
    }
  }
  // After the last item there is room for everything.
  const spread = last && slots.length + waiting.length * (1 + 1 / every) <= max_items
  waiting.forEach((item, i) => {
    slots.push(item)
    if (spread && i % every === every - 1) slots.push(null)
  })
  return slots
}

// Handles items that were replaced by the same number of new ones, as during a drag: each new item takes over a number.
// Returns null if some only changed places.
function replace(old: Order, items: readonly Item[], from: number, to: number): Order | null {
  if (old.items.length !== items.length) return null
  const fresh = new Set(items.slice(from, to))
  for (let place = from; place < to; place++)
    if (old.items[place] !== items[place] && fresh.has(old.items[place]!)) return null
  const slots = [...old.slots]
  for (let place = from; place < to; place++) slots[old.numbers[place]!] = items[place]!
  return { items, numbers: old.numbers, slots }
}

// Most edits change only a few neighbouring items, so only those are compared.
export function arrange(old: Order, items: readonly Item[]): Order {
  const { length } = old.items
  let from = 0,
    behind = 0
  while (from < length && from < items.length && old.items[from] === items[from]) from++
  if (from === length && from === items.length) return old
  while (
    behind < length - from &&
    behind < items.length - from &&
    old.items[length - 1 - behind] === items[items.length - 1 - behind]
  )
    behind++
  const replaced = replace(old, items, from, length - behind)
  if (replaced) return replaced
  const start = from ? old.numbers[from - 1]! + 1 : 0,
    end = behind ? old.numbers[length - behind]! : old.slots.length
  const middle = settle(old.slots.slice(start, end), items.slice(from, items.length - behind), !behind)
  const fits = middle.length <= end - start || !behind
  const slots = fits
    ? [
        ...old.slots.slice(0, start),
        ...middle,
        ...Array<null>(Math.max(0, end - start - middle.length)).fill(null),
        ...old.slots.slice(end),
      ]
    : settle(old.slots, items, true)

  const numbers: number[] = []
  slots.forEach((item, number) => {
    if (item) numbers.push(number)
  })
  return { items, numbers, slots }
}
