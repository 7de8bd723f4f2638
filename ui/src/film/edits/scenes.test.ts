import { expect, test } from 'vitest'
import type { Command } from '../document/command'
import type { Layer, Project, Range, Scene } from '../document/document'
import { filmLasting, reorderScene, resizeScene } from './scenes'

const scene = (id: string, start: number, end: number): Scene => ({ id, name: id, range: { start, end }, artboard: id })
const scenes = [scene('a', 0, 4), scene('b', 4, 6), scene('c', 7, 10)] // there is a gap of a second before c
const starts = (moved: number, index: number) => {
  const places = new Map(scenes.map(scene => [scene.id, scene.range.start]))
  for (const { scene, to } of reorderScene(scenes, scenes[moved]!, index) as unknown as {
    scene: string
    to: number
  }[]) {
    places.set(scene, to)
    const all = scenes
      .map(({ id, range }) => [places.get(id)!, places.get(id)! + range.end - range.start] as const)
      .sort((a, b) => a[0] - b[0])
    all.slice(1).forEach(([start], at) => expect(start).toBeGreaterThanOrEqual(all[at]![1])) // no step makes scenes overlap
  }
  return [...places.values()]
}
test.each([
  [0, 0, [0, 4, 7]],
  [0, 1, [2, 0, 7]],
  [0, 2, [6, 0, 3]],
  [1, 0, [2, 0, 7]],
  [2, 0, [3, 7, 0]],
  [2, 1, [0, 7, 4]],
])('scene %i before the other %i', (moved, index, wanted) => expect(starts(moved, index)).toEqual(wanted))

test('what lasted to the end of a longer scene still does', () => {
  const layer = (id: string, end: number, kind: object = { type: 'text' }, locked = false) =>
    ({ id, kind, locked, range: { start: 1, end } }) as Layer
  const media = { type: 'media', media: 'film' }
  const layers = [
    layer('whole', 4),
    layer('late', 4.5),
    layer('short', 3),
    layer('film', 4, media),
    layer('locked', 4, undefined, true),
  ]
  const project = {
    scenes,
    artboards: scenes.map(({ id }) => ({ id, layers })),
    media: [{ id: 'film', kind: 'video' }],
  } as unknown as Project
  const ends = (film: number) => endsIn(resizeScene(project, scenes[0]!, 6, () => film))
  const endsIn = (commands: Command[]) =>
    commands.flatMap(command =>
      'range' in command ? `${command.layer as string} ${(command.range as Range).end}` : [],
    )
  expect(ends(9)).toEqual(['whole 6', 'late 6', 'film 6', 'locked 6'])
  expect(ends(4.5)).toEqual(['whole 6', 'late 6', 'film 5.5', 'locked 6'])
  expect(ends(3)).toEqual(['whole 6', 'late 6', 'locked 6'])
  expect(resizeScene(project, scenes[0]!, 3, () => 9)).toHaveLength(1)
  const shared = { ...project, scenes: [...scenes, { ...scenes[1]!, artboard: 'a' }] }
  expect(resizeScene(shared, scenes[0]!, 6, () => 9)).toHaveLength(1)
  // The same for what lies over the whole film of ten seconds.
  const over = [layer('logo', 10), layer('song', 10, media), layer('title', 4)]
  const film = { ...project, artboards: [...project.artboards, { id: 'over', layers: over }], overlay: 'over' }
  expect(endsIn(filmLasting(film as Project, 5, () => 12))).toEqual(['logo 15', 'song 13'])
  expect(endsIn(resizeScene(film as Project, scenes[1]!, 3, () => 20))).toEqual(['logo 11', 'song 11'])
})
