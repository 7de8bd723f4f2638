import { expect, test } from 'vitest'
import { marks, scaleOf, toValue, toY, type Model, type CurveKey } from './graph'

test('a scale holds what lies between the keys', () => {
  // The curve swings far beyond both keys halfway.
  const model: Model<CurveKey> = { valueAt: (_, time) => (time === 0.5 ? 120 : time * 100), handlesOf: () => null }
  const keys = [0, 100].map((value, time) => ({ time, value }))
  expect(scaleOf(keys, model)).toEqual({ low: 0, high: 120 })
  expect(scaleOf([{ time: 0, value: 5 }], model)).toEqual({ low: 4.5, high: 5.5 })
  const scale = { low: 100, high: 300 }
  expect(toValue(toY(170, scale, 240), scale, 240)).toBeCloseTo(170)
})
test('marks are round', () => {
  expect(marks({ low: 590, high: 890 })).toEqual([600, 700, 800, 900])
  expect(marks({ low: 0, high: 1 })).toEqual([0, 0.2, 0.4, 0.6, 0.8, 1])
})
