import { expect, test } from 'vitest'
import type { Key, Layer, Part } from '../document/document'
import { beginning, ownShape, paintOwn, paintWith } from './shapes'

const grows: Key[] = [
  { time: 0, value: 40, interp: { type: 'linear' } },
  { time: 1, value: 80, interp: { type: 'linear' } },
]
const layer: Layer = {
  id: 'a',
  name: '',
  kind: { type: 'shape', shape: 'ellipse' },
  range: { start: 0, end: 1 },
  locked: false,
  visible: true,
  blend: 'normal',
  props: { 'size.height': 60, 'fill.color': '#ff0000ff', 'stroke.width': 4, 'stroke.color': '#0000ffff' },
  channels: { 'size.width': { keys: grows } },
}

test('what was drawn becomes the first part, with its paint and its movements', () => {
  const commands = ownShape(layer) as any[]
  expect(commands.flatMap(({ kind }) => kind ?? [])).toEqual(['shape', 'shape_ellipse', 'shape_fill', 'shape_stroke'])
  expect(commands[1].props).toEqual({ 'center.y': 30, 'radius.y': 30 })
  expect(commands.filter(({ op }) => op === 'set_channel').map(({ path, keys }) => [path.prop, keys[1].value])).toEqual(
    [
      ['center.x', 40],
      ['radius.x', 40],
    ],
  )
  expect(commands.slice(-2).map(({ props }) => props)).toEqual([
    { color: '#ff0000ff' },
    { color: '#0000ffff', width: 4 },
  ])
  expect(ownShape({ ...layer, parts: { shapes: [{ id: 's', kind: 'shape', enabled: true }] } })).toEqual([])
})

const part = (kind: string, props: Part['props'] = {}, children?: Part[]): Part => ({
  id: kind,
  kind,
  enabled: true,
  props,
  children,
})
test('a gradient spans the shape, and keeps its steps as another one', () => {
  const { props, parent } = paintOwn({ ...layer, channels: {} }, 'shape_linear', '#ff0000ff').at(-1) as any
  expect(parent).toMatch(/^part/)
  expect(props).toMatchObject({ 'start.x': 50, 'start.y': 0, 'end.x': 50, 'end.y': 60 })

  const stops = [{ offset: 0.2, color: '#00ff00ff' }]
  const fill = part('shape_fill', {}, [part('shape_linear', { gradient: { stops } })])
  const shape = part('shape', {}, [part('shape_rect', { 'center.x': 100, width: 40, height: 20 }), fill])
  const drawn = { ...layer, parts: { shapes: [shape] } }
  const [gone, made] = paintWith(drawn, fill, 'shape_radial', '#ff0000ff') as any[]
  expect(gone).toEqual({ op: 'remove_part', part: 'shape_linear' })
  expect(made.props).toMatchObject({ gradient: { stops }, 'center.x': 100, 'center.y': 0, radius: 20 })
  expect(paintWith(drawn, fill, 'solid', '#ff0000ff').at(-1)).toMatchObject({ value: '#00ff00ff' })
  expect(beginning('shape_repeat', shape)).toEqual({ copies: 3, 'position.x': 48, 'anchor.x': 100, 'anchor.y': 0 })
})
