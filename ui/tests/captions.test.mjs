// Makes captions from speech, by hand and through an agent. They are corrected, styled and divided again, and stay on
// their words when speech is cut. The speech model is simulated. PAGE_SERVER names the program.
import assert from 'node:assert/strict'
import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, before, test } from 'node:test'
import { setTimeout as sleep } from 'node:timers/promises'
import { address, button, call, faults, page, program, shot, startPages, useTools } from './program.mjs'
import { placeModel } from './services.mjs'

const home = mkdtempSync(join(tmpdir(), 'stage-home-'))
after(() => rmSync(home, { recursive: true, force: true, maxRetries: 10 }))

// Makes a word every 0.4 seconds. "/" stands for a second of silence.
const said = '첫 베는 내가 보내지. / 어 서른한 해째야. / 하루도 안 빠졌어.'.split(' ')
const words = []
let length = 0.2
for (const text of said) {
  if (text !== '/') words.push({ text, from: length })
  length += text === '/' ? 1 : 0.4
}

before(async () => {
  mkdirSync(join(home, '.local/bin'), { recursive: true })
  const tokens = words.map(({ text, from }) => ({ text: ` ${text}`, t_dtw: Math.round(from * 100) }))
  const heard = JSON.stringify({ transcription: [{ tokens }] })
  writeFileSync(join(home, '.local/bin/whisper-cli'), `#!/bin/sh\necho '${heard}' >"$6.json"\n`, { mode: 0o755 })
  await startPages('', { env: { HOME: home } })
  placeModel(program.data)
})

// A film with a tone in place of speech.
function film() {
  const path = join(program.data, 'talk.mp4')
  const loud = words.map(({ from }) => `between(t,${from},${from + 0.4})`).join('+')
  const sound = `sine=f=220:d=${length},volume='${loud}':eval=frame`
  const picture = `color=navy:size=320x180:rate=30:duration=${length}`
  const inputs = ['-f', 'lavfi', '-i', picture, '-f', 'lavfi', '-i', sound]
  execFileSync('ffmpeg', ['-v', 'error', ...inputs, '-pix_fmt', 'yuv420p', path])
  return path
}
test('captions', { timeout: 120000 }, async () => {
  const spec = { title: '자막', width: 1920, height: 1080, fps: 30, total_frames: 300, tracks: [], screens: [] }
  const id = await call('editor_project_create', { spec })
  await call('editor_media_import', { projectId: id, paths: [film()] })
  await page.goto(new URL(`/editor?project=${id}`, address).href)
  await page.getByText('talk', { exact: true }).first().dblclick()

  // By hand: transcribe, add captions, correct them.
  await page.getByRole('tab', { name: '말', exact: true }).click()
  await button('받아 적기').click()
  await button('자막 넣기').last().click()
  await page.getByText('자막 3줄').waitFor()
  await page.locator('[data-at]', { hasText: '베는' }).dblclick()
  await button('고치기').click()
  await page.getByLabel('말 고치기').fill('배는')
  await page.keyboard.press('Enter')
  await button('상자').click()
  await shot('captions')
  const stored = async wanted => {
    let texts
    for (let left = 100; left > 0; --left) {
      const { tracks } = await call('foundry_get_composition', { jobId: id })
      const captions = tracks.filter(({ module_id }) => module_id === 'caption')
      texts = captions.map(({ params }) => `${params.text} ${params.style}`)
      if (texts.join() === wanted.join()) return
      await sleep(100)
    }
    assert.deepEqual(texts, wanted)
  }
  await stored(['첫 배는 내가 보내지. 상자', '서른한 해째야. 상자', '하루도 안 빠졌어. 상자'])

  // An agent continues.
  const tool = await useTools()
  const use = args => tool('manage_captions', args)
  const texts = ({ captions }) => captions.map(({ text }) => text)
  const { words: all } = await use({ action: 'transcript' })
  assert.deepEqual([all[1].text, all.some(({ pause }) => pause > 0.8)], ['배는', true])
  const short = await use({ action: 'style', chars: 7, look: { style: '색', size: 9 } })
  assert.deepEqual(texts(short).slice(0, 2), ['첫 배는', '내가 보내지.'])
  assert.equal(short.look.size, 9)
  assert.deepEqual(texts(await use({ action: 'make', chars: 14 })).slice(0, 2), [
    '첫 배는 내가 보내지.',
    '서른한 해째야.',
  ])

  // Cuts out the pauses and a word. The remaining captions must be on their words.
  const { seconds_saved } = await use({ action: 'find_cuts', fillers: true })
  assert.ok(seconds_saved > 1.5, `${seconds_saved}`)
  assert.equal((await use({ action: 'tidy', fillers: true })).seconds_saved, seconds_saved)
  const { words: left } = await use({ action: 'transcript' })
  await use({ action: 'cut_words', words: [left.find(({ text }) => text === '안').n] })
  const { words: rest } = await use({ action: 'transcript' })
  const styled = await use({ action: 'style', look: { posY: 80 } })
  assert.deepEqual(texts(styled), ['첫 배는 내가 보내지.', '서른한 해째야.', '하루도 빠졌어.'])
  for (const { text, start_frame } of styled.captions) {
    const first = rest.find(word => word.text === text.split(' ')[0])
    assert.ok(Math.abs(first.start_frame - start_frame) <= 1, `${text}: ${start_frame}, said at ${first.start_frame}`)
  }
  await shot('cut')
  assert.equal((await use({ action: 'clear' })).count, 0)
  assert.deepEqual(faults, [])
})
