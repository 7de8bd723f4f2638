import { expect, test, vi } from 'vitest'
import type { EditorMediaEntry } from '../../native/commands'
import type { Clip } from '../scene/scene'

const media = ['talk', 'song'].map(id => ({ id, path: `/${id}`, name: id, has_audio: true, duration: 10 }))
vi.mock('../../native/native', () => ({
  on: () => () => {},
  call: async (name: string, { hearWords }: { hearWords?: boolean }) => {
    if (name === 'editor_media_list') return media
    if (name !== 'editor_speech') return name === 'foundry_get_composition' ? null : []
    if (hearWords) throw '음성 인식 모델이 없어요'
    return { words: [], pauses: [[3, 5]], seconds: 10 }
  },
}))
vi.mock('../scene/modules', () => ({ listModules: async () => [] }))
vi.stubGlobal('location', new URL('http://localhost/editor'))
vi.stubGlobal('localStorage', { getItem: () => null, setItem: () => {} })
vi.stubGlobal('document', { hidden: false, querySelector: () => null })
vi.stubGlobal('addEventListener', () => {})
const { newClip } = await import('../scene/edits/media')
const { usualDuck } = await import('../scene/edits/ducking')
const { blank } = await import('../scene/opening')
const { reel } = await import('../scene/reel.svelte')
const { direction } = await import('./direction.svelte')

test.each<[string, Clip['sound']]>([
  ['the library', { role: 'bgm' }],
  ['the user, which has pauses too', undefined],
  ['the user, once taken for speech', { role: 'voice', said: [[0, 3]] }],
])('without a speech model, music of %s is lowered between the pauses of a voice', async (_, is) => {
  const sound = (id: string, more: Partial<Clip>): Clip => ({
    ...newClip('audio', 'audio', id, 0, 300),
    ...{ id, params: { media_id: id }, source_offset: 0, source_span: 10, ...more },
  })
  await reel.open('film')
  reel.media = media as EditorMediaEntry[]
  reel.known = new Map(reel.media.map(item => [item.id, item]))
  const tracks = [
    { ...newClip('media', 'media', 'film', 0, 300), id: 'film' },
    sound('talk', { layer: 0, end_frame: 290 }),
    sound('song', { layer: 1, sound: is }),
  ]
  reel.show({ ...blank(''), fps: 30, total_frames: 300, tracks })
  expect(await direction.duck(usualDuck)).toEqual([])
  const [, talk, song] = reel.scene.tracks
  expect(talk!.sound?.said).toEqual([
    [0, 3],
    [5, 10],
  ])
  expect(song!.keyframes.length).toBeGreaterThan(0)
})
