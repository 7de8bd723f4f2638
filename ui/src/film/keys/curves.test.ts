import { expect, test } from 'vitest'
import { between, handlesOf, interpOf, interps, keysFrom, newInterp, valueAt } from './curves'
import type { Interp, Key } from '../document/document'

const key = (time: number, value: number, interp: Interp = { type: 'linear' }): Key => ({ time, value, interp })
// What the program returns after the first quarter of a movement from 0 to 100, which takes 2 s.
test.each<[Interp, number]>([
  [{ type: 'hold' }, 0],
  [{ type: 'linear' }, 25],
  [{ type: 'smooth' }, 12.9162],
  [{ type: 'bezier', x1: 0.16, y1: 0.84, x2: 0.44, y2: 1 }, 70.1332],
  [{ type: 'value_curve', x1: 0.2, dv1: 40, x2: 0.7, dv2: -10 }, 37.6593],
  [{ type: 'elastic', amplitude: 1, period: 0.3, ease: 'out' }, 91.1612],
  [{ type: 'elastic', amplitude: 1.2, period: 0.4, ease: 'in_out' }, -1.0364],
  [{ type: 'spring', mass: 1, stiffness: 120, damping: 12, velocity: 0 }, 103.8764],
  [{ type: 'spring', mass: 1, stiffness: 20, damping: 30, velocity: 2 }, 32.1725],
  [{ type: 'spring_fit', bounce: 0.4 }, 105.2448],
])('%o', (interp, value) => {
  expect(between(key(0, 0, interp), key(2, 100), 0.25)).toBeCloseTo(value, 3)
})
test('every way starts at one key and comes to the next', () => {
  for (const type of interps) {
    const from = key(1, 10)
    const keys = [{ ...from, interp: newInterp(type, from, key(3, 50)) }, key(3, 50)]
    expect([valueAt(keys, 0), valueAt(keys, 1), valueAt(keys, 3), valueAt(keys, 9)], type).toEqual([10, 10, 50, 50])
  }
})
test('handles keep their curve', () => {
  const [from, to] = [key(1, 10, { type: 'smooth' }), key(3, 50)]
  const handles = handlesOf(from, to)!
  expect(handles.out).toEqual({ time: 0.84, value: 0 })
  const curve = { ...from, interp: interpOf(from, to, handles) }
  expect(curve.interp.type).toBe('value_curve')
  for (const u of [0.1, 0.5, 0.8]) expect(between(curve, to, u)).toBeCloseTo(between(from, to, u), 4)
})
test.each(['hold', 'linear', 'smooth', 'bezier', 'value_curve'] as const)(
  'a curve without its start goes on: %s',
  type => {
    const to = key(3, 50)
    const all = [key(0, 0), { ...key(1, 10), interp: newInterp(type, key(1, 10), to) }, to, key(4, 20)]
    const left = keysFrom(all, 1.7)
    expect(left.map(({ time }) => time)).toEqual([1.7, 3, 4])
    for (const time of [1.7, 2, 2.6, 3, 3.5]) expect(valueAt(left, time)).toBeCloseTo(valueAt(all, time), 2)
  },
)
