import { expect, test } from 'vitest'
import { modules } from '../../../frames/modules'
import type { EditorMediaEntry } from '../../../native/commands'
import { blank } from '../opening'
import type { Clip, Scene } from '../scene'
import { hookOf, withOpening } from './hook'
import { newClip } from './media'

const clip = (id: string, params: Clip['params'], start_frame = 0): Clip => ({
  ...newClip(id === 'media' ? 'media' : 'ui-component', id, id, start_frame, 600),
  id,
  params,
})
const scene: Scene = {
  ...blank('시험'),
  fps: 30,
  total_frames: 600,
  tracks: [
    { ...clip('media', { media_id: 'old', speed: 2 }), source_offset: 4, source_span: 40 },
    clip('time-place', { time: '06:10', place: '뭍' }),
    clip('basic-text', { text: '솔섬 가는 첫 배' }),
    clip('quote', {}, 300),
  ],
}
const moduleOf = (clip: Clip) => modules.find(({ id }) => id === clip.module_id)
const photo = { id: 'new', kind: 'image', name: '사진', duration: 0 } as EditorMediaEntry

test('a film begins with its largest words and its lowest picture, and only these change in a trial version', () => {
  const hook = hookOf(scene, moduleOf)
  expect([hook.words?.text, hook.film?.id]).toEqual(['솔섬 가는 첫 배', 'media'])
  expect(hookOf({ ...scene, tracks: [clip('name-strap', {})] }, moduleOf)).toEqual({}) // tells who speaks
  const { tracks } = withOpening(hook, { text: '다른 말', media: photo })(scene)
  expect(
    tracks.map(({ start_frame, end_frame, params }) => [start_frame, end_frame, params.media_id ?? params.text]),
  ).toEqual([
    [0, 90, 'new'],
    [90, 600, 'old'],
    [0, 600, undefined],
    [0, 600, '다른 말'],
    [300, 600, undefined],
  ])
  expect(tracks[1]).toMatchObject({ source_offset: 10, params: { speed: 2 } }) // plays on as before
  expect(tracks[2]).toBe(scene.tracks[1])
  expect(() => withOpening({}, { text: '말' })(scene)).toThrow('첫 3초에 글이 없어요')
})
