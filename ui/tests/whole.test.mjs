// An afternoon with the program in its own window. A video shows how it was made, and a film is made in the same way.
// An agent makes another one in the colours of the brand, to which a design, a sound and captions are added before it
// is exported. Downloads, the speech model and the agents are simulated. APP_DRIVER names the program.
import assert from 'node:assert/strict'
import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, before, test } from 'node:test'
import { setTimeout as sleep } from 'node:timers/promises'
import { installAgents } from '../../app/driver/agent_stand_in.mjs'
import { call, found, press, program, run, shot, startWindow, until } from './program.mjs'
import { startService } from './services.mjs'
import { videoAnswers } from './video-answers.mjs'

const home = mkdtempSync(join(tmpdir(), 'stage-home-'))
const brand = { background: '#F3EEE4', text: '#23201C', accent: '#C4432B', second: '#9DB7CF' }
const title = { id: 'a', label: '제목', module_id: 'basic-text', kind: 'ui-component', layer: 2 }
const built = {
  title: '본뜬 영상',
  ...{ width: 1080, height: 1920, fps: 30, total_frames: 180 },
  tracks: [{ ...title, start_frame: 0, end_frame: 180, params_json: '{"text":"회의록"}' }],
}
const wished = {
  action: 'create',
  template: 'notice',
  values: { words: ['내일', '엽니다'] },
  title: '여는 날',
  music: false,
}
const ffmpeg = (...words) => execFileSync('ffmpeg', ['-v', 'error', ...words])
let site

before(async () => {
  const film = join(home, 'launch.mp4')
  const sources = ['testsrc=s=320x180:r=30:d=6', 'sine=f=220:d=6'].flatMap(each => ['-f', 'lavfi', '-i', each])
  ffmpeg(...sources, '-pix_fmt', 'yuv420p', film)
  site = await startService()
  for (const method of ['GET', 'HEAD']) site.answers.set(`${method} /launch.mp4`, [200, readFileSync(film)])
  const says = text => ({
    print: { type: 'stream_event', event: { type: 'content_block_delta', delta: { type: 'text_delta', text } } },
  })
  const makes = [{ call: 'use_template', arguments: wished }, says('만들었습니다'), { print: { type: 'result' } }]
  const plays = [
    { program: 'whisper-cli', heard: [[0.5, 2.5, '내일 첫 배로 오세요.']] },
    { program: 'claude', without: ['--json-schema'], steps: makes },
    ...videoAnswers,
    { program: 'claude', asked: '모션 아키텍트', steps: [{ reply: built }] },
    { program: 'claude' },
  ]
  await startWindow({ env: installAgents(home, { plays }, ['claude', 'whisper-cli']) })
  mkdirSync(join(program.data, 'models'), { recursive: true })
  writeFileSync(join(program.data, 'models/ggml-large-v3-turbo-q5_0.bin'), 'lmgg')
})
after(() => {
  site?.stop()
  rmSync(home, { recursive: true, force: true, maxRetries: 10 })
})

const write = (selector, text) =>
  until(`(field => {
    if (!field) return false
    field.focus()
    field.value = '${text}'
    return field.dispatchEvent(new Event('input', { bubbles: true }))
  })(document.querySelector('${selector}'))`)
async function goHome(film) {
  await press('[data-action=home]')
  await until(`!!${found('.film', film)}`)
}
const keys = text => program.ask({ do: 'key', keys: text })
const drag = (from, to) => program.ask({ do: 'pointer', steps: [[...from, 'down'], to, [...to, 'up']] })

test('from a video that teaches to a film of one’s own', { timeout: 300000 }, async () => {
  await press('nav a', '영상 학습')
  await write('main input', `${site.address}/launch.mp4`)
  await press('button', '종류')
  await press('[role=menuitem]', '쇼츠')
  await press('button', '분석')
  await press('main a, main li button', 'launch')
  await until(`document.body.innerText.includes('앱 출시 쇼츠')`, 'main', 90)
  await press('button', '이 짜임으로 만들기')
  await until(`location.pathname === '/editor' && document.body.innerText.includes('본뜬 영상')`)
  await shot('whole-after', 'main')

  // The film is in the list. An agent makes the next one while the conversation continues beside it.
  await call('brand_save', { brand: { name: '파도책방', colors: brand, font: '', body_font: '' } })
  await goHome('본뜬 영상')
  await write('textarea', '여는 날을 알리는 영상을 만들어 주세요')
  await press('button', '보내기')
  await until(`location.pathname === '/editor' && document.body.innerText.includes('만들었습니다')`, 'main', 60)
  const id = await run(`new URLSearchParams(location.search).get('project')`)
  const scene = () => call('foundry_get_composition', { jobId: id })

  await goHome('여는 날')
  await press('button', '새 디자인')
  await until(`location.pathname === '/design'`)
  await press('button', '정사각')
  await until(`!!${found('[role=treeitem]', '정사각')}`)
  await keys('r')
  await drag([500, 300], [700, 450])
  await until(`!!${found('[role=treeitem]', '사각형')}`)
  await press('button', '영상으로')
  await press('[role=dialog] button', '보내기')
  await press('button', '영상 보기')
  await until(`location.pathname === '/editor'`)

  await goHome('여는 날')
  await press('nav a', '소리')
  await press('main [role=option]', '반짝임')
  await press('button', '여는 날에 넣기')
  await press('button', '영상 보기')

  const voice = join(program.data, 'voice.wav')
  ffmpeg('-f', 'lavfi', '-i', "sine=f=220:d=3,volume='between(t,0.5,2.5)':eval=frame", voice)
  await program.ask({ do: 'dialog', paths: [voice] })
  await press('[data-action=agent]') // there is no room for it beside the library
  await keys('Control+i')
  await until(`(card => card && !card.focus())(${found('.card', 'voice')})`) // as with the Tab key
  await keys('Return')
  await until(`document.querySelector('[data-area=inspector]').innerText.includes('voice')`)
  await press('[role=tab]', '말')
  await press('button', '받아 적기')
  await press('button', '자막 넣기')
  await until(`document.body.innerText.includes('자막 1줄')`)
  await shot('whole-film', 'main')

  // The exported file shows the brand and the design, and has sound.
  await keys('Control+m')
  await press('dialog button', '확인용')
  await press('dialog [type=submit]')
  for (let job; job?.state !== 'done'; job = (await call('editor_render_list')).at(-1)) {
    assert.ok(!['failed', 'cancelled'].includes(job?.state), job?.error)
    await sleep(200)
  }
  const film = join(program.data, 'stage-projects/exports/여는 날.mp4')
  const read = (...words) => ffmpeg('-ss', '1.5', '-i', film, ...words, '-')
  const colorAt = (x, y) =>
    read('-vf', `crop=2:2:iw*${x}:ih*${y}`, '-frames:v', '1', '-f', 'rawvideo', '-pix_fmt', 'rgb24').subarray(0, 3)
  const isNear = (color, hex) => Buffer.from(hex, 'hex').every((value, at) => Math.abs(value - color[at]) < 8)
  assert.ok(isNear(colorAt(0.02, 0.02), brand.accent.slice(1)))
  assert.ok(isNear(colorAt(0.5, 0.5), 'd9d9d9'))
  const sound = read('-t', '0.5', '-f', 'u8', '-ac', '1')
  assert.ok(Math.max(...sound) > 140)
  const { tracks } = await scene()
  assert.ok(tracks.some(({ params }) => params.text === '내일 첫 배로 오세요.'))
})
