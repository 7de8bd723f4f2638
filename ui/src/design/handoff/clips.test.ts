import { expect, test } from 'vitest'
import { newClip } from '../../timeline/scene/edits/media'
import { blank } from '../../timeline/scene/opening'
import type { Clip, Scene } from '../../timeline/scene/scene'
import type { EditorMediaEntry } from '../../native/commands'
import { clipsFrom, putPictures } from './clips'

const picture = (node: string, id: string) => ({
  node,
  title: node,
  item: { id, name: `${node}.png`, kind: 'image', duration: 0 } as EditorMediaEntry,
})
const clip = (kind: Clip['kind'], layer: number, start = 0, end = 600): Clip => ({
  ...newClip(kind, 'title', `${kind} ${layer}`, start, end),
  layer,
})
const film = (...tracks: Clip[]): Scene => ({ ...blank('film'), tracks })
const put = (scene: Scene, at: number, ...pictures: ReturnType<typeof picture>[]) =>
  putPictures('poster', pictures, at)(scene)
const layerOf = (scene: Scene, node = 'moon') => clipsFrom(scene, 'poster', node)[0]!.layer

test('new pictures lie above everything that is seen with them, but below cameras', () => {
  const scene = film(clip('media', 1), clip('ui-component', 2, 0, 90), clip('ui-component', 5), clip('camera', 90))
  expect(layerOf(put(scene, 30, picture('moon', 'm1')))).toBe(6)
  expect(layerOf(put(scene, 600, picture('moon', 'm1')))).toBe(1) // follows the film
  const cards = film(clip('ui-component', 1), clip('ui-component', 2, 300))
  expect(layerOf(put(cards, 0, picture('moon', 'm1')))).toBe(3) // a lane of its own
  const two = put(scene, 0, picture('moon', 'm1'), picture('hill', 'm2'))
  expect([layerOf(two), layerOf(two, 'hill')]).toEqual([6, 6])
})

test('pictures that are there already change wherever they are, and keep everything else', () => {
  const [moon] = clipsFrom(put(film(), 0, picture('moon', 'm1')), 'poster', 'moon') as [Clip]
  const own = { ...moon, layer: 3, transform: { x: 20 }, look: { blur: 2 }, label: 'night' }
  const copy = { ...moon, id: 'copy', start_frame: 400, end_frame: 450 }
  const locked = { ...copy, id: 'locked', locked: true }
  const scene = film(own, copy, locked, clip('ui-component', 5))
  const after = put(scene, 100, picture('moon', 'm2'))
  const shown = (clip: Clip) => ({ ...clip, params: { media_id: 'm2' } })
  expect(after.tracks).toEqual([shown(own), shown(copy), locked, scene.tracks[3]])
  expect(put(after, 100, picture('moon', 'm2'))).toBe(after)
  // Another part of the design, or another design, is a new picture.
  expect(put(after, 100, picture('hill', 'm3')).tracks).toHaveLength(5)
  expect(putPictures('other', [picture('moon', 'm3')], 0)(after).tracks).toHaveLength(5)
})
