import { expect, test } from 'vitest'
import { Stack } from '../stack'
import { pace } from './edges'
import { hitLane, limited, movedBar, type Lane } from './lanes'

// In frames, one pixel each. The time column begins with 16 pixels of padding.
const lanes: Lane[] = [
  {
    bars: [
      { id: 'a', start: 0, end: 100 },
      { id: 'b', start: 100, end: 200 },
    ],
  },
  { bars: [], keys: [{ time: 50 }, { time: 56 }] },
]
const rows = new Stack([72, 24])
const hit = (x: number, y: number, top = 0) => {
  const { bar, grip, key, row } = hitLane([x + 16, y], lanes, rows, top, { from: 0, to: 400 }, 432)
  return [row, bar?.id ?? key, grip]
}

test('the pointer finds what it is over', () => {
  expect(hit(50, 10)).toEqual([0, 'a', 'move'])
  expect(hit(98, 10)).toEqual([0, 'a', 'end'])
  expect(hit(102, 10)).toEqual([0, 'b', 'start'])
  expect(hit(204, 10)).toEqual([0, 'b', 'end']) // ends extend outward
  expect(hit(230, 10)).toEqual([0, undefined, undefined])
  expect(hit(55, 80)).toEqual([1, 56, undefined])
  expect(hit(55, 10, 70)).toEqual([1, 56, undefined]) // scrolled
  expect(hit(55, 100)).toEqual([2, undefined, undefined])
})

test.each([
  ['move', -50, -20],
  ['start', 90, 29],
  ['start', -50, -20],
  ['end', -90, -29],
] as const)('%s by %i goes as far as %i', (grip, wanted, by) => {
  const bars = [
    { id: 'a', start: 20, end: 50 },
    { id: 'b', start: 60, end: 160 },
  ]
  expect(limited(wanted, grip, bars, { frame: 1 })).toBe(by)
  const next = movedBar(bars[0]!, { grip, ids: new Set(['a']), by, down: 0, copy: false })
  expect(next.start >= 0 && next.end > next.start).toBe(true)
})

test('a drag scrolls near the edge that it goes towards', () => {
  expect(pace(798, 400, 800)).toBeGreaterThan(0)
  expect(pace(2, 400, 800)).toBeLessThan(0)
  expect([pace(400, 100, 800), pace(5, 6, 800), pace(8, 5, 800)]).toEqual([0, 0, 0])
})
