import { expect, test } from 'vitest'
import type { Layer, Owner } from '../document/document'
import { planned, type DrawingPlace, type CursorStep } from './plan'

const card: Layer = {
  id: 'card',
  name: '카드',
  kind: { type: 'shape', shape: 'rect' },
  range: { start: 0, end: 5 },
  locked: false,
  visible: true,
  blend: 'normal',
  props: { 'position.x': 100, 'position.y': 50, 'scale.x': 2, 'scale.y': 2, rotation: 90, opacity: 1 },
}
const place: DrawingPlace = {
  board: 'board',
  range: { start: 0, end: 5 },
  time: 1,
  find: id => (id === 'card' ? (card as Owner) : undefined),
}
const commands = (...steps: CursorStep[]) =>
  planned({ base_revision: 0, lanes: [{ agent: 'a', steps }] }, place).flatMap(step => step.commands)

test('a key on a fixed value takes its place, also on what was drawn just before', () => {
  const key = (id: string, time: number): CursorStep => ({
    tool: 'key',
    id,
    prop: 'position.x',
    value: 5,
    time,
    ease: 'out',
  })
  expect(commands(key('card', 0), key('card', 1)).map(({ op }) => op)).toEqual(['reset_prop', 'set_key', 'set_key'])
  const dot: CursorStep = {
    tool: 'ellipse',
    id: 'dot',
    points: [
      [10, 10],
      [30, 50],
    ],
    color: '#FF0000',
  }
  const made = commands(dot, key('dot', 0), key('dot', 1))
  expect(made.map(({ op }) => op)).toEqual(['add_layer', 'reset_prop', 'set_key', 'set_key'])
  expect(made[0]).toMatchObject({
    props: { 'position.x': 20, 'position.y': 30, 'size.width': 20, 'fill.color': '#ff0000ff' },
  })
})

test.each(['star', 'polygon', 'line', 'pen'])('a %s turns about its own middle', tool => {
  const [layer] = commands({
    tool,
    id: 'x',
    points: [
      [100, 40],
      [300, 80],
    ],
  })
  const middle = { 'anchor.x': 200, 'anchor.y': 60, 'position.x': 200, 'position.y': 60 }
  expect(layer!.props).toEqual(middle)
})

test('the colour of a drawn shape is that of its paint', () => {
  const points = [
    [0, 0],
    [9, 9],
  ]
  const style = (prop: string): CursorStep => ({ tool: 'style', id: 'x', prop, value: '#ff0000ff' })
  const [star, line] = (['star', 'line'] as const).map(tool => ({ tool, id: 'x', points }))
  const path = { target: 'x-paint', prop: 'color' }
  expect(commands(star!, style('fill.color')).at(-1)).toMatchObject({ op: 'set_prop', path })
  expect(commands(line!, style('stroke.color')).at(-1)).toMatchObject({ op: 'set_prop', path })
  expect(commands(star!, { ...style('fill.color'), tool: 'key', time: 0 }).slice(-2)).toMatchObject([
    { op: 'reset_prop', path },
    { op: 'set_key', path },
  ])
  expect(() => commands(line!, style('fill.color'))).toThrow('shape_fill')
  expect(commands({ ...style('fill.color'), id: 'card' })).toMatchObject([{ path: { target: 'card' } }])
})

test('a mask is drawn on the stage and lies in its layer', () => {
  const [mask] = commands({
    tool: 'mask',
    id: 'cut',
    target: 'card',
    points: [
      [100, 50],
      [100, 70, 0, 0, 0, 4],
      [80, 50],
    ],
  })
  const { points } = (mask!.props as { path: { points: { pos: number[]; out: number[] }[] } }).path
  expect(points[1]!.pos.map(Math.round)).toEqual([10, 0])
  expect(points[1]!.out.map(Math.round)).toEqual([2, 0])
})

test.each([
  [{ tool: 'magic', id: 'x' }, '모르는 도구'],
  [{ tool: 'constructor', id: 'x' }, '모르는 도구'],
  [
    {
      tool: 'pen',
      id: 'x',
      points: [
        [1, 2],
        ['a', 3],
      ],
    },
    '점은',
  ],
  [{ tool: 'rect', id: 'x' }, 'points'],
  [{ tool: 'style', id: 'nobody', prop: 'opacity', value: 1 }, '대상'],
])('a step that makes no sense names its place: %j', (step, message) => {
  expect(() => commands({ tool: 'select', id: 'x' }, step as CursorStep)).toThrow(`1번 커서의 2단계: `)
  expect(() => commands(step as CursorStep)).toThrow(message)
})

test('no step takes more than four edits', () => {
  const drag = [
    [0, 0],
    [10, 10],
  ]
  for (const tool of ['rect', 'ellipse', 'line', 'arrow', 'star', 'polygon', 'pencil', 'pen']) {
    expect(commands({ tool, id: tool, points: drag, closed: true, stroke: 2 }).length).toBeLessThanOrEqual(4)
  }
})
