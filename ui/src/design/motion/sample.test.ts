import { expect, test } from 'vitest'
import type { Motion } from '../document/schema'
import { poseAt, trackAt, turnOf } from './sample'

test('tracks hold their ends and ease to the next key', () => {
  const keys = [
    { time: 100, value: 0, ease: 'EASE_IN' },
    { time: 300, value: 10, ease: 'HOLD' },
    { time: 500, value: 20 },
  ] as const
  const cases = [
    [0, 0],
    [100, 0],
    [200, 3.153],
    [300, 10],
    [499, 10],
    [500, 20],
    [900, 20],
  ] as const
  for (const [time, value] of cases) expect(trackAt(keys, time), `${time}`).toBeCloseTo(value, 2)
})

test('moves and turns add, scale and opacity multiply, sizes replace', () => {
  const motion: Motion = {
    tracks: {
      TRANSLATION_X: [{ time: 0, value: 5 }],
      OPACITY: [{ time: 0, value: 0.5 }],
      WIDTH: [{ time: 0, value: 70 }],
    },
    presets: [
      { style: 'Position', start: 0, duration: 100, props: { from: [10, 20], ease: 'LINEAR' } },
      { style: 'Opacity', duration: 100, props: { from: 0.5, ease: 'LINEAR' } },
      { style: 'Rotation', duration: 100 },
      { style: 'Path', duration: 100, props: { path: 'M 0 0 L 100 0 L 100 100', ease: 'LINEAR' } },
    ],
  }
  expect(poseAt(motion, 0)).toMatchObject({ x: 15, y: 20, rotation: -15, opacity: 0.25, w: 70 })
  expect(poseAt(motion, 50)).toMatchObject({ x: 110, y: 10, opacity: 0.375 })
  expect(poseAt(motion, 100)).toMatchObject({ x: 105, y: 100, rotation: 0, opacity: 0.5 })
})

test('letters in turn end with their preset', () => {
  for (const count of [1, 2, 9]) {
    const last = turnOf(count - 1, count, 800)
    expect(last.start + last.length).toBeCloseTo(800)
  }
})
