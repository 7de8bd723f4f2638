import { expect, test } from 'vitest'
import type { Key, Layer } from '../../film/document/document'
import { bendStop, motionOf, moveStop } from './motion'

const key = (time: number, value: number): Key => ({ time, value, interp: { type: 'linear' } })
const layer = {
  id: 'moon',
  name: '',
  kind: { type: 'shape' },
  range: { start: 0, end: 3 },
  locked: false,
  visible: true,
  blend: 'normal',
  channels: {
    'position.x': { keys: [key(0, 0), key(1, 90), key(2, 90)] },
    'position.y': { keys: [key(0, 10), key(1, 10), key(2, 70)] },
  },
} satisfies Layer

test('the way goes through its keys, with handles on both sides', () => {
  const { stops, line } = motionOf(layer)
  expect(stops[1]).toEqual({
    time: 1,
    at: [90, 10],
    in: [expect.closeTo(-30), expect.closeTo(0)],
    out: [expect.closeTo(0), expect.closeTo(20)],
  })
  expect(line[0]).toEqual([0, 10])
  expect(line.at(-1)).toEqual([90, 70])
  expect(motionOf({ ...layer, channels: {} }).stops).toEqual([])
})
test('a pulled handle turns the one across along', () => {
  const { stops } = motionOf(layer)
  const commands = bendStop(layer, stops, 1, 'out', [30, 0], false)
  expect(commands.map(({ time, interp }) => [time, (interp as any).dv1, (interp as any).dv2])).toEqual([
    [0, 30, -30],
    [0, 0, 0],
    [1, 30, 0],
    [1, 0, -20],
  ])
  expect(bendStop(layer, stops, 1, 'out', [30, 0], true)).toHaveLength(2)
})
test('an axis without keys keeps its one value', () => {
  const half = { ...layer, channels: { 'position.x': layer.channels['position.x'] } }
  expect(moveStop(half, 1, [5, 6]).map(({ op }) => op)).toEqual(['set_key', 'set_prop'])
})
