import { expect, test } from 'vitest'
import { apply } from '../../kit/picture/geometry'
import { withMoved } from '../../kit/picture/paths'
import { placeOf } from '../document/boxes'
import { edit } from '../document/edit'
import type { Design, Shape } from '../document/schema'
import { pathsOf, setPaths } from './outline'

const node: Shape = {
  id: 'a',
  kind: 'shape',
  shape: 'path',
  x: 30,
  y: 40,
  w: 100,
  h: 50,
  rotation: 30,
  path: 'M 0 0 L 200 0 C 200 50 100 100 0 100 Z M 50 20 L 60 20 L 60 30 Z',
}
const seen = (node: Shape) => pathsOf(node).flatMap(path => path.points.map(point => apply(placeOf(node), point.pos)))

test('a moved point moves alone, though the box grows and is turned', () => {
  const paths = pathsOf(node)
  expect(paths.map(path => path.points.length)).toEqual([3, 3])
  const design: Design = { format: 1, id: '0'.repeat(32), nodes: [node] }
  const next = edit(design, [setPaths(node, [withMoved(paths[0]!, [0], [-40, -20]), paths[1]!])]).design
    .nodes![0] as Shape
  seen(next).forEach((point, at) => {
    const old = seen(node)[at]!
    if (at) point.forEach((value, axis) => expect(value).toBeCloseTo(old[axis]!, 1))
    else expect(Math.hypot(point[0] - old[0], point[1] - old[1])).toBeCloseTo(Math.hypot(40, 20), 1)
  })
})
