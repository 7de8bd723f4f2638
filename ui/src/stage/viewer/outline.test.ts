import { expect, test } from 'vitest'
import type { Matrix, Point } from '../../kit/picture/geometry'
import { close, touches } from './outline'

const square = (from: number, to: number): Point[] => [
  [from, from],
  [to, from],
  [to, to],
  [from, to],
]
const matrix: Matrix = [1, 0, 0, 1, 10, 10]
const frame = { matrix, points: square(0, 500), area: [square(0, 100), square(20, 80).reverse()] }

test('a click means what is drawn there, and what is as thin as a line can be hit', () => {
  const hit = (at: Point) => touches(frame, at, 4)
  expect([hit([10, 50]), hit([50, 50]), hit([23, 50]), hit([103, 50]), hit([200, 50])]).toEqual([
    true,
    false, // inside its hole
    true,
    true,
    false,
  ])
})
test('the box of a turned layer is turned', () => {
  const half = Math.SQRT1_2
  const diamond: Point[] = [
    [0, 0],
    [10, 10],
    [0, 20],
    [-10, 10],
  ]
  const { points } = close({ matrix: [half, half, -half, half, 0, 0], points: square(0, 500), area: [diamond] })
  points.forEach((point, index) => point.forEach((value, axis) => expect(value).toBeCloseTo(diamond[index]![axis]!, 6)))
})
