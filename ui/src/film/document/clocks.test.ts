import { expect, test } from 'vitest'
import { clockOf, keyTimeAt } from './clocks'
import type { Layer } from './document'

test('a layer that repeats shows the same keys in each round', () => {
  const leg = { id: 'leg', kind: { type: 'shape' }, range: { start: 2, end: 9 } }
  const timeOf = (props: object) =>
    [1, 2.5, 3.25, 6].map(now => keyTimeAt({ ...leg, props } as Layer, leg as Layer, 'rotation', now))
  expect(timeOf({})).toEqual([1, 2.5, 3.25, 6])
  expect(timeOf({ 'time.speed': 2 })).toEqual([-2, 1, 2.5, 8])
  expect(timeOf({ 'time.loop_start': 0, 'time.loop_end': 1 })).toEqual([0, 0.5, 0.25, 0])
  expect(timeOf({ 'time.loop_start': 0.5, 'time.loop_end': 1 })).toEqual([0.5, 0.5, 0.75, 0.5])
})
test('the curve of the source time counts in the time of the artboard', () => {
  const leg = { id: 'leg', kind: { type: 'shape' }, range: { start: 2, end: 9 }, props: { 'time.source_in': 5 } }
  const clock = (prop: string) => clockOf(leg as unknown as Layer, leg as unknown as Layer, prop)
  expect([clock('rotation')?.from, clock('time.remap')]).toEqual([5, null])
})
