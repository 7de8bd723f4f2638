import { expect, test } from 'vitest'
import { boundsOf, outlineOf } from './path'

test('corners of polygons are round, and become a circle at most', () => {
  const diamond = (radius: number) =>
    boundsOf(outlineOf({ shape: 'polygon', points: 4, w: 100, h: 100, radius })).map(edge => Math.round(edge * 10) / 10)
  expect(diamond(0)).toEqual([0, 0, 100, 100])
  // The arc's centre is √2 radii away from the corner.
  expect(diamond(10)).toEqual([4.1, 4.1, 95.9, 95.9])
  expect(diamond(1000)).toEqual([14.6, 14.6, 85.4, 85.4])
})
