import { expect, test } from 'vitest'
import type { Design, Node } from '../document/schema'
import { touchedBy, pickNodes } from './pick'

const fills = [{ kind: 'solid', color: '#ff0000ff' }]
const box = (id: string, x: number, y: number, more: object = {}) =>
  ({ id, kind: 'shape', x, y, w: 100, h: 100, fills, ...more }) as Node
const design: Design = {
  format: 1,
  id: 'a'.repeat(32),
  nodes: [
    {
      id: 'frame',
      kind: 'frame',
      w: 400,
      h: 400,
      fills: [{ kind: 'solid', color: '#ffffffff' }],
      nodes: [
        {
          id: 'group',
          kind: 'group',
          x: 10,
          y: 10,
          nodes: [box('deep', 0, 0), box('disc', 120, 0, { shape: 'ellipse' })],
        },
        box('ring', 10, 200, { fills: [], strokes: [{ kind: 'solid', width: 10 }] }),
        box('turned', 200, 200, { rotation: 45 }),
        box('leaning', 300, 10, { turn: [0, 80, 0] }),
        box('outside', 380, 300),
        box('mask', 130, 300, { mask: 'alpha', shape: 'ellipse' }),
        box('masked', 130, 300),
      ],
    },
    {
      id: 'panel',
      kind: 'frame',
      x: 600,
      strokes: [{ kind: 'solid', width: 20, align: 'center' }],
      nodes: [box('full', 0, 0)],
    },
    box('locked', 0, 0, { locked: true }),
    box('hidden', 0, 0, { hidden: true }),
  ],
}

test('the node that is seen at a point, with all around it', () => {
  const cases: [string, number, number, string][] = [
    ['in a group', 50, 50, 'frame group deep'],
    ['beside a circle, in its box', 135, 15, 'frame'],
    ['near a circle', 130, 45, 'frame group disc'],
    ['within a line without filling', 60, 250, 'frame'],
    ['on that line', 12, 250, 'frame ring'],
    ['the corner of a turned box', 250, 185, 'frame turned'],
    ['where it would be without its turn', 202, 202, 'frame'],
    ['beside a box that is seen from the side', 310, 60, 'frame'],
    ['on it', 350, 60, 'frame leaning'],
    ['cut off by the frame', 440, 350, ''],
    ['cut off by a mask', 135, 305, 'frame'],
    ['inside of the mask', 180, 350, 'frame masked'],
    ['a frame’s line over its content', 605, 50, 'panel'],
    ['beyond its edge', 592, 50, 'panel'],
    ['within that line', 615, 50, 'panel full'],
    ['the canvas', -50, -50, ''],
  ]
  for (const [name, x, y, ids] of cases)
    expect(
      pickNodes(design, x, y, { zoom: 1 })
        .map(node => node.id)
        .join(' '),
      name,
    ).toBe(ids)
})

test('a rubber band takes what lies in a frame, unless the frame is inside of it', () => {
  expect(touchedBy(design, [0, 190, 60, 260]).map(node => node.id)).toEqual(['ring'])
  expect(touchedBy(design, [-10, -10, 500, 500]).map(node => node.id)).toEqual(['frame'])
})
