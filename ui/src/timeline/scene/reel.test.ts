import { beforeEach, expect, test, vi } from 'vitest'
import type { Scene } from './scene'

const program = vi.hoisted(() => ({ full: false, saved: [] as string[] }))
vi.mock('../../native/native', () => ({
  on: () => () => {},
  call: async (name: string, { id, spec }: { id: string; spec: Scene }) => {
    if (name === 'editor_project_save') {
      if (program.full) throw '디스크에 빈 공간이 없습니다'
      await new Promise(done => setTimeout(done, 5))
      program.saved.push(`${id} ${spec.title}`)
    }
    if (name === 'editor_project_delete') program.saved = []
    return name === 'foundry_get_composition' ? null : []
  },
}))
vi.mock('./modules', () => ({ listModules: async () => [] }))
vi.mock('../../kit/router.svelte', () => ({ router: { go: (to: string) => reel.open(to.split('=')[1]!) } }))
const { reel } = await import('./reel.svelte')
const { selection } = await import('./selection.svelte')
const { newClip } = await import('./edits/media')
const { actions } = await import('./actions')
const { lineHere, playhead } = await import('./playhead.svelte')
const { floating } = await import('../../kit/floating/floating.svelte')

const name = (title: string) => reel.change('이름 바꾸기', scene => ({ ...scene, title }))
beforeEach(async () => {
  program.full = false
  await reel.open('first')
  program.saved = []
})

test('another film is opened once this one is saved', async () => {
  name('하나')
  await reel.open('second')
  expect([reel.id, program.saved]).toEqual(['second', ['first 하나']])
})

test('a film that cannot be saved stays open until it can, or is let go of', async () => {
  name('둘')
  program.full = true
  await reel.open('second')
  expect([reel.id, reel.scene.title]).toEqual(['first', '둘'])
  const { text, action } = floating.toasts.at(-1)!
  expect(text).toContain('빈 공간이 없습니다')
  action!.run()
  await vi.waitFor(() => expect(reel.id).toBe('second'))
  expect(program.saved).toEqual([])
})

test('nothing is saved after a film was deleted', async () => {
  name('셋')
  const saving = reel.saving.now()
  await reel.remove()
  await saving
  await reel.leave()
  expect(program.saved).toEqual([])
})

test('of placed clips the inspector shows the first film, whatever order they came in', () => {
  const clips = (['audio', 'media', 'media'] as const).map((kind, at) => newClip(kind, kind, `${at}`, at, at + 1))
  reel.change('놓기', scene => ({ ...scene, tracks: clips }))
  selection.placed(clips.map(({ id }) => id))
  expect([selection.clip?.label, selection.ids.length]).toEqual(['1', 3])
})

test('a film is placed and cropped without its blurred background', () => {
  const film = { ...newClip('media', 'media', 'film', 0, 60), link_id: 'both' }
  const ground = { ...newClip('media', 'media', 'ground', 0, 60), link_id: 'both', params: { ground: true } }
  reel.change('놓기', scene => ({ ...scene, tracks: [film, ground] }))
  for (const clip of [film, ground]) {
    selection.only(clip.id)
    expect([selection.ids.length, ...selection.besides(clip)]).toEqual([2, clip])
  }
})

test('all selected clips at the playhead are trimmed there, except locked ones', () => {
  const clips = [10, 0, 70, 5].map((start, at) => ({
    ...newClip('ui-component', 'words', `${at}`, start, 90),
    ...{ layer: at, locked: start === 5 },
  }))
  reel.change('놓기', scene => ({ ...scene, tracks: clips }))
  selection.all(clips.map(({ id }) => id))
  playhead.seek(40)
  actions.trim_start.run()
  expect(reel.scene.tracks.map(({ start_frame }) => start_frame)).toEqual([40, 40, 70, 5])
})

test('on the last frame of a clip, drags snap to its end', () => {
  reel.change('놓기', scene => ({
    ...scene,
    tracks: [newClip('media', 'media', '', 0, 50), newClip('media', 'media', '', 50, 90)],
  }))
  const lines = [30, 49, 50, 89].map(frame => (playhead.seek(frame), lineHere()))
  expect(lines).toEqual([30, 50, 50, 90])
})
