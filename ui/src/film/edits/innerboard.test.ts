import { expect, test } from 'vitest'
import type { Layer, Project } from '../document/document'
import { layerWith } from '../document/fixtures'
import { bringBoards, nestLayers } from './innerboard'

// Each layer is above the one before it.
const film = (...layers: [id: string, more?: Partial<Layer>][]) => {
  const board = {
    id: 'main',
    name: 'main',
    width: 100,
    height: 50,
    layers: layers.map(([id, more]) => layerWith(id, more)),
  }
  return { project: { artboards: [board], scenes: [] as unknown } as Project, board }
}
const nest = ({ project, board }: ReturnType<typeof film>, ...ids: string[]) => {
  let count = 0
  const chosen = board.layers.filter(({ id }) => ids.includes(id))
  return nestLayers(project, board, chosen, 'new', start => `${start}-${count++}`)
}

test('layers keep their times, their links and what belongs to them', () => {
  const made = nest(
    film(
      ['ground'],
      ['matte', { visible: false, range: { start: 2, end: 4 } }],
      ['cut', { mask: { layer: 'matte', mode: 'alpha' }, range: { start: 1, end: 3 }, locked: true }],
      ['child', { parent: 'cut', range: { start: 1, end: 3 } }],
    ),
    'cut',
  )
  if (typeof made === 'string') throw made
  const of = (op: string) => made.commands.filter(command => command.op === op)
  expect(of('add_layer').map(({ artboard, name, range }) => [artboard, name, range])).toEqual([
    ['board-1', 'matte', { start: 2, end: 4 }],
    ['board-1', 'cut', { start: 1, end: 3 }],
    ['board-1', 'child', { start: 1, end: 3 }],
    ['main', 'new', { start: 1, end: 4 }],
  ])
  expect(of('add_layer').at(-1)).toMatchObject({ id: made.id, index: 4, props: { 'time.source_in': 1 } })
  expect(of('remove_layer').map(({ layer }) => layer)).toEqual(['matte', 'cut'])
})

const late = { start: 1, end: 2 }
test.each<[string, ReturnType<typeof film>, string[], string | number]>([
  ['a layer in between', film(['a'], ['b'], ['c']), ['a', 'c'], '“b”'],
  ['a hidden one in between', film(['a'], ['b', { visible: false }], ['c']), ['a', 'c'], 3],
  ['one that is only seen with the upper one', film(['a', { range: late }], ['b'], ['c']), ['a', 'c'], 3],
  ['one that is only seen with the lower one', film(['a'], ['b'], ['c', { range: late }]), ['a', 'c'], 0],
  [
    'half of a group',
    film(['g', { kind: { type: 'group' } }], ['a', { parent: 'g' }], ['b', { parent: 'g' }]),
    ['a'],
    '“g”',
  ],
  ['a matte that others need', film(['m'], ['a', { mask: { layer: 'm', mode: 'alpha' } }]), ['m'], '“a”'],
  ['a layer that mixes with those below', film(['a'], ['b', { blend: 'multiply' }]), ['a', 'b'], '“b”'],
  ['glass', film(['a', { parts: { effects: [{ id: 'g', kind: 'liquid_glass', enabled: true }] } }]), ['a'], '“a”'],
  ['the same one alone', film(['a'], ['b', { blend: 'multiply' }]), ['b'], 2],
])('%s', (_, on, ids, expected) => {
  const made = nest(on, ...ids)
  if (typeof made === 'string') expect(made).toContain(expected)
  else expect(made.commands.findLast(({ op }) => op === 'add_layer')!.index).toBe(expected)
})

test('artboards come along to another film, the inner ones first', () => {
  const board = (id: string, ...layers: Layer[]) => ({ id, name: id, width: 100, height: 50, layers })
  const showing = (id: string, artboard: string) => layerWith(id, { kind: { type: 'artboard', artboard } })
  const filled = layerWith('c', {
    parts: { shapes: [{ id: 'p', kind: 'shape_image', enabled: true, props: { image: { text: 'inner' } } }] },
  })
  const from = { artboards: [board('main'), board('strap', filled), board('inner')] } as unknown as Project
  const layers = [showing('a', 'strap'), showing('b', 'strap')]
  let count = 0
  const bring = (kept: Project['artboards']) => bringBoards(layers, from, kept, start => `${start}-${count++}`)
  const { commands, layers: brought } = bring([])
  const made = commands.filter(({ op }) => op === 'add_artboard')
  expect(made.map(({ name }) => name)).toEqual(['inner', 'strap'])
  expect(brought.map(({ kind }) => kind.artboard)).toEqual([made[1]!.id, made[1]!.id])
  expect(JSON.stringify(commands.find(({ op }) => op === 'add_part'))).toContain(`"${made[0]!.id}"`)
  expect(bring(from.artboards)).toEqual({ commands: [], layers })
})
