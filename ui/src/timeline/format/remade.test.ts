import { expect, test } from 'vitest'
import { buildTemplate } from '../../templates/build'
import { templates } from '../../templates/films'
import type { Ratio } from '../../templates/form'
import { usualKit } from '../../templates/usual'
import { readValues } from '../../templates/values'
import { newClip } from '../scene/edits/media'
import type { Clip, Scene } from '../scene/scene'
import { originOf, remade } from './remade'

const sizes = { '16:9': [1920, 1080], '1:1': [1080, 1080], '9:16': [1080, 1920], '4:5': [1080, 1350] } as const
const noSize = () => undefined
const to = (scene: Scene, ratio: Ratio) => {
  const [width, height] = sizes[ratio]
  return remade(scene, { width, height }, noSize, 'auto')!
}
function film(id: string, ratio: Ratio): Scene {
  const template = templates.find(template => template.id === id)!
  const choice = { said: readValues(template), ratio, kit: usualKit }
  const { scene } = buildTemplate(template, choice)
  // The project has files for the pictures.
  const pictures = new Map<unknown, string>(Object.values(choice.said).flatMap((word, at) => [[word, `m1_${at}`]]))
  const params = (clip: Clip) =>
    Object.fromEntries(
      Object.entries(clip.params).map(([key, value]) => [
        key,
        `${value}`.startsWith('sample-') ? pictures.get(value) : value,
      ]),
    )
  const tracks = scene.tracks.map(clip => ({ ...clip, params: params(clip) }))
  return { ...scene, tracks, made_from: originOf(id, choice, scene) }
}
const plain = ({ tracks }: Scene) =>
  tracks
    .map(({ id: _, ...clip }) => JSON.stringify(clip))
    .sort()
    .join('\n')

test('in another format, a film looks as if the template had made it there', () => {
  for (const { id } of templates)
    for (const [from, wanted] of [
      ['9:16', '16:9'],
      ['16:9', '1:1'],
      ['1:1', '4:5'],
    ] as const) {
      const made = film(id, wanted)
      const next = to(film(id, from), wanted)
      expect([id, next.width, next.height, plain(next)]).toEqual([id, made.width, made.height, plain(made)])
      // Back again, nothing has been lost.
      expect(plain(to(next, from))).toBe(plain(film(id, from)))
    }
})

test('what was changed since stays changed', () => {
  const scene = film('compare', '9:16')
  const words = scene.tracks.find(({ module_id }) => module_id === 'basic-text')!
  const [gone] = scene.tracks.filter(clip => clip !== words)
  const added = { ...newClip('ui-component', 'basic-text', 'mine', 0, 60), layer: 40 }
  const sound = newClip('audio', 'audio', 'song', 0, 100)
  const tracks = scene.tracks.flatMap(clip =>
    clip === gone ? [] : clip === words ? { ...clip, params: { ...clip.params, text: 'new' }, end_frame: 70 } : clip,
  )
  const next = to({ ...scene, tracks: [...tracks, added, sound] }, '16:9')
  const find = (id: string) => next.tracks.find(clip => clip.id === id)
  expect(find(words.id)).toMatchObject({ params: { text: 'new' }, end_frame: 70 })
  expect(find(gone!.id)).toBeUndefined()
  expect([find(added.id)?.label, find(sound.id)?.label]).toEqual(['mine', 'song'])
})

test('other films, and those of earlier templates, are left to others', () => {
  const scene = film('compare', '9:16')
  const others = [
    { ...scene, made_from: undefined },
    { ...scene, made_from: { ...scene.made_from!, stamp: 'old' } },
    { ...scene, made_from: { ...scene.made_from!, template: 'gone' } },
    { ...scene, width: 1000 },
  ]
  expect(others.map(scene => to(scene, '16:9'))).toEqual(others.map(() => undefined))
})
