import { expect, test } from 'vitest'
import type { Project, Scene } from '../document/document'
import { layerWith } from '../document/fixtures'
import { timeAfter } from './revisit'

const scene = (id: string, start: number, end: number, artboard = id): Scene => ({
  id,
  name: id,
  range: { start, end },
  artboard,
})
const board = (id: string, ...layers: ReturnType<typeof layerWith>[]) => ({ id, name: id, width: 9, height: 9, layers })
const [text, moved] = [
  layerWith('text', { range: { start: 1, end: 2 } }),
  layerWith('text', { range: { start: 2, end: 3 } }),
]
const logo = layerWith('logo', { kind: { type: 'artboard', artboard: 'logo' } })
const boards = [board('a'), board('b', text), board('c', logo), board('logo', text)]
const film = (scenes: Scene[], artboards = boards, overlay?: string) =>
  ({ scenes, artboards, overlay, fps: { num: 10, den: 1 } }) as Project
const whole = film([scene('b', 5, 10), scene('a', 0, 5), scene('c', 10, 15)]) // files may have them in any order
const withBoard = (changed: Project['artboards'][0], overlay?: string) =>
  film(
    whole.scenes,
    boards.map(board => (board.id === changed.id ? changed : board)),
    overlay,
  )

test.each<[string, Project, Project, number, number]>([
  [
    'a scene gets shorter',
    film([scene('a', 0, 8), scene('b', 8, 13)]),
    film([scene('a', 0, 5), scene('b', 5, 10)]),
    6,
    4.9,
  ],
  [
    'a scene before gets shorter',
    film([scene('a', 0, 8), scene('b', 8, 13)]),
    film([scene('a', 0, 5), scene('b', 5, 10)]),
    9,
    6,
  ],
  [
    'the scene goes',
    film([scene('a', 0, 5), scene('b', 5, 10), scene('c', 10, 15)]),
    film([scene('a', 0, 5), scene('c', 5, 10)]),
    5,
    4.9,
  ],
  ['the halves of a scene are joined', film([scene('a', 0, 5), scene('b', 5, 10)]), film([scene('a', 0, 10)]), 7, 7],
  ['a scene comes back', film([scene('a', 0, 5)]), film([scene('a', 0, 5), scene('b', 5, 10)]), 1, 5],
  ['a layer of this scene changes', whole, withBoard(board('b', moved)), 9, 9],
  ['a layer of another scene changes', whole, withBoard(board('b', moved)), 1, 6],
  ['a layer of another scene goes', whole, withBoard(board('b')), 12, 6],
  ['a layer on an inner board changes', whole, withBoard(board('logo', moved)), 12, 12],
  ['a layer on an inner board of another scene changes', whole, withBoard(board('logo', moved)), 1, 10],
  [
    'a layer above all scenes changes',
    film(whole.scenes, boards, 'logo'),
    withBoard(board('logo', moved), 'logo'),
    1,
    1,
  ],
  ['nothing changes', whole, whole, 1, 1],
])('%s', (_, before, after, from, to) => {
  const seen = before.scenes.find(({ range }) => range.start <= from && from < range.end)!
  expect(timeAfter(before, after, seen, from, 0.1)).toBeCloseTo(to)
})
