import { expect, test } from 'vitest'
import type { Key } from '../../film/document'
import { marks, scaleOf, toValue, toY } from './graph'

const key = (time: number, value: number, interp: Key['interp'] = { type: 'linear' }): Key => ({ time, value, interp })

test('a scale holds what lies between the keys', () => {
  expect(scaleOf([key(0, 0, { type: 'bezier', x1: 0.2, y1: 2, x2: 0.5, y2: 1 }), key(1, 100)]).high).toBeGreaterThan(
    110,
  )
  expect(scaleOf([key(0, 5), key(1, 5)])).toEqual({ low: 4.5, high: 5.5 })
  const scale = { low: 100, high: 300 }
  expect(toValue(toY(170, scale, 240), scale, 240)).toBeCloseTo(170)
})
test('marks are round', () => {
  expect(marks({ low: 590, high: 890 })).toEqual([600, 700, 800, 900])
  expect(marks({ low: 0, high: 1 })).toEqual([0, 0.2, 0.4, 0.6, 0.8, 1])
})
