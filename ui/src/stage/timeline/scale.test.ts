import { expect, test } from 'vitest'
import { ticks, toSeconds, toX, zoomed } from './scale'

const fps = { num: 30, den: 1 }

test('marks fit the width', () => {
  const far = ticks({ from: 0, to: 6 }, 900, fps)
  expect(far.filter(tick => tick.major).map(tick => tick.text)).toEqual([
    '0:00',
    '1:00',
    '2:00',
    '3:00',
    '4:00',
    '5:00',
    '6:00',
  ])
  const near = ticks({ from: 1, to: 2 }, 900, fps)
    .filter(tick => tick.major)
    .map(tick => tick.text)
  expect(near.slice(0, 3)).toEqual(['1:00', '1:05', '1:10'])
  expect(ticks({ from: 0, to: 3600 }, 900, fps).length).toBeLessThan(120)
})
test('zooming keeps its point and stays within the scene', () => {
  const whole = { from: 0, to: 10 }
  const span = zoomed(whole, whole, 2, 4)
  expect(toX(4, span, 800)).toBeCloseTo(toX(4, whole, 800))
  expect(zoomed(span, whole, 0.01, 4)).toEqual(whole)
  expect(toSeconds(toX(3, span, 800), span, 800)).toBeCloseTo(3)
})
