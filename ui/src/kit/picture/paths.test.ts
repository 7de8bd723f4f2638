import { expect, test } from 'vitest'
import {
  ellipse,
  nearest,
  pathText,
  pointAt,
  segments,
  smoothed,
  withBent,
  withCorner,
  withHandle,
  type Path,
} from './paths'
import type { Point } from './geometry'

const line: Path = { closed: false, points: [{ pos: [0, 0] }, { pos: [30, 0] }, { pos: [30, 30] }] }

test('a closed path leads back to its start', () => {
  expect(segments({ ...line, closed: true })).toHaveLength(3)
  expect(pathText(line)).toBe('M0,0C0,0 30,0 30,0C30,0 30,30 30,30')
})
test('a bent segment passes through the pointer', () => {
  const bent = withBent(line, 0, 0.5, [15, 10])
  const [x, y] = pointAt(segments(bent)[0]!, 0.5)
  expect([x, y]).toEqual([expect.closeTo(15), expect.closeTo(10)])
  expect(nearest(bent, [15, 12])).toMatchObject({ index: 0, distance: expect.closeTo(2, 1) })
})
test('handles stay in one line until they are parted', () => {
  const round = withCorner(line, 1)
  const turned = withHandle(round, 1, 'out', [0, 9], false).points[1]!
  expect(turned.in![0]).toBeCloseTo(0)
  expect(turned.in![1]).toBeLessThan(0)
  expect(withHandle(round, 1, 'out', [0, 9], true).points[1]!.in).toEqual(round.points[1]!.in)
  expect(withCorner(round, 1).points[1]!.out).toEqual([0, 0])
})
test('a pencil line keeps its course with few points', () => {
  const drawn = Array.from({ length: 101 }, (_, index): Point => [index * 3, 40 * Math.sin(index / 16)])
  const path = { closed: false, points: smoothed(drawn, 1) }
  expect(path.points.length).toBeLessThan(20)
  for (const point of drawn) expect(nearest(path, point)!.distance).toBeLessThan(6)
})
test('an ellipse touches its box', () => {
  const [x, y] = pointAt(segments(ellipse([0, 0], [100, 50]))[0]!, 0.5)
  expect(((x - 50) / 50) ** 2 + ((y - 25) / 25) ** 2).toBeCloseTo(1, 2)
})
