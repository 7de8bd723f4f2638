import { expect, test } from 'vitest'
import { around, contoursOf, readPath } from './path'
import { pointAlong, ringOf, strokeOutline } from './stroke'

const covered = (path: Parameters<typeof around>[0], points: readonly (readonly [number, number])[]) =>
  points.map(([x, y]) => around(path, x, y).winding !== 0)

test('a line covers what its pen does', () => {
  const line = 'M 0 0 L 100 0',
    corner = 'M 0 0 L 100 0 L 100 100',
    arc = 'M 0 0 C 0 55.228 44.772 100 100 100',
    tight = 'M 0 0 C 0 -10 10 -10 10 0'
  const cases: [string, string, Parameters<typeof strokeOutline>[1], [number, number][], [number, number][]][] = [
    [
      'butt',
      line,
      { width: 10 },
      [
        [1, 4],
        [99, -4],
      ],
      [
        [-1, 0],
        [50, 6],
      ],
    ],
    [
      'square',
      line,
      { width: 10, cap: 'square' },
      [
        [-4, 4],
        [104, -4],
      ],
      [[-6, 0]],
    ],
    ['round', line, { width: 10, cap: 'round' }, [[-4, 0]], [[-4, 4]]],
    ['miter', corner, { width: 10 }, [[104, -4]], [[106, -4]]],
    ['bevel', corner, { width: 10, join: 'bevel' }, [[102, -2]], [[104, -4]]],
    ['round join', corner, { width: 10, join: 'round' }, [[103, -3]], [[104.5, -4.5]]],
    ['a sharp corner has no point', 'M 0 0 L 100 0 L 0 10', { width: 10 }, [[100, 0]], [[120, 0]]],
    [
      'a curve',
      arc,
      { width: 20 },
      [
        [35.7, 64.3],
        [22.9, 77.1],
      ],
      [
        [37.8, 62.2],
        [20.8, 79.2],
      ],
    ],
    [
      'a pen wider than the bend',
      tight,
      { width: 30 },
      [
        [5, -7],
        [5, 0],
        [-14, -1],
        [24, -1],
        [5, -22],
      ],
      [[5, -24]],
    ],
    [
      'closed',
      'M 0 0 L 100 0 L 100 100 L 0 100 Z',
      { width: 10 },
      [
        [-4, -4],
        [4, 50],
      ],
      [[50, 50]],
    ],
    [
      'dashes',
      line,
      { width: 10, dash: [20, 10] },
      [
        [10, 0],
        [40, 0],
      ],
      [
        [25, 0],
        [55, 0],
      ],
    ],
    [
      'a dash over the start',
      'M 0 0 L 40 0 L 40 40 L 0 40 Z',
      { width: 4, dash: [30, 35] },
      [
        [1, 0],
        [-1, -1],
      ],
      [[35, 0]],
    ],
    ['dashes without length', line, { width: 10, dash: [0, 0] }, [[50, 0]], []],
    [
      'an arrow',
      line,
      { width: 10, end: 'arrow_equilateral' },
      [
        [99, 0],
        [60, 20],
      ],
      [[99, 4]],
    ],
  ]
  for (const [name, path, style, inside, outside] of cases) {
    const outline = strokeOutline(readPath(path)!, style)
    expect(covered(outline, inside), name).toEqual(inside.map(() => true))
    expect(covered(outline, outside), `beside ${name}`).toEqual(outside.map(() => false))
  }
})

test('plain borders need no pieces', () => {
  const ring = ringOf('rect', 100, 50, 10, { width: 6, align: 'inside' })!
  expect(contoursOf(ring)).toHaveLength(2)
  expect(around(ring, 3, 25).crossings % 2).toBe(1)
  expect(around(ring, 7, 25).crossings % 2).toBe(0)
  expect(ringOf('ellipse', 100, 50, 0, { width: 6 })).toBeNull()
  expect(ringOf('rect', 100, 50, 0, { width: 6, join: 'round' })).toBeNull()
})

test('a point along a path', () => {
  const path = readPath('M 0 0 L 100 0 L 100 100')!
  expect([0, 0.25, 0.75, 1].map(share => pointAlong(path, share))).toEqual([
    [0, 0],
    [50, 0],
    [100, 50],
    [100, 100],
  ])
})
