import { expect, test } from 'vitest'
import { placeBelow } from './place'

const window = { width: 1000, height: 600 }
const box = (left: number, top: number) => ({ left, top, right: left + 50, bottom: top + 20 })

test.each([
  ['below', box(100, 100), 200, 200, { left: 100, top: 124 }],
  ['above where there is no room below', box(100, 500), 200, 200, { left: 100, top: 296 }],
  ['inside the right edge', box(950, 100), 200, 200, { left: 792, top: 124 }],
  ['higher up when it fits nowhere', box(100, 300), 200, 500, { left: 100, top: 92 }],
])('%s', (_, at, width, height, place) => {
  expect(placeBelow(at, width, height, window)).toEqual(place)
})
