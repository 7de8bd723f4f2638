import { expect, test } from 'vitest'
import { apply, multiply, ownMatrix, type Point } from './geometry'
import { handlePoint, lineUp, snapStep } from './handles'
import { frameOf, grown, moved, resize, together } from './placing'

const placement = { x: 300, y: 200, scaleX: 2, scaleY: 1, rotation: 30, anchorX: 10, anchorY: 20 }
const parent = ownMatrix({ x: 50, y: 0, scaleX: 0.5, scaleY: 0.5, rotation: 90, anchorX: 0, anchorY: 0 })
const full = (place: typeof placement) => multiply(parent, ownMatrix(place))
const outline: Point[] = [
  [0, 0],
  [100, 0],
  [100, 50],
  [0, 50],
]
const close = (a: Point, b: Point) => a.forEach((value, axis) => expect(value).toBeCloseTo(b[axis]!, 6))

test('a pulled handle follows the pointer and the opposite one stays', () => {
  const frame = frameOf(
    outline.map(point => apply(full(placement), point)),
    full(placement),
  )!
  const to: Point = [120, 90]
  const next = resize(placement, frame, [1, 1], to, false)
  close(apply(full(next), [100, 50]), to)
  close(apply(full(next), [0, 0]), handlePoint(frame, [-1, -1]))
})
test('with the ratio kept both sizes change alike', () => {
  const frame = frameOf(
    outline.map(point => apply(full(placement), point)),
    full(placement),
  )!
  const next = resize(placement, frame, [1, 0], [0, 300], true)
  expect(next.scaleX / placement.scaleX).toBeCloseTo(next.scaleY / placement.scaleY)
})
test('a move is the same in the film whatever the parents do', () => {
  const next = moved(placement, parent, [12, -7])
  const [before, after] = [apply(full(placement), [0, 0]), apply(full(next), [0, 0])]
  close([after[0] - before[0], after[1] - before[1]], [12, -7])
})
test('snapping takes the nearest line', () => {
  expect(snapStep([96, 196], [0, 100, 150], 5)).toEqual({ by: 4, line: 100 })
  expect(snapStep([96, 196], [0, 105], 5)).toBeNull()
})
test('boxes of different sizes line up by their edges, middles and gaps', () => {
  const boxes: [number, number][] = [[100, 200], [10, 30], [0, 20]] // prettier-ignore
  expect(lineUp(boxes, 'min')).toEqual([-100, -10, 0])
  expect(lineUp(boxes, 'center')).toEqual([-50, 80, 90])
  expect(lineUp(boxes, 'max', [0, 300])).toEqual([100, 270, 280])
  expect(lineUp(boxes, 'distribute')).toEqual([0, 40, 0]) // with gaps of 30
})

test('several grow and turn around one point, whatever they lie in', () => {
  const about: Point = [120, 40]
  const middle = (place: typeof placement) => apply(full(place), [place.anchorX, place.anchorY])
  const [x, y] = middle(placement)
  close(middle(together(placement, parent, about, { scale: 2 })), [2 * x - about[0], 2 * y - about[1]])
  const next = together(placement, parent, about, { degrees: 90 })
  close(middle(next), [about[0] - (y - about[1]), about[1] + (x - about[0])])
  expect(next.rotation).toBe(120)
})
test('what has a size grows by it, and its corners lie where scaling would put them', () => {
  const frame = frameOf(
    outline.map(point => apply(full(placement), point)),
    full(placement),
  )!
  const scaled = resize(placement, frame, [1, 1], [200, 300], false)
  const own = grown(placement, scaled, [100, 50])
  expect([Math.abs(own.placement.scaleX), Math.abs(own.placement.scaleY)]).toEqual(
    [2, 1].map(value => expect.closeTo(value)),
  )
  close(apply(full(own.placement), own.size), apply(full(scaled), [100, 50]))
})
