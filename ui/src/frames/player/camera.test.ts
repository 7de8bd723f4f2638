import { expect, test } from 'vitest'
import { cover } from './camera'

test('the scale that hides the edges', () => {
  const wide = (pose: object) => cover(1600, 900, pose)
  expect(wide({})).toBe(1)
  expect(wide({ x: 80 })).toBeCloseTo(1.1)
  expect(wide({ x: -80, y: 45 })).toBeCloseTo(1.1)
  expect(wide({ x: 80, zoom: 1.1 })).toBeCloseTo(1)
  expect(wide({ rz: 90 })).toBeCloseTo(16 / 9)
  // Turned by 30° and seen from 2240 px away, the picture's far edge only reaches 800 px from the middle if it is enlarged.
  const angle = Math.PI / 6
  const far = 800 / (Math.cos(angle) - (800 / 2240) * Math.sin(angle)) / 800
  expect(wide({ ry: 30 })).toBeGreaterThanOrEqual(far - 1e-9)
  expect(wide({ ry: 30 })).toBeCloseTo(wide({ ry: -30 }))
})
