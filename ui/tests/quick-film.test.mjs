// Makes a film that is good enough to send, from scratch: a template with one's own text and brand, speech with
// captions, sound, another format, and the exported file. APP_DRIVER names the program.
import assert from 'node:assert/strict'
import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, before, test } from 'node:test'
import { setTimeout as sleep } from 'node:timers/promises'
import { call, program, run, shot, startWindow, until, useTools } from './program.mjs'
import { placeModel } from './services.mjs'

const home = mkdtempSync(join(tmpdir(), 'stage-home-'))
after(() => rmSync(home, { recursive: true, force: true, maxRetries: 10 }))

// A simulated speech model, and a tone in place of speech.
const words = ['내일', '첫', '배로', '오세요.'].map((text, at) => ({ text, from: 0.5 + at * 0.4 }))
before(async () => {
  mkdirSync(join(home, '.local/bin'), { recursive: true })
  const tokens = words.map(({ text, from }) => ({ text: ` ${text}`, t_dtw: Math.round(from * 100) }))
  const heard = JSON.stringify({ transcription: [{ tokens }] })
  writeFileSync(join(home, '.local/bin/whisper-cli'), `#!/bin/sh\necho '${heard}' >"$6.json"\n`, { mode: 0o755 })
  await startWindow({ env: { HOME: home } })
  placeModel(program.data)
})
function speech() {
  const path = join(program.data, 'talk.wav')
  const tone = "sine=f=220:d=3,volume='between(t,0.5,2.1)':eval=frame"
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', tone, path])
  return path
}
test('from a template to the film', { timeout: 300000 }, async () => {
  const colors = { background: '#F3EEE4', text: '#23201C', accent: '#C4432B', second: '#9DB7CF' }
  await call('brand_save', { brand: { name: '파도책방', colors, font: 'Noto Serif KR', body_font: 'Pretendard' } })
  await until(`document.querySelector('a[href="/templates"]')`)
  await run(`document.querySelector('a[href="/templates"]').click()`)
  await until(`document.querySelector('.kit')?.innerText.includes('파도책방')`)
  const press = name =>
    run(`[...document.querySelectorAll('button')].find(({ innerText }) => innerText.includes('${name}')).click()`)
  await press('알림')
  const write = (label, text) =>
    run(`(() => {
      const line = [...document.querySelectorAll('label.line')].find(({ innerText }) => innerText.trim() === '${label}')
      const field = line.querySelector('input, textarea')
      field.value = ${JSON.stringify(text)}
      field.dispatchEvent(new Event('input', { bubbles: true }))
    })()`)
  await until(`[...document.querySelectorAll('label.line')].some(({ innerText }) => innerText.trim() === '까닭')`)
  await write('글', '내일\n엽니다')
  await write('까닭', '새 책이 왔습니다')
  await shot('quick-template', 'main')
  await press('영상 만들기')
  // That page draws twelve films first, perhaps on a busy processor.
  await until(`location.pathname === '/editor' && location.search.includes('project=')`, 'main', 90)

  const use = await useTools()
  await use('manage_media', { action: 'import', paths: [speech()], place: true, at: 0 })
  const { captions } = await use('manage_captions', { action: 'make' })
  assert.deepEqual(
    captions.map(({ text }) => text),
    ['내일 첫 배로 오세요.'],
  )
  await use('manage_sound', { action: 'duck' })
  const { width, height } = await use('make_versions', { action: 'resize', ratio: '1:1' })
  assert.deepEqual([width, height], [1080, 1080])
  await shot('quick-film', 'main')

  const path = join(program.data, 'film.mp4')
  await use('render_video', { action: 'start', path, resolution: 360 })
  for (let job; job?.state !== 'done'; await sleep(200)) {
    job = (await call('editor_render_list')).at(-1)
    assert.ok(!['failed', 'cancelled'].includes(job?.state), job?.error)
  }
  const shown = ['-show_entries', 'stream=codec_type,width,height', '-show_entries', 'format=duration', '-of', 'json']
  const { streams, format } = JSON.parse(execFileSync('ffprobe', ['-v', 'error', ...shown, path]))
  assert.deepEqual([streams[0].width, streams[0].height, streams[1].codec_type], [360, 360, 'audio'])
  const { total_frames, fps, tracks } = await call('foundry_get_composition', {
    jobId: new URLSearchParams(await run('location.search')).get('project'),
  })
  assert.ok(Math.abs(format.duration - total_frames / fps) < 0.05, format.duration)
  assert.ok(tracks.some(({ params }) => Object.values(params).includes('새 책이 왔습니다')))
})
