import { expect, test } from 'vitest'
import type { Frame } from '../document/schema'
import { inOrder } from './screens'

test('frames beside a tall one are in the order of their rows', () => {
  const frame = (id: string, x: number, y: number, h = 100): Frame => ({ id, kind: 'frame', x, y, w: 100, h })
  const frames = [frame('4', 300, 120), frame('2', 300, 10), frame('3', 150, 120), frame('1', 150, 0)]
  expect(inOrder([...frames, frame('poster', 0, 0, 900)]).map(({ id }) => id)).toEqual(['poster', '1', '2', '3', '4'])
})
