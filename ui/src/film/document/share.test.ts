import { expect, test } from 'vitest'
import { share } from './share'

test('what is equal stays the same object', () => {
  const old = {
    fps: { num: 30 },
    layers: [
      { id: 'a', props: { x: 1 } },
      { id: 'b', props: { x: 2 } },
    ],
  }
  const same = share(old, structuredClone(old))
  expect(same).toBe(old)

  const next = share(old, {
    fps: { num: 30 },
    layers: [
      { id: 'new', props: { x: 0 } },
      { id: 'a', props: { x: 1 } },
      { id: 'b', props: { x: 3 } },
    ],
  })
  expect(next.fps).toBe(old.fps)
  expect(next.layers[1]).toBe(old.layers[0])
  expect(next.layers[2]).toEqual({ id: 'b', props: { x: 3 } })
  expect(next.layers[2]).not.toBe(old.layers[1])
})
test('members that went away are noticed', () => {
  expect(share({ a: 1, b: undefined }, { a: 1 })).toEqual({ a: 1 })
  expect(share([1, 2], [1])).toEqual([1])
  expect(share({ a: [] }, { a: {} })).toEqual({ a: {} })
})
