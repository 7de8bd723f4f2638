import { expect, test } from 'vitest'
import type { Node } from '../document/schema'
import { rowsOf } from './lanes'

test('movements at the same time have a row each, so that all can be seen and dragged', () => {
  const node: Node = {
    id: 'card',
    kind: 'shape',
    motion: {
      presets: [{ style: 'Position' }, { style: 'Opacity', start: 500 }],
      tracks: { ROTATION: [{ time: 0, value: 0 }] },
    },
  }
  const seen = (chosen: string[]) =>
    rowsOf([node], new Set(chosen)).map(({ preset, field, bars }) => [preset ?? field, bars[0]?.start])
  expect(seen([])).toEqual([
    [0, 0],
    [1, 500],
  ])
  expect(seen(['card']).at(-1)).toEqual(['ROTATION', undefined])
  expect(new Set(rowsOf([node], new Set(['card'])).map(({ id }) => id)).size).toBe(3)
})
