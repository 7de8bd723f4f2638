import { expect, test } from 'vitest'
import { layerTree, lookOf, type Layer } from './document'

const layer = (id: string, more: Partial<Layer> = {}): Layer => ({
  id,
  name: id,
  kind: { type: 'shape' },
  range: { start: 0, end: 1 },
  locked: false,
  visible: true,
  blend: 'normal',
  ...more,
})

test('the tree shows the topmost layer first and children below their parent', () => {
  const layers = [
    layer('sky'),
    layer('wall', { parent: 'house' }),
    layer('roof', { parent: 'house' }),
    layer('house'),
    layer('lost', { parent: 'gone' }),
  ]
  const rows = (open: boolean) =>
    layerTree(layers, () => open).map(row => `${'-'.repeat(row.depth)}${row.layer.id}${row.children ? '+' : ''}`)
  expect(rows(true)).toEqual(['lost', 'house+', '-roof', '-wall', 'sky'])
  expect(rows(false)).toEqual(['lost', 'house+', 'sky'])
})
test('looks', () => {
  const media = [{ id: 'song', kind: 'audio' as const, path: 'a.ogg' }]
  expect(lookOf(layer('a', { kind: { type: 'media', media: 'song' } }), media)).toBe('sound')
  expect(
    lookOf(
      layer('a', { kind: { type: 'solid' }, parts: { effects: [{ id: 's', kind: 'sim_snow', enabled: true }] } }),
      [],
    ),
  ).toBe('cloud')
})
