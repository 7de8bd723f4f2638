// Adds sound to a cut film with one press: what is added, where it is loudest, and that one undo step removes it.
// PAGE_SERVER names the program.
import assert from 'node:assert/strict'
import { before, test } from 'node:test'
import { button, call, faults, page, program, shot, startPages } from './program.mjs'

before(() => startPages('/'))

const clip = (id, module_id, kind, start_frame, end_frame, more = {}) => ({
  ...{ id, label: id, module_id, kind, layer: kind === 'camera' ? 90 : 2, start_frame, end_frame },
  ...{ muted: false, params: {}, ...more },
})

test('sound is laid and taken back', { timeout: 120000 }, async () => {
  const tracks = [
    clip('tap', 'button', 'ui-component', 0, 150, { params: { press: 2 } }),
    clip('said', 'quote', 'ui-component', 150, 300, { transition_in: { kind: 'push', frames: 12, dir: 'left' } }),
  ]
  const film = { version: 1, title: '섬', aspect_ratio: '16:9', width: 1280, height: 720, fps: 30, total_frames: 300 }
  const looks = { background_color: '#12303F', accent_color: '#FF9A5C', half_open: true, screens: [] }
  const id = await call('editor_project_create', { spec: { ...film, ...looks, tracks } })
  await page.goto(new URL(`/editor?project=${id}`, page.url()).href)
  await button('소리').click()
  await button('소리 깔기').click()
  await page.getByText('목소리는 넣지 않았습니다').waitFor() // there is no key for a voice service
  await shot('laid')

  const sounds = async () => {
    await page.keyboard.press('Control+s')
    await page.waitForTimeout(1000)
    return (await call('foundry_get_composition', { jobId: id })).tracks.filter(({ kind }) => kind === 'audio')
  }
  const { sfx } = await call('sound_list')
  const laid = await sounds()
  const effects = laid.filter(({ sound }) => sound.role === 'sfx')
  const loudest = effects.map(({ start_frame, source_offset, sound }) => {
    const { hit } = sfx.find(({ key }) => key === sound.key)
    return Math.round(start_frame + (hit - source_offset) * film.fps)
  })
  assert.deepEqual(loudest, [0, 60, 150]) // when the title appears, is tapped, and leaves
  const [music] = laid.filter(({ sound }) => sound.role === 'bgm')
  assert.deepEqual([music.start_frame, music.end_frame], [0, 300])

  await button('효과음 깔기').click()
  await button('소리 깔기').waitFor()
  assert.equal((await sounds()).length, laid.length)
  await page.keyboard.press('Control+z')
  await page.keyboard.press('Control+z')
  assert.deepEqual(await sounds(), [])
  assert.deepEqual(faults, [])
})
