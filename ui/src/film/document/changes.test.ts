import { expect, test } from 'vitest'
import { layersToRead, type Change } from './changes'
import type { Project } from './document'
import { layerWith } from './fixtures'

const layer = (id: string) =>
  layerWith(id, {
    parts: {
      effects: [
        { id: `${id}-glow`, kind: 'glow', enabled: true, children: [{ id: `${id}-inner`, kind: 'x', enabled: true }] },
      ],
    },
  })
const project = {
  artboards: [{ id: 'main', name: '', width: 1, height: 1, layers: [layer('a'), layer('b')] }],
} as unknown as Project
const change = (op: Change['op'], target?: string): Change => ({ op, target, field: 'props' })

test.each<[string, Change[], string[] | 'all']>([
  ['a property', [change('updated', 'a')], ['a']],
  ['a part deep inside', [change('updated', 'b-inner'), change('updated', 'b')], ['b']],
  ['a new layer', [change('created', 'c')], 'all'],
  ['a removed layer', [change('removed', 'a')], 'all'],
  ['the project itself', [change('updated')], 'all'],
  ['nothing', [], []],
])('%s', (_, changes, read) => {
  const found = layersToRead(changes, project)
  expect(found === 'all' ? found : [...found]).toEqual(read)
})
