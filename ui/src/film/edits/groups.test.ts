import { expect, test } from 'vitest'
import { apply, multiply, ownMatrix, type Matrix, type Placement } from '../../kit/picture/geometry'
import type { Artboard, Key, Layer, Props } from '../document/document'
import type { Command } from '../document/command'
import { layerWith } from '../document/fixtures'
import { groupLayers, ungroupLayer } from './groups'

const key = (time: number, value: number): Key => ({ time, value, interp: { type: 'smooth' } })
const layer = (id: string, props: Props, more: Partial<Layer> = {}) =>
  layerWith(id, { kind: { type: 'group' }, range: { start: 0, end: 5 }, props, ...more })
const matrixOf = (props: Props): Matrix => {
  const number = (name: string, otherwise = 0) => Number(props[name] ?? otherwise)
  const placement: Placement = {
    x: number('position.x'),
    y: number('position.y'),
    anchorX: number('anchor.x'),
    anchorY: number('anchor.y'),
    rotation: number('rotation'),
    skewX: number('skew.x'),
    skewY: number('skew.y'),
    scaleX: number('scale.x', 1),
    scaleY: number('scale.y', 1),
  }
  return ownMatrix(placement)
}
function ungroup(group: Layer, child: Layer): Command[] | null {
  const board: Artboard = { id: 'b', name: '', width: 1, height: 1, layers: [{ ...child, parent: group.id }, group] }
  return ungroupLayer(board, group, 0.5)
}
const valuesOf = (commands: Command[], op = 'set_prop') =>
  Object.fromEntries(
    commands
      .filter(command => command.op === op)
      .map(({ path, value, keys }) => [
        (path as { prop: string }).prop,
        value ?? (keys as Key[]).map(key => key.value),
      ]),
  ) as Props

test('each group has a name of its own', () => {
  const layers = [layer('a', {}), layer('b', {}, { name: '그룹' })]
  const board: Artboard = { id: 'board', name: '', width: 1, height: 1, layers }
  const now = {} as Parameters<typeof groupLayers>[4]
  expect(groupLayers(board, [layers[0]!], 'c', null, now)[0]).toMatchObject({ name: '그룹 2' })
})
test('layers that come into a group are drawn together, in front of what was between them', () => {
  const layers = ['a', 'b', 'c', 'd'].map(id => layer(id, {}))
  const board: Artboard = { id: 'board', name: '', width: 1, height: 1, layers }
  const commands = groupLayers(board, [layers[0]!, layers[2]!], 'g', null, {} as Parameters<typeof groupLayers>[4])
  expect(commands[0]).toMatchObject({ op: 'add_layer', index: 3 })
  expect(commands.filter(({ op }) => op === 'reorder_layer')).toEqual([{ op: 'reorder_layer', layer: 'a', index: 1 }])
})
test('layers stay where they are when their group goes, however it was turned and sized', () => {
  const child = { 'position.x': 300, 'position.y': 200, 'anchor.x': 50, 'anchor.y': 20, rotation: 30, 'scale.x': 1.5 }
  const groups: Props[] = [
    { 'position.x': 40 },
    { 'scale.x': 2, 'scale.y': 2, rotation: 400 },
    { 'scale.x': -1 },
    { 'scale.x': 0.5, 'scale.y': 3, rotation: -70, 'anchor.x': 90, 'position.y': 7 },
    { 'skew.x': 20, 'skew.y': -10 },
  ]
  for (const props of groups)
    for (const own of [child, { ...child, rotation: 0 }]) {
      const [before, after] = [
        multiply(matrixOf(props), matrixOf(own)),
        matrixOf({ ...own, ...valuesOf(ungroup(layer('g', props), layer('c', own))!) }),
      ]
      for (const point of [
        [0, 0],
        [100, 0],
        [0, 100],
      ] as const)
        apply(before, point).forEach((value, axis) => expect(apply(after, point)[axis]).toBeCloseTo(value, 2))
    }
})
test('layers take over how their group comes in', () => {
  const channels = { 'position.x': { keys: [key(0, -500), key(1, 0)] }, opacity: { keys: [key(0, 0), key(1, 1)] } }
  const commands = ungroup(layer('g', {}, { channels }), layer('c', { 'position.x': 300, opacity: 0.5 }))!
  expect(valuesOf(commands, 'set_channel')).toEqual({ 'position.x': [-200, 300], opacity: [0, 0.5] })
  expect(commands.map(({ op }) => op)).toEqual([
    'reset_prop',
    'set_channel',
    'reset_prop',
    'set_channel',
    'set_parent',
    'remove_layer',
  ])

  const grows = { 'scale.x': { keys: [key(0, 0), key(1, 1)] }, 'scale.y': { keys: [key(0, 0), key(1, 1)] } }
  expect(
    valuesOf(
      ungroup(
        layer('g', { 'anchor.x': 100, 'position.x': 100 }, { channels: grows }),
        layer('c', { 'position.x': 300, rotation: 20 }),
      )!,
      'set_channel',
    ),
  ).toEqual({ 'position.x': [100, 300], 'scale.x': [0, 1], 'scale.y': [0, 1] })
})
test('a locked layer leaves its group too, and stays locked', () => {
  const commands = ungroup(layer('g', { 'position.x': 40 }), layer('c', {}, { locked: true }))!
  expect(commands.map(({ op, locked }) => (op === 'set_locked' ? locked : op))).toEqual([
    false,
    'set_prop',
    'set_parent',
    true,
    'remove_layer',
  ])
})
test('movements that differ are added frame by frame', () => {
  const steady = (time: number, value: number): Key => ({ time, value, interp: { type: 'linear' } })
  const moving = (end: number, to: number) => ({ 'position.x': { keys: [steady(0, 0), steady(end, to)] } })
  const commands = ungroup(layer('g', {}, { channels: moving(1, 90) }), layer('c', {}, { channels: moving(2, 8) }))!
  expect(valuesOf(commands, 'set_channel')).toEqual({ 'position.x': [0, 47, 94, 96, 98] })
})
test('what its layers could not do alone keeps a group together', () => {
  const turns = layer('g', {}, { channels: { rotation: { keys: [key(0, 0), key(1, 90)] } } })
  expect(ungroup(turns, layer('c', { 'position.x': 300 }))).toBeNull()
  expect(
    ungroup(
      layer('g', { 'scale.x': 2 }),
      layer('c', {}, { channels: { rotation: { keys: [key(0, 0), key(1, 90)] } } }),
    ),
  ).toBeNull()
})
