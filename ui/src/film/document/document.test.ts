import { expect, test } from 'vitest'
import { complete, layerTree, lookOf, unusedBoards, type Layer } from './document'
import { layerWith as layer } from './fixtures'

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
test('an artboard that fills a shape is in use', () => {
  const tile = { id: 'tile', kind: 'shape_pattern', enabled: true, props: { image: { text: 'tile' } } }
  const card = layer('card', {
    parts: { shapes: [{ id: 'fill', kind: 'shape_fill', enabled: true, children: [tile] }] },
  })
  const board = (id: string, layers: Layer[] = []) => ({ id, name: id, width: 10, height: 10, layers })
  const film = complete({
    ...{ width: 10, height: 10, fps: { num: 30, den: 1 }, background: '#000000', overlay: 'over' },
    scenes: [{ id: 'one', name: '', range: { start: 0, end: 1 }, artboard: 'main' }],
    artboards: [board('main', [card]), board('tile'), board('over'), board('left')],
  })
  expect(unusedBoards(film).map(({ id }) => id)).toEqual(['left'])
})
