import { expect, test } from 'vitest'
import { arms, bent, opposite, twins } from './bending'
import type { Curve, Model, CurveKey } from './graph'

test.each([
  ['broken', { time: -1, value: 0 }],
  ['aligned', { time: -0.6, value: -0.8 }],
  ['mirrored', { time: -3, value: -4 }],
])('the other handle, %s', (tangent, wanted) => {
  const other = opposite({ time: 3, value: 4 }, { time: -1, value: 0 }, tangent, 1)
  expect(other.time).toBeCloseTo(wanted.time)
  expect(other.value).toBeCloseTo(wanted.value)
})

const model: Model<CurveKey> = {
  valueAt: keys => keys[0]!.value,
  handlesOf: (from, to) => {
    const [time, value] = [(to.time - from.time) / 3, (to.value - from.value) / 3]
    return { out: { time, value }, in: { time: -time, value: -value } }
  },
}
const curve = (id: string, look: Curve['look'], high: number, tangent?: string): Curve => ({
  id,
  look,
  name: id,
  color: '',
  clock: null,
  model,
  keys: [0, 1, 2].map(time => ({ time, value: (time * high) / 2, tangent })),
  scale: { low: 0, high },
})
const view = [{ from: 0, to: 2 }, 800, 200] as const

test('handles that lie on one another are pulled together', () => {
  const [x, y, away] = [curve('x', 'active', 1), curve('y', 'beside', 4), curve('z', 'other', 1)]
  const [arm] = arms(x, time => time === 0, ...view)
  expect(twins(arm!, [x, y, away], ...view).map(other => other.curve.id)).toEqual(['y'])
  y.keys[1]!.value = 3 // moves the other handle away
  expect(twins(arm!, [x, y, away], ...view)).toEqual([])
})
test('a way shows both of its ends', () => {
  const shown = (...times: number[]) =>
    arms(curve('x', 'active', 1), time => times.includes(time), ...view).map(({ index, side }) => `${index} ${side}`)
  expect(shown(0)).toEqual(['0 out', '1 in'])
  expect(shown(1)).toEqual(['0 out', '1 in', '1 out', '2 in'])
})
test('bound handles bend both segments', () => {
  const pulled = (tangent?: string, free = false) => {
    const shown = arms(curve('x', 'active', 1, tangent), time => time === 1, ...view)
    const out = shown.find(({ index, side }) => index === 1 && side === 'out')!
    return bent(out, [out.x, 20], { flat: false, free }, ...view).map(({ index }) => index)
  }
  expect(pulled('aligned')).toEqual([1, 0])
  expect(pulled('aligned', true)).toEqual([1])
  expect(pulled()).toEqual([1])
})
