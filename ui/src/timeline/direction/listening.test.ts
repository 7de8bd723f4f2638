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

test('without a speech model, music is lowered between pauses where the user says that somebody speaks', async () => {
  const sound = (id: string, more: Partial<Clip>): Clip => ({
    ...newClip('audio', 'audio', id, 0, 300),
    ...{ id, params: { media_id: id }, source_offset: 0, source_span: 10, ...more },
  })
  await reel.open('film')
  reel.media = media as EditorMediaEntry[]
  reel.known = new Map(reel.media.map(item => [item.id, item]))
  const tracks = [sound('talk', { layer: 0 }), sound('song', { layer: 1, sound: { role: 'bgm' } })]
  reel.show({ ...blank(''), fps: 30, total_frames: 300, tracks })
  expect(await direction.duck(usualDuck)).toEqual([])
  const [talk, song] = reel.scene.tracks
  expect(talk!.sound?.said).toEqual([
    [0, 3],
    [5, 10],
  ])
  expect(song!.keyframes.length).toBeGreaterThan(0)
})
