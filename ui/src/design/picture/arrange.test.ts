import { expect, test } from 'vitest'
import { arrange, nothing, type Slots } from './arrange'
import type { Item } from './records'

const item = (id: number) => ({ size: [id, id] }) as unknown as Item
const changed = (from: Slots, to: Slots) => to.filter((slot, i) => slot !== (from[i] ?? null)).length
const order = (slots: Slots) => slots.filter(slot => slot).map(slot => slot!.size[0])

test('an edit sends few items, whatever it does to their order', () => {
  const items = Array.from({ length: 1000 }, (_, i) => item(i))
  const first = arrange(nothing, items)
  const cases: [string, Item[], number][] = [
    ['the same', items, 0],
    ['one replaced', items.with(500, item(-1)), 1],
    ['one removed', items.toSpliced(500, 1), 1],
    ['one more in the middle', items.toSpliced(500, 0, item(-1)), 9],
    ['ten more in the middle', items.toSpliced(500, 0, ...Array.from({ length: 10 }, (_, i) => item(-i - 1))), 100],
    ['one brought to the front', [...items.toSpliced(10, 1), items[10]!], 2],
    ['one sent to the back', [items[990]!, ...items.toSpliced(990, 1)], 10],
    ['all new', items.map((_, i) => item(-i)), 1000],
  ]
  for (const [name, next, most] of cases) {
    const after = arrange(first, next).slots
    expect(order(after), name).toEqual(next.map(each => each.size[0]))
    expect(changed(first.slots, after), name).toBeLessThanOrEqual(most)
  }
})
