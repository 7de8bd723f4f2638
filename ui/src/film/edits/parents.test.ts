import { expect, test } from 'vitest'
import { apply, multiply, ownMatrix } from '../../kit/picture/geometry'
import { changed } from '../document/ahead'
import type { Key, Layer, PropPath, Props } from '../document/document'
import { layerWith } from '../document/fixtures'
import { valueAt } from '../keys/curves'
import { removeLayers, setParent, type Now } from './parents'
import { parentMatrix, placementOf } from './placing'

const key = (time: number, value: number): Key => ({ time, value, interp: { type: 'smooth' } })
const layer = (id: string, props: Props = {}, more: Partial<Layer> = {}) =>
  layerWith(id, { range: { start: 0, end: 5 }, props, ...more })
const nowOf = (layers: Layer[], time = 1): Now => ({
  find: id => layers.find(layer => layer.id === id),
  time: () => time,
})
// Where three corners of the layer are at a time.
function corners(layer: Layer, { find, time }: Now) {
  const placed = (one: Layer) =>
    placementOf({
      ...one.props,
      ...Object.fromEntries(
        Object.entries(one.channels ?? {}).map(([prop, { keys }]) => [prop, valueAt(keys, time(one))]),
      ),
    })
  const full = multiply(parentMatrix(layer, find, placed), ownMatrix(placed(layer)))
  return [apply(full, [0, 0]), apply(full, [100, 0]), apply(full, [0, 100])].flat()
}
const after = (layer: Layer, commands: ReturnType<typeof setParent>) =>
  commands.reduce<Layer>((layer, command) => {
    if (command.op !== 'set_channel') return changed(layer, command)
    const { prop } = command.path as PropPath
    return { ...layer, channels: { ...layer.channels, [prop]: { keys: command.keys as Key[] } } }
  }, layer)

const turned = layer('turned', { 'position.x': 300, 'position.y': 40, rotation: 30, 'scale.x': 2, 'scale.y': 2 })
const wide = layer('wide', { 'position.x': -50, 'scale.x': 3 }, { parent: 'turned' })
const growing = layer('growing', { 'position.x': 90 }, { channels: { 'scale.x': { keys: [key(1, 0), key(2, 1)] } } })
const own = { 'position.x': 500, 'position.y': 300, 'anchor.x': 50, 'anchor.y': 20, rotation: 15 }
test.each([
  ['a turned one', layer('a', own), 'turned'],
  ['one in another', layer('a', own), 'wide'],
  ['none', layer('a', own, { parent: 'wide' }), null],
  [
    'a turned one while it moves',
    layer('a', own, {
      channels: {
        'position.x': { keys: [key(0, 0), key(2, 900)] },
        'position.y': { keys: [key(0, 10), key(1.5, 50)] },
        rotation: { keys: [key(0, 0), key(2, 90)] },
      },
    }),
    'turned',
  ],
])('a layer stays where it is when its parent becomes %s', (_, moved, parent) => {
  const now = nowOf([turned, wide, moved])
  const next = after(moved, setParent(moved, parent, now))
  expect(next.parent ?? null).toBe(parent)
  corners(next, now).forEach((value, index) => expect(value).toBeCloseTo(corners(moved, now)[index]!, 2))
})
test('a layer that leaves a mirrored parent has its old rotation again', () => {
  const mirrored = layer('mirrored', { rotation: 30, 'scale.x': -1.5 })
  const moved = layer('a', { rotation: 12 })
  const inside = after(moved, setParent(moved, 'mirrored', nowOf([mirrored, moved])))
  const back = after(inside, setParent(inside, null, nowOf([mirrored, inside])))
  expect(back.props!.rotation).toBeCloseTo(12, 4)
})
test('a parent that is about to grow counts with its full size, and one that changes nothing changes no values', () => {
  const moved = layer('a', { 'position.x': 100 })
  expect(setParent(moved, 'growing', nowOf([growing, moved]))).toEqual([
    { op: 'set_prop', path: { target: 'a', prop: 'position.x' }, value: 10 },
    { op: 'set_parent', layer: 'a', parent: 'growing' },
  ])
  expect(setParent(moved, 'g', nowOf([layer('g'), moved]))).toHaveLength(1)
})
test('what is in a group is deleted with it, what only follows a layer stays where it is', () => {
  const group = layer('group', {}, { kind: { type: 'group' } })
  const inside = layer('inside', {}, { parent: 'group' })
  const leader = layer('leader', { 'position.x': 10 })
  const follower = layer('follower', {}, { parent: 'leader', locked: true })
  const all = [inside, group, follower, leader]
  const { commands, gone } = removeLayers(all, [group, leader, inside], nowOf(all))
  expect(gone).toEqual([inside, group, leader])
  expect(commands.map(({ op, layer, path }) => `${op} ${layer ?? (path as PropPath).prop}`)).toEqual([
    'set_locked follower',
    'set_prop position.x',
    'set_parent follower',
    'set_locked follower',
    'remove_layer group',
    'remove_layer leader',
  ])
})
test('what a deleted layer has cut is whole again', () => {
  const [star, ring] = [layer('star'), layer('ring')]
  const photo = layer('photo', {}, { mask: { layer: 'star', mode: 'alpha' }, clips: [{ layer: 'ring' }] })
  const both = layer('both', {}, { clips: [{ layer: 'star' }, { layer: 'ring' }] })
  const all = [star, ring, photo, both]
  expect(removeLayers(all, [star], nowOf(all)).commands).toEqual([
    { op: 'set_mask', layer: 'photo', mask: null },
    { op: 'set_layer', layer: 'photo', clips: [{ layer: 'ring' }] },
    { op: 'set_layer', layer: 'both', clips: [{ layer: 'ring' }] },
    { op: 'remove_layer', layer: 'star', with_children: true },
  ])
})
