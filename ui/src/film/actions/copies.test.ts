import { expect, test, vi } from 'vitest'
import type { Command } from '../document/command'
import { layerWith } from '../document/fixtures'
import type { Layer } from '../document/document'

const layers = vi.hoisted(() => new Map<string, Layer>())
vi.mock('../film.svelte', () => ({
  film: { layers: { get: () => ({ board: { layers: [...layers.values()] } }) }, layer: (id: string) => layers.get(id) },
}))
const { copyLayers, moveOn } = await import('./copies')

const put = (id: string, x: number, more: Partial<Layer> = {}) => {
  const layer = layerWith(id, { props: { 'position.x': x }, ...more })
  layers.set(id, layer)
  return layer
}
const moved = (commands: Command[]) => commands.map(({ path, value }) => [(path as { target: string }).target, value])

test('a copy is cut by the copy of its matte', () => {
  const [text, bar] = [
    put('text', 0, {
      mask: { layer: 'bar', mode: 'alpha' } as Layer['mask'],
      clips: [{ layer: 'hole' }] as Layer['clips'],
    }),
    put('bar', 0),
  ]
  const { ids, commands } = copyLayers([text, bar])
  expect(commands).toContainEqual({
    op: 'set_mask',
    layer: ids.get('text'),
    mask: { layer: ids.get('bar'), mode: 'alpha' },
  })
  expect(commands).toContainEqual({ op: 'set_layer', layer: ids.get('text'), clips: [{ layer: 'hole' }] })
  expect(copyLayers([text]).commands.filter(({ op }) => op !== 'set_layer')).toHaveLength(1)
})

test('copies move on only if all of them did', () => {
  const first = put('first', 100)
  const second = put(copyLayers([first]).ids.get('first')!, 140)
  const next = copyLayers([second]).ids
  expect(moved(moveOn([second], next))).toEqual([[next.get(second.id), 180]])
  expect(moveOn([first, second], copyLayers([first, second]).ids)).toEqual([])
})
