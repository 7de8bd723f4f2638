import { expect, test } from 'vitest'
import type { Layer } from '../document/document'
import { offers } from './parts'
import type { PartDef } from '../document/tables.svelte'

const layer: Layer = {
  id: 'a',
  name: '',
  kind: { type: 'shape' },
  range: { start: 0, end: 1 },
  locked: false,
  visible: true,
  blend: 'normal',
  props: { 'size.width': 40 },
}
const kind = (kind: string, layers: string[] = []): PartDef => ({
  kind,
  label: '',
  lists: ['effects'],
  layers,
  children: false,
  props: [],
})

test('only effects that work by themselves are offered', () => {
  const names = offers(
    layer,
    'effects',
    [
      kind('outer_glow'),
      kind('sim_snow'),
      kind('sim_particles'),
      kind('sim_wind'),
      kind('material_mix'),
      kind('mosaic', ['text']),
    ],
    (_, kind) => [{ op: 'add_part', layer: 'a', list: 'effects', kind }],
  ).map(offer => offer.commands()[0]!.kind)
  expect(names.sort()).toEqual(['material_mix', 'outer_glow', 'sim_particles', 'sim_snow'])
})
test('a new shape stands in the middle of the one that is there, in a colour that shows on it', () => {
  const commands = offers(layer, 'shapes', [], () => [])[0]!.commands() as any[]
  const [shape, outline, fill] = commands.slice(-3)
  expect(commands.map(({ kind }) => kind).slice(0, 2)).toEqual(['shape', 'shape_rect']) // the shape as it was before
  expect([outline.parent, fill.parent]).toEqual([shape.id, shape.id])
  expect(outline).toMatchObject({ kind: 'shape_rect', props: { 'center.x': 20, 'center.y': 50 } })
  expect(fill.props.color).toBe('#6b8fd6ff') // because the layer is white
  expect(shape.id).toMatch(/^[a-z0-9_-]+$/)
})
test('a rectangle can be repeated as it was drawn, and so can its last shape', () => {
  const names = offers(layer, 'shapes', [], () => [])
  const repeat = names.find(({ name }) => name === '반복')!.commands() as any[]
  expect(repeat.map(({ kind }) => kind)).toEqual(['shape', 'shape_rect', 'shape_fill', 'shape_repeat'])
  expect(repeat[3]).toMatchObject({ parent: repeat[0].id, props: { 'position.x': 48, 'anchor.x': 20, 'anchor.y': 50 } })
})
test('a shape is put into a path, not beside it', () => {
  const corners = [[0, 0], [0, 90], [90, 90]].map(pos => ({ pos })) // prettier-ignore
  const path = { id: 'p', kind: 'shape_bezier', enabled: true, props: { path: { closed: true, points: corners } } }
  const drawn = {
    ...layer,
    parts: { shapes: [{ id: 's', kind: 'shape', enabled: true, children: [path] }] },
  } as unknown as Layer
  const [, outline] = offers(drawn, 'shapes', [], () => [])[1]!.commands() as any[]
  expect(outline.props).toEqual({ 'center.x': 30, 'center.y': 60, 'radius.x': 18, 'radius.y': 18 })
})
