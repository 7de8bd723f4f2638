import { expect, it } from 'vitest'
import type { Project } from '../../film/document/document'
import { edit, type Command } from '../document/edit'
import { emptyDesign } from '../document/read'
import type { Sending } from '../tools/tools'
import { convert } from './convert'
import { layersFrom, merge } from './merge'
import { addScenes, placesIn, shapedFor } from './places'
import { applyTo, emptyFilm } from './testing'

const frame = (id: string, x: number, y = 0): Command => ({
  op: 'add',
  node: { id, name: id, kind: 'frame', x, y, w: 100, h: 200, duration: 1000 },
})
// Two rows, drawn in another order.
const { design } = edit(emptyDesign(), [
  frame('last', 0, 300),
  frame('second', 110, -20),
  frame('first', 0),
  { op: 'add', node: { id: 'star', kind: 'shape', x: 150, y: 20, w: 10, h: 10 } },
])
const all = ['last', 'second', 'first', 'star']

function send(found: Project, nodeIds: string[], target?: Sending['target']) {
  const film = shapedFor(found, design, nodeIds)
  const places = placesIn(film, design, { nodeIds, target })
  const wanted = places.map(({ board, range, nodes }) => {
    const known = layersFrom(board, design.id)
    const pictures = { pictures: new Map(), pictureOf: () => null, familyOf: () => '' }
    return { board, range, wanted: convert({ design, fps: film.fps, board, known, ...pictures }, nodes) }
  })
  const { commands } = merge(film, design.id, wanted)
  return { film: applyTo(film, [...addScenes(film, places), ...commands]), places, commands }
}
const layout = ({ artboards }: Project) =>
  artboards.map(({ layers }) => layers.map(({ id, props = {} }) => [id, props['position.x'], props['position.y']]))

it('frames get a scene each, in reading order, and find it again', () => {
  const { film, places } = send(emptyFilm(), all, { newScene: {} })
  expect(places.map(({ name, at, nodes }) => [name, at, nodes])).toEqual([
    ['first', 4, ['first']],
    ['second', 5, ['second', 'star']],
    ['last', 6, ['last']],
  ])
  expect(layout(film)).toEqual([
    [],
    [['first', 300, 420]],
    [
      ['second', 300, 420],
      ['star', 295, 365],
    ],
    [['last', 300, 420]],
  ])
  expect(send(film, all).commands).toEqual([])
  expect(placesIn(film, design, { nodeIds: ['last'] })).toMatchObject([{ name: 'last', id: film.scenes[3]!.id }])
})

it('frames stay side by side in a scene that exists, also if one of them is sent again', () => {
  const { film } = send(emptyFilm(), ['first', 'second'], { sceneId: 'intro' })
  expect(layout(film)).toEqual([
    [
      ['second', 355, 410],
      ['first', 245, 430],
    ],
  ])
  expect(send(film, ['first']).commands).toEqual([])
  // Others don't cover them.
  expect(placesIn(film, design, { nodeIds: ['last'] })).toMatchObject([{ name: 'last', at: 4 }])
})

it('a film that is made for frames has their size', () => {
  const { film } = send({ ...emptyFilm(), scenes: [] }, ['first', 'second'])
  expect([film.width, film.height]).toEqual([100, 200])
  expect(layout(film)).toEqual([[], [['first', 50, 100]], [['second', 50, 100]]])
})
