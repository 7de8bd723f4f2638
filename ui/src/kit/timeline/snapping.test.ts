import { expect, test } from 'vitest'
import type { Counting } from './scale'
import { travelled } from './snapping'

const frames: Counting = { frame: 1, rate: 30, snap: Math.round, text: String }
const ms: Counting = { ...frames, frame: 50, grid: 50 }
const span = { from: 0, to: 1000 } // a pixel is 1

test.each([
  ['to whole frames', frames, false, 41.3, 41],
  ['to a line nearby', frames, false, 95, 97],
  ['to the grid where there are no frames', ms, false, 41.3, 47],
  ['to a line rather than the grid', ms, false, 95, 97],
  ['freely with Ctrl', ms, true, 95.2, 95],
])('drags go %s', (_, counting, ctrlKey, by, to) => {
  const event = { ctrlKey } as PointerEvent
  expect(travelled(event, by, [3], [100], { span, width: 1032, counting, snapping: true })).toBe(to)
})
