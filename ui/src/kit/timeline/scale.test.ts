import { expect, test } from 'vitest'
import { brought, ticks, toTime, toX, zoomed, type Counting } from './scale'

const text = (frame: number) => `${Math.floor(frame / 30)}:${`${frame % 30}`.padStart(2, '0')}`
const inSeconds: Counting = {
  frame: 1 / 30,
  rate: 30,
  snap: time => Math.round(time * 30) / 30,
  text: time => text(Math.round(time * 30)),
}
const inFrames: Counting = { frame: 1, rate: 30, snap: Math.round, text }

test.each([
  ['seconds', inSeconds, 1],
  ['frames', inFrames, 30],
])('marks of %s fit the width', (_, counting, second) => {
  const major = (from: number, to: number) =>
    ticks({ from: from * second, to: to * second }, 900, counting)
      .filter(tick => tick.major)
      .map(tick => tick.text)
  expect(major(0, 6)).toEqual(['0:00', '1:00', '2:00', '3:00', '4:00', '5:00', '6:00'])
  expect(major(1, 2).slice(0, 3)).toEqual(['1:00', '1:05', '1:10'])
  expect(ticks({ from: 0, to: 3600 * second }, 900, counting).length).toBeLessThan(120)
})
test('zooming keeps its point and stays within the whole', () => {
  const whole = { from: 0, to: 10 }
  const span = zoomed(whole, whole, 2, 4, inSeconds)
  expect(toX(4, span, 800)).toBeCloseTo(toX(4, whole, 800))
  expect(zoomed(span, whole, 0.01, 4, inSeconds)).toEqual(whole)
  expect(toTime(toX(3, span, 800), span, 800)).toBeCloseTo(3)
})
test.each([
  [4, 4],
  [7, 5.2],
  [1, 0.8],
  [10, 8],
  [0, 0],
])('to show %d a near view begins at %d', (time, from) =>
  expect(brought({ from: 4, to: 6 }, { from: 0, to: 10 }, time).from).toBeCloseTo(from),
)
