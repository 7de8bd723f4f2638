import { expect, test } from 'vitest'
import { withoutOverlaps } from './overlap'
import { addEllipse, addRect, around, newPath } from './path'

test('a line follows only what is seen of shapes that overlap', () => {
  const cross = newPath()
  addRect(cross, [0, 40, 100, 60])
  addRect(cross, [40, 0, 60, 100])
  addEllipse(cross, 90, 50, 20, 20)
  const edge = withoutOverlaps(cross)
  const cases: [number, number, boolean][] = [
    [50, 50, true],
    [42, 42, true],
    [80, 50, true],
    [105, 50, true],
    [50, 5, true],
    [20, 20, false],
    [65, 30, false],
  ]
  for (const [x, y, inside] of cases) {
    const { winding, crossings } = around(edge, x, y)
    expect([x, y, winding !== 0, crossings % 2 === 1]).toEqual([x, y, inside, inside])
  }
  expect(around(edge, 50, 50).distance).toBeCloseTo(Math.hypot(10, 10))
})
