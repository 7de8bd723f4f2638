import { expect, test } from 'vitest'
import { colorAt, sorted } from './gradient'

test('a new step has the colour that was there', () => {
  const stops = [
    { offset: 1, color: '#ffffffff' },
    { offset: 0.5, color: '#000000ff' },
  ]
  expect([0.2, 0.75, 1].map(offset => colorAt(stops, offset))).toEqual(['#000000ff', '#808080ff', '#ffffffff'])
  expect(sorted(stops)[0]!.offset).toBe(0.5)
})
