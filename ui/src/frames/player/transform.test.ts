import { expect, test } from 'vitest'
import type { Key } from '../../timeline/scene/scene'
import { bezierAt, transformAt } from './transform'

test('a curve of timing', () => {
  // Numbers from an independent solution of x(t) = p.
  for (const [bezier, p, y] of [
    [[0.16, 1, 0.3, 1], 0.25, 0.8256],
    [[0.42, 0, 0.58, 1], 0.25, 0.1292],
    [[0.3, 0.3, 0.7, 0.7], 0.4, 0.4],
    [[0, 1, 0, 1], 0.001, 0.271],
    [[0.5, 0, 0.5, 1], 0, 0],
    [[0.5, 0, 0.5, 1], 1.5, 1],
  ] as const)
    expect(bezierAt([...bezier], p), `${bezier} at ${p}`).toBeCloseTo(y, 3)
})

test('keys move what they name, and the rest stays', () => {
  const linear: Key['bezier'] = [0, 0, 1, 1]
  const key = (prop: Key['prop'], frame: number, value: number, bezier = linear): Key => ({
    prop,
    frame,
    value,
    bezier,
  })
  const at = (frame: number, ...keyframes: Key[]) =>
    transformAt({ transform: { x: 7, scaleY: 3, opacity: 4 }, keyframes }, frame)

  expect(at(0)).toMatchObject({ x: 7, y: 0, scaleX: 1, scaleY: 3, opacity: 1, anchorX: 0.5, blendMode: 'normal' })
  expect(at(500, key('x', 30, 5)).x).toBe(5)
  const keys = [key('x', 20, 100), key('x', 10, 0), key('x', 40, 0)] // in any order
  expect([0, 10, 15, 20, 30, 99].map(frame => at(frame, ...keys).x)).toEqual([0, 0, 50, 100, 50, 0])
  expect(at(15, key('scale', 10, 1), key('scale', 20, 2), key('scaleX', 0, 9))).toMatchObject({
    scaleX: 1.5,
    scaleY: 1.5,
  })
  expect(at(15, key('scaleX', 10, 1), key('scaleX', 20, 2))).toMatchObject({ scaleX: 1.5, scaleY: 3 })
  const usual = { prop: 'y', frame: 0, value: 0 } as Key
  expect(at(25, usual, key('y', 100, 100)).y).toBeCloseTo(82.56, 1)
})
