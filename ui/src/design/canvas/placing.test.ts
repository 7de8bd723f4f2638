import { expect, test } from 'vitest'
import type { Point } from '../../kit/picture/geometry'
import { boxOf, boxOnCanvas, cornerOf, cornersOnCanvas } from '../document/boxes'
import { edit } from '../document/edit'
import type { Design, Node } from '../document/schema'
import { wayTo } from '../document/tree'
import { chosenOf, mirrored, moved, resized, scaled, stretched, turned } from './placing'
import { drawnBetween, gapsBetween, snapBox } from './snapping'

const design: Design = {
  format: 1,
  id: '0'.repeat(32),
  nodes: [
    {
      id: 'page',
      kind: 'frame',
      x: 100,
      w: 600,
      h: 400,
      nodes: [
        { id: 'turned', kind: 'shape', x: 50, y: 60, w: 100, h: 40, rotation: 30 },
        {
          id: 'leaning',
          kind: 'group',
          x: 300,
          y: 100,
          rotation: 90,
          pivot: [20, 20],
          nodes: [
            { id: 'in', kind: 'shape', w: 40, h: 40 },
            { id: 'by', kind: 'shape', x: 50, w: 40, h: 40 },
          ],
        },
        { id: 'line', kind: 'shape', shape: 'path', path: 'M 0 0 L 1 0', x: 10, y: 10, w: 100, h: 0 },
      ],
    },
  ],
}
const close = (a: Point, b: Point) => a.forEach((value, axis) => expect(value).toBeCloseTo(b[axis]!, 1))

test('a move is the same on the canvas whatever the parents do', () => {
  const next = edit(design, moved(design, ['turned', 'in'], [12, -7])).design
  for (const id of ['turned', 'in'])
    cornersOnCanvas(design, id).forEach((corner, at) =>
      close(cornersOnCanvas(next, id)[at]!, [corner[0] + 12, corner[1] - 7]),
    )
})

test('an upright line begins where it is seen', () => {
  const line: Node = { id: 'line', kind: 'shape', x: 587, y: 200, w: 364, h: 0, rotation: 90 }
  close(cornerOf(line), [769, 18])
})

test.each(['x', 'y'] as const)('what is selected looks as in a mirror: %s', axis => {
  const ids = ['turned', 'leaning', 'line']
  const next = edit(design, mirrored(design, ids, axis)).design
  const all = ids.map(id => boxOnCanvas(design, id))
  const middle = (at: 'x' | 'y', length: 'w' | 'h') =>
    Math.min(...all.map(box => box[at])) + Math.max(...all.map(box => box[at] + box[length]))
  const ends = axis === 'x' ? middle('x', 'w') : middle('y', 'h')
  for (const id of ids)
    cornersOnCanvas(design, id).forEach(([x, y], at) =>
      close(cornersOnCanvas(next, id)[at]!, axis === 'x' ? [ends - x, y] : [x, ends - y]),
    )
  expect(edit(next, mirrored(next, ids, axis)).design).toEqual(design)
})

test.each([
  ['turned', [1, 1]],
  ['turned', [-1, 0]],
  ['leaning', [1, 1]],
  ['in', [-1, -1]],
] as [string, Point][])('a pulled grip of %s follows the pointer and the opposite one stays: %s', (id, handle) => {
  const corner = (design: Design, [x, y]: Point) => {
    const [a, b, , d] = cornersOnCanvas(design, id)
    const [u, v] = [(x + 1) / 2, (y + 1) / 2]
    return [
      a![0] + (b![0] - a![0]) * u + (d![0] - a![0]) * v,
      a![1] + (b![1] - a![1]) * u + (d![1] - a![1]) * v,
    ] as Point
  }
  const [middle, grip] = [corner(design, [0, 0]), corner(design, handle)]
  const to: Point = [grip[0] + (grip[0] - middle[0]) * 0.4, grip[1] + (grip[1] - middle[1]) * 0.4]
  const next = edit(design, resized(design, id, handle, to, false, false)).design
  close(corner(next, handle), to)
  close(corner(next, [-handle[0], -handle[1]]), corner(design, [-handle[0], -handle[1]]))
})

test('several things turn about their common middle', () => {
  const next = edit(design, turned(design, ['turned'], [100, 0], 90)).design
  const [x, y] = cornersOnCanvas(design, 'turned')[0]!
  close(cornersOnCanvas(next, 'turned')[0]!, [100 - y, x - 100])
})

test('several things grow together', () => {
  const from = boxOnCanvas(design, 'page')
  const next = edit(design, scaled(design, ['page'], from, { ...from, w: 1200, h: 800 })).design
  expect(boxOnCanvas(next, 'page')).toEqual({ ...from, w: 1200, h: 800 })
})

test('letters grow with a picture that is scaled evenly, and only then', () => {
  const text = { kind: 'text', text: 'a', w: 40, h: 20, style: { 'font.size': 10 } } as const
  const signs: Design = {
    ...design,
    nodes: [
      { ...text, id: 'sign', x: 80 },
      {
        id: 'house',
        kind: 'group',
        nodes: [
          { id: 'wall', kind: 'shape' },
          { ...text, id: 'name', x: 60 },
        ],
      },
    ],
  }
  const after = (commands: Parameters<typeof edit>[1]) => {
    const next = edit(signs, commands).design
    return ['name', 'sign'].map(id => {
      const { x, w, style } = wayTo(next, id).at(-1) as Extract<Node, { kind: 'text' }>
      return [x, w, style!['font.size']]
    })
  }
  const from = { x: 0, y: 0, w: 120, h: 100 }
  const to = { ...from, w: 240, h: 200 }
  expect(after(scaled(signs, ['sign', 'house'], from, to, true))).toEqual([
    [120, 80, 20],
    [160, 80, 20],
  ])
  expect(after(scaled(signs, ['sign', 'house'], from, to)).map(([, , size]) => size)).toEqual([10, 10])
  expect(after(resized(signs, 'house', [1, 1], [200, 200], true, false))[0]).toEqual([120, 80, 20])
})

test('the other end of a line stays', () => {
  const next = edit(design, stretched(design, 'line', -1, [110, 110], false)).design
  const way = wayTo(next, 'line')
  expect(boxOf(way[1]!).h).toBe(0)
  const [start, end] = cornersOnCanvas(next, 'line')
  close(start!, [110, 110])
  close(end!, [210, 10])
})

test('a click takes what lies in the frame, a second one what lies in that', () => {
  const way = wayTo(design, 'in')
  const id = (selection: string[], how: 'outer' | 'next' | 'inner') =>
    chosenOf(way, selection.map(id => wayTo(design, id)) as Node[][], how)?.id
  expect(id([], 'outer')).toBe('leaning')
  expect(id(['leaning'], 'next')).toBe('in')
  expect(id(['by'], 'outer')).toBe('in')
  expect(id([], 'inner')).toBe('in')
  expect(chosenOf(wayTo(design, 'page'), [], 'outer')?.id).toBe('page')
})

test('distances to what is around and to what is beside', () => {
  const box = { x: 10, y: 10, w: 20, h: 20 }
  expect(gapsBetween(box, { x: 0, y: 0, w: 100, h: 100 }, ['x'])).toEqual([
    { axis: 'x', from: 0, to: 10, at: 20 },
    { axis: 'x', from: 30, to: 100, at: 20 },
  ])
  expect(gapsBetween(box, { x: 50, y: 10, w: 5, h: 5 }, ['x'])).toEqual([{ axis: 'x', from: 30, to: 50, at: 20 }])
})

test("a neighbour's edge wins over the middle of the frame", () => {
  const around = { parent: { x: 0, y: 0, w: 201, h: 100 }, others: [{ x: 40, y: 0, w: 57, h: 10 }] }
  const box = { x: 99, y: 50, w: 30, h: 10 }
  expect(snapBox(box, around, 'x', 6)).toEqual({ by: -2, line: 97 })
  expect(snapBox({ ...box, x: 102 }, { ...around, others: [] }, 'x', 6)).toEqual({ by: -1.5, line: 100.5 })
})

test('what is drawn small across a line keeps the size of the drag', () => {
  const drawn = (to: [number, number], hasOneSize = false) =>
    drawnBetween(
      [[10.2, 96], to],
      [
        [10, 100],
        [Math.round(to[0]), 100],
      ],
      hasOneSize,
      24,
    )
  expect(drawn([19, 105])).toEqual([
    [10, 96],
    [19, 105],
  ])
  // A long line is level on the line that it was drawn along.
  expect(drawn([90, 103], true)).toEqual([
    [10, 100],
    [90, 100],
  ])
})
