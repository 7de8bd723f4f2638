// Makes sounds and voices from text with simulated services, and captions with the real speech recogniser. PAGE_SERVER
// names the program that serves the pages.
import assert from 'node:assert/strict'
import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, before, test } from 'node:test'
import { address, button, call, faults, page, program, startPages } from './program.mjs'
import { startService, tone, voices } from './services.mjs'
import { said, speechModel } from './speech-model.mjs'

const home = mkdtempSync(join(tmpdir(), 'stage-home-'))
let service

before(async () => {
  service = await startService()
  await startPages('', {
    args: ['--voice', service.address, '--speech-model', `${service.address}/model`],
    env: { HOME: home },
  })
})
after(() => {
  service?.stop()
  rmSync(home, { recursive: true, force: true })
})

const row = name => page.getByRole('option', { name, exact: true })
const asked = name => service.asked.filter(request => request.name === name)

test('the service is connected, and makes each sound once', { timeout: 120000 }, async () => {
  await page.goto(new URL('/sound/sfx', address).href)
  await page.getByLabel('말로 만들기').fill('유리컵 부딪힘')
  await button('만들기').click()
  await page.getByRole('alert').getByText('ElevenLabs 키가 없어요').waitFor()
  await page.getByRole('alert').getByRole('button', { name: '연결' }).click()

  service.answers.set('GET /v2/voices', [401, { detail: '모르는 키' }])
  await page.getByLabel('키', { exact: true }).fill(' secret-key-1 ')
  await button('저장').click()
  await page.getByText('ElevenLabs 키가 맞지 않거나 권한이 없어요. 모르는 키').waitFor()
  service.answers.set('GET /v2/voices', [200, voices])
  await page.keyboard.press('Enter')
  await page.getByText('연결했습니다', { exact: true }).waitFor()

  service.answers.set('POST /v1/sound-generation', [200, tone(1.4)])
  await page.getByRole('tab', { name: '효과음' }).click()
  await button('다시').click()
  await row('유리컵 부딪힘').waitFor()
  await page.getByLabel('말로 만들기').fill('유리컵, 부딪힘!')
  await page.keyboard.press('Control+Enter')
  await page.getByText('이미 있는 효과음: “유리컵 부딪힘”').waitFor()
  assert.equal(asked('POST /v1/sound-generation').length, 1)
  await button('새로 만들기').click()
  await row('유리컵, 부딪힘!').waitFor()
  assert.equal(asked('POST /v1/sound-generation').length, 2)
  assert.equal(asked('POST /v1/sound-generation')[0].headers['xi-api-key'], 'secret-key-1')

  const files = readdirSync(program.data, { recursive: true })
    .map(path => join(program.data, path))
    .filter(path => statSync(path).isFile())
  assert.ok(files.some(path => path.endsWith('elevenlabs.saved')))
  assert.deepEqual(
    files.filter(path => readFileSync(path).includes('secret-key')),
    [],
  )
})

test('voices read, with a key and without', { timeout: 120000 }, async () => {
  service.answers.set('POST /v1/text-to-speech/v1', [200, tone(2)])
  await page.getByRole('tab', { name: '목소리' }).click()
  await page.getByRole('radio', { name: /서연/ }).click()
  await page.keyboard.press('ArrowRight')
  await page.getByLabel('도윤 목소리로 읽기').fill('여름밤 상영회에 초대합니다')
  await button('읽기').click()
  await row('여름밤 상영회에 초대합니다').getByText('도윤, 방금').waitFor()

  await page.getByRole('radio', { name: /^컴퓨터, 높게/ }).click()
  await page.getByLabel('컴퓨터, 높게 목소리로 읽기').fill('돗자리만 들고 오세요')
  await button('읽기').click()
  await row('돗자리만 들고 오세요').click()
  await page.locator('footer').getByRole('button', { name: '멈추기' }).waitFor()
  assert.equal(service.asked.filter(({ name }) => name.includes('text-to-speech')).length, 1)

  // The service fails, but other voices are still offered.
  service.answers.set('GET /v2/voices', [500, ''])
  await page.reload()
  await page.getByText('ElevenLabs 오류 500 Internal Server Error').waitFor()
  await page.getByRole('radio', { name: /서연/ }).waitFor()
})

test('movements keep their sounds', { timeout: 60000 }, async () => {
  await page.getByRole('tab', { name: '짝' }).click()
  await page.getByText('아직 짝이 없습니다').waitFor()
  await call('sound_learn', {
    items: [
      ['카드', 'sfx:whoosh-soft', 0.8, -120, 24, 2],
      ['로고', 'sfx:impact', 1, 280, 16, 1],
    ],
  })
  await page.reload()
  const card = page.getByRole('option', { name: '카드, 부드러운 휙' })
  await card.click()
  await card.getByRole('button', { name: '늘 이 소리로' }).click()
  await page.getByRole('spinbutton', { name: '어긋남' }).click()
  await page.keyboard.type('40')
  await page.keyboard.press('Enter')
  await card.getByText('+40 ms').waitFor()
  const recipes = async () =>
    (await call('sound_recipes')).map(({ trigger_id, offset_ms, kept, pinned }) => [
      trigger_id,
      offset_ms,
      kept,
      pinned,
    ])
  assert.deepEqual(await recipes(), [
    ['카드', 40, 24, true],
    ['로고', 280, 16, false],
  ])
  await button('잊기').click()
  await card.waitFor({ state: 'detached' })
  await button('되돌리기').click()
  await card.waitFor()
})

test('what is said becomes captions', { timeout: 120000 }, async () => {
  const talk = join(home, 'talk.wav')
  execFileSync('ffmpeg', [
    '-v',
    'error',
    '-f',
    'lavfi',
    '-i',
    'aevalsrc=sin(2000*t)*(lt(t\\,1)+gt(t\\,1.5)):d=2.5',
    talk,
  ])
  await page.goto(new URL('/', address).href)
  await page.getByRole('button', { name: /^새 영상, 가로/ }).click()
  await page.getByRole('button', { name: /^장면 1/ }).waitFor()
  await program.ask({ do: 'dialog', paths: [talk] })
  await page.keyboard.press('Control+i')
  await page.getByRole('button', { name: 'talk.wav' }).dblclick()
  await page.locator('.hist [aria-current=true]', { hasText: '“talk” 놓기' }).waitFor()

  // The recogniser is already installed. Its model is downloaded once.
  await button('자막 만들기').click()
  const dialog = page.getByRole('dialog', { name: '자막 만들기' })
  service.answers.set('GET /model', [200, speechModel()])
  await dialog.getByRole('button', { name: '받기' }).click()
  await dialog.getByRole('button', { name: '듣기', exact: true }).click()
  assert.equal(await dialog.getByLabel('자막 1', { exact: true }).inputValue(), said)

  // If the user has installed another recogniser, that one is used.
  mkdirSync(join(home, '.local/bin'), { recursive: true })
  const tokens = [
    { text: ' 안녕하세요', t_dtw: 30 },
    { text: ' 반갑습니다', t_dtw: 170 },
  ]
  const heard = JSON.stringify({ transcription: [{ tokens }] })
  writeFileSync(join(home, '.local/bin/whisper-cli'), `#!/bin/sh\necho '${heard}' >"$6.json"\n`, { mode: 0o755 })
  await dialog.getByRole('button', { name: '다시 듣기' }).click()
  await dialog.getByLabel('자막 2', { exact: true }).fill('반가워요')
  await dialog.getByRole('button', { name: '2개 넣기' }).click()
  await page.locator('.hist [aria-current=true]', { hasText: '자막 넣기' }).waitFor()
  const layers = async () =>
    (await call('stage_document', { name: 'stage_read', args: {} })).document.artboards[0].layers
  const captions = (await layers())
    .filter(({ kind }) => kind.type === 'text')
    .map(({ props, range }) => [props.text.text, Math.round(range.start * 30), Math.round(range.end * 30)])
  assert.deepEqual(captions, [
    ['안녕하세요', 5, 45],
    ['반가워요', 45, 75],
  ])
  await page.keyboard.press('Control+z')
  await page.locator('.hist [aria-current=true]', { hasText: '“talk” 놓기' }).waitFor()
  assert.deepEqual(
    (await layers()).map(({ name }) => name),
    ['talk'],
  )
  assert.deepEqual(faults, [])
})
