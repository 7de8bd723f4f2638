import { expect, test } from 'vitest'
import type { Key, Layer } from '../../film/document/document'
import { layerWith as layer } from '../../film/document/fixtures'
import { dropLayers, refsAt, timelineRows, type PropRow } from './rows'

const key = (time: number): Key => ({ time, value: 0, interp: { type: 'linear' } })
const moon = layer('moon', {
  channels: {
    'position.x': { keys: [key(0), key(2)] },
    'position.y': { keys: [key(0), key(1)] },
    opacity: { keys: [] },
  },
  parts: { effects: [{ id: 'glow', kind: 'outer_glow', enabled: true, channels: { size: { keys: [key(1)] } } }] },
})

test('an open layer shows what has keys', () => {
  const rows = timelineRows([layer('sky'), moon], id => id === 'moon')
  expect(rows.map(row => (row.kind === 'prop' ? row.name : row.id))).toEqual(['moon', '위치', '바깥 빛 · 크기', 'sky'])
  expect(rows[1]!.kind === 'prop' && rows[1]!.keys.map(key => key.time)).toEqual([0, 1, 2])
  expect(timelineRows([layer('sky'), moon], () => false, 'SK').map(row => row.id)).toEqual(['sky'])
})
test('letters that move in one way share a row', () => {
  const letter = (start: number, prop: string) => ({ prop, start, end: start + 1, keys: [key(start)] })
  const title = layer('title', { char_channels: [letter(0, 'offset.y'), letter(1, 'offset.y'), letter(0, 'opacity')] })
  const [head, ...rows] = timelineRows([title], () => true)
  expect(head).toMatchObject({ opens: true })
  expect(rows.map(row => row.kind === 'prop' && [row.name, row.keys.length])).toEqual([
    ['글자 · 이동', 2],
    ['글자 · 불투명도', 1],
  ])
  expect(refsAt(rows[0] as PropRow, 1)).toEqual([{ owner: 'title', prop: 'offset.y[1..2]', time: 1 }])
})

const [a, b, c] = [layer('a'), layer('b'), layer('c', { parent: 'b' })]
const now = { find: () => undefined, time: () => 0 }
test.each([
  [
    'above the top',
    a,
    c,
    'above',
    [
      { op: 'set_parent', layer: 'a', parent: 'b' },
      { op: 'reorder_layer', layer: 'a', index: 2 },
    ],
  ],
  [
    'below another',
    c,
    a,
    'below',
    [
      { op: 'set_parent', layer: 'c', parent: null },
      { op: 'reorder_layer', layer: 'c', index: 0 },
    ],
  ],
  ['where it is', b, a, 'above', []],
  ['into its own child', b, c, 'into', []],
] as const)('%s', (_, moved, target, where, commands) => {
  expect(dropLayers([a, b, c], [moved], target, where, now)).toEqual(commands)
})
test('what stands above a group in the list is drawn above everything in it', () => {
  const group = (id: string) => layer(id, { kind: { type: 'group' } })
  const [van, box] = [group('van'), group('box')]
  const [wheel, slot] = [layer('wheel', { parent: 'van', locked: true }), layer('slot', { parent: 'box' })]
  const all = [wheel, van, slot, box, a]
  const after = (moved: Layer[], target: Layer, where: 'above' | 'below') =>
    dropLayers(all, moved, target, where, now).reduce(
      (order, { op, layer, index }) => {
        if (op !== 'reorder_layer') return order
        const others = order.filter(id => id !== layer)
        return [...others.slice(0, index as number), layer as string, ...others.slice(index as number)]
      },
      all.map(({ id }) => id),
    )
  expect(after([van], box, 'above')).toEqual(['slot', 'box', 'wheel', 'van', 'a'])
  expect(after([box], van, 'below')).toEqual(['slot', 'box', 'wheel', 'van', 'a'])
  expect(after([a], van, 'below')).toEqual(['a', 'wheel', 'van', 'slot', 'box'])
  expect(after([a, van], slot, 'below')).toEqual(['wheel', 'van', 'a', 'slot', 'box'])
  expect(dropLayers(all, [box], van, 'above', now)).toEqual([])
})
