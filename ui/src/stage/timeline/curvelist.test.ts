import { expect, test } from 'vitest'
import type { Key, Layer } from '../../film/document/document'
import { curvesOf, wayAt } from './curvelist'

const keys = (...times: number[]): Key[] =>
  times.map(time => ({ time, value: time * 10, interp: { type: 'linear' } }) as Key)
const layer = (channels: Record<string, Key[]>) =>
  ({
    id: 'a',
    range: { start: 0, end: 5 },
    kind: { type: 'shape' },
    channels: Object.fromEntries(Object.entries(channels).map(([prop, keys]) => [prop, { keys }])),
  }) as unknown as Layer

test('the buttons ease the way under the playhead, X and Y together', () => {
  const moving = curvesOf(
    layer({ 'position.x': keys(0, 1, 2), 'position.y': keys(0, 1, 2), rotation: keys(0, 1, 2) }),
    null,
  )
  const at = (time: number) => wayAt(moving, () => time).map(({ prop, picked }) => [prop, picked[0]!.time])
  for (const [time, from] of [
    [0.5, 0],
    [1, 1],
    [2, 1], // on the last key: the segment before it
    [4, 1],
  ])
    expect(at(time!)).toEqual([
      ['position.x', from],
      ['position.y', from],
    ])
  const apart = curvesOf(layer({ 'position.x': keys(0, 1), 'position.y': keys(0, 2) }), null)
  expect(wayAt(apart, () => 0).map(({ prop }) => prop)).toEqual(['position.x'])
})
