import { expect, test } from 'vitest'
import { ahead } from './ahead'
import type { Project } from './document'
import { layerWith } from './fixtures'

const layer = (id: string) =>
  layerWith(id, { channels: { opacity: { keys: [{ time: 0, value: 1, interp: { type: 'hold' } }] } } })
const project: Project = {
  width: 1,
  height: 1,
  fps: { num: 30, den: 1 },
  background: '',
  scenes: [],
  artboards: [{ id: 'b', name: '', width: 1, height: 1, layers: [layer('a'), layer('c')] }],
}

test('simple edits show at once, and only where they change something', () => {
  const next = ahead(project, [
    { op: 'set_locked', layer: 'a', locked: true },
    { op: 'set_prop', path: { target: 'a', prop: 'rotation' }, value: 9 },
  ])
  expect(next.artboards[0]!.layers[0]).toMatchObject({ locked: true, props: { rotation: 9 } })
  expect(next.artboards[0]!.layers[1]).toBe(project.artboards[0]!.layers[1])
  expect(ahead(next, [{ op: 'set_locked', layer: 'a', locked: true }])).toBe(next)
  // Properties with keys refuse this edit; other edits wait for the program.
  expect(
    ahead(project, [
      { op: 'set_prop', path: { target: 'a', prop: 'opacity' }, value: 0 },
      { op: 'remove_layer', layer: 'a' },
    ]),
  ).toBe(project)
})
