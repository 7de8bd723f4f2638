// The program knows items by their number, which is also their order. Between them lie free numbers, so that what
// comes anew pushes few others away.
import type { Item } from './records'

const every = 8               // items, one number is free
export const max_items = 100_000

// Which of the numbers, in their order, can stay: the longest row that rises.
function rising(numbers: readonly number[]): Set<number> {
  const ends: number[] = [], before: number[] = []  // places in `numbers`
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

export function arrange(old: Slots, items: readonly Item[]): Slots {
  const numbers = new Map<Item, number>()
  old.forEach((item, number) => { if (item) numbers.set(item, number) })
  const known = items.flatMap(item => numbers.get(item) ?? [])
  const kept = known.every((number, i) => !i || number > known[i - 1]!) ? null : rising(known)

  const slots: (Item | null)[] = []
  let waiting: Item[] = []
  const settle = (end: number) => {
    for (const item of waiting) slots.push(item)
    while (slots.length < end) slots.push(null)
    waiting = []
  }
  for (const item of items) {
    const number = numbers.get(item)
    const stays = number !== undefined && (!kept || kept.has(number)) && number >= slots.length + waiting.length
    if (stays) settle(number)
    waiting.push(item)
    if (stays) settle(0)
  }
  // Behind the last one there is room for all.
  const spread = slots.length + waiting.length * (1 + 1 / every) <= max_items
  waiting.forEach((item, i) => {
    slots.push(item)
    if (spread && i % every === every - 1) slots.push(null)
  })
  return slots
}
