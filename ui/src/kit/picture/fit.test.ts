import { expect, test } from 'vitest'
import { panAround, pictureRect } from './fit'

const room = { width: 922, height: 452 }
const film = { width: 960, height: 540 }

test('the whole picture fits and stands on whole pixels', () => {
  const rect = pictureRect(room, film, null, [50, 50])
  expect(rect).toMatchObject({ width: 754, height: 424, left: 84, top: 14 })
})
test('zooming keeps the point under the pointer', () => {
  const rect = pictureRect(room, film, null, [0, 0])
  const at: [number, number] = [200, 100]
  const near = pictureRect(room, film, 2, panAround(room, rect, at, 2))
  expect((at[0] - near.left) / near.scale).toBeCloseTo((at[0] - rect.left) / rect.scale, 0)
  expect((at[1] - near.top) / near.scale).toBeCloseTo((at[1] - rect.top) / rect.scale, 0)
})
test('it never leaves the room', () => {
  const rect = pictureRect(room, film, 1, [9999, -9999])
  expect(rect.left).toBeLessThan(room.width)
  expect(rect.top + rect.height).toBeGreaterThan(0)
})
