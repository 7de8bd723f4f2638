import { expect, test } from 'vitest'
import type { Clip, KeyCurve } from '../../timeline/scene/scene'
import { valuesAt, valuesOf } from './curves'
import type { Module } from './protocol'
import { playingTime, sourceTime } from './source'

test("a module's values at a time", () => {
  const curve = (
    id: string,
    dataType: string,
    ...points: [number, KeyCurve['points'][0]['ease'], number, string?][]
  ): KeyCurve => ({
    id,
    group: 'g',
    kind: 'param',
    dataType,
    points: points.map(([time, ease, value, data]) => ({ time, ease, value, ...(data && { data }) })),
  })
  const module = {
    params_schema: [
      { key: 'size', default_value: 5 },
      { key: 'title', default_value: 'A' },
      { key: 'still', default_value: 1 },
    ],
    default_params: {
      title: 'B',
      __mivexMotion: {
        version: 1,
        curves: [curve('size', 'number', [0, 'linear', 0], [1, 'hold', 9]), curve('still', 'number', [0, 'hold', 8])],
      },
    },
  } as unknown as Module
  const own = [
    curve('size', 'number', [1, 'linear', 10], [2, 'smooth', 20], [4, 'hold', 40]),
    curve('color', 'color', [0, 'linear', 0xff0000], [2, 'hold', 0x0000ff]),
    curve('title', 'string', [0, 'hold', 0, 'one'], [1, 'hold', 0, 'two']),
    curve('still', 'number'), // has no points, so the value doesn't change
  ]
  const values = valuesOf(module, { __mivexStudio: { version: 1, curves: own }, other: true })
  expect(valuesAt(values, 0)).toEqual({ size: 10, color: '#FF0000', title: 'one', still: 1, other: true })
  expect(valuesAt(values, 1.5)).toMatchObject({ size: 15, color: '#4000BF', title: 'two' })
  expect(valuesAt(values, 2.5)).toMatchObject({ size: 20 + 20 * 0.15625, color: '#0000FF' })
  expect(valuesAt(values, 9)).toMatchObject({ size: 40 })
  expect(valuesAt(valuesOf(module, {}), 0.5)).toMatchObject({ size: 4.5, title: 'B', still: 8 })
})

test('the second of its source that a clip shows', () => {
  const at = (seconds: number, params: object, more: Partial<Clip> = {}) =>
    sourceTime({ source_offset: 3, source_span: 4, params, ...more } as Clip, seconds, 0.04)
  expect(at(1, {})).toBe(4)
  expect(at(1, { speed: 2 })).toBe(5)
  expect(at(0, { reverse: true })).toBeCloseTo(6.96)
  expect(at(1, { freeze: 0.5 })).toBe(0.5)
  expect(at(-5, {})).toBe(0) // there is nothing before the first picture
  const ramp: [number, number][] = [[0, 1], [1, 3]] // prettier-ignore
  const length = playingTime(4, { ramp })
  expect(length).toBeGreaterThan(4 / 3)
  expect(length).toBeLessThan(4)
  expect(at(0, { ramp })).toBeCloseTo(3)
  expect(at(length, { ramp })).toBeCloseTo(7, 3)
  expect(at(length / 2, { ramp })).toBeLessThan(5)
})
