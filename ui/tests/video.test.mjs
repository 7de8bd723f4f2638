// Somebody's first video in the library, in a real browser: added by its address, watched while it is being analysed,
// and its recipe read beside it. yt-dlp and ffmpeg are real. The speech model and the agents are simulated. PAGE_SERVER
// names the program.
import assert from 'node:assert/strict'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, before, test } from 'node:test'
import { installAgents } from '../../app/driver/agent_stand_in.mjs'
import { boxOf, button, faults, page, program, shot, startPages } from './program.mjs'
import { drawFilm, placeModel, startService } from './services.mjs'
import { videoAnswers } from './video-answers.mjs'

const home = mkdtempSync(join(tmpdir(), 'stage-home-'))
const title = { id: 'a', label: '끓는 글', module_id: 'basic-text', kind: 'ui-component', layer: 2 }
const built = {
  title: '찌개 한 그릇',
  ...{ width: 1920, height: 1080, fps: 60, total_frames: 480 },
  tracks: [{ ...title, start_frame: 0, end_frame: 480, params_json: '{"text":"보글보글"}' }],
}
let site

before(async () => {
  const film = join(home, 'film.mp4')
  drawFilm(film, 8)
  site = await startService()
  for (const method of ['GET', 'HEAD']) site.answers.set(`${method} /kimchi.mp4`, [200, readFileSync(film)])

  const heard = [
    [0.2, 3, '오늘은 김치찌게를 끓입니다'],
    [3, 7, '십 분 더 끓입니다'],
  ]
  const corrections = [{ idx: 0, fixed: '오늘은 김치찌개를 끓입니다', reason: '오타', sure: true }]
  const plays = [
    { program: 'whisper-cli', heard },
    { program: 'claude', asked: '잘못 들은 말과 오타', steps: [{ pause: 1500 }, { reply: { corrections } }] },
    ...videoAnswers,
    { program: 'claude', asked: '모션 아키텍트', steps: [{ pause: 500 }, { reply: built }] },
    { program: 'claude' },
  ]
  const env = installAgents(home, { plays }, ['claude', 'whisper-cli'])
  await startPages('/video', { env })
  placeModel(program.data)
})
after(() => {
  site.stop()
  rmSync(home, { recursive: true, force: true, maxRetries: 10 })
})

const tab = name => page.getByRole('tab', { name })
const choose = async name => page.getByRole('menuitem', { name, exact: true }).click()
const now = () => page.locator('video').evaluate(film => film.currentTime)

test('a video is added, read, and teaches its recipe', { timeout: 180000 }, async () => {
  await page.getByText('좋은 영상에서 배웁니다').waitFor()

  // An address that can't be added stays in the field.
  const field = page.getByLabel('영상 주소')
  await field.fill('/없는 영상.mp4')
  await button('분석').click()
  await page.getByText('영상 파일을 찾을 수 없어요: /없는 영상.mp4').waitFor()
  assert.equal(await field.inputValue(), '/없는 영상.mp4')

  await field.fill(`${site.address}/kimchi.mp4 #집밥`)
  await button('종류: 종류 알아서').click()
  await choose('요리')
  await field.press('Enter')

  // Shows the progress and everything that is known already.
  await button('kimchi').click()
  await page.getByText('받아쓴 자막의 오타와 잘못 들은 말을 고치는 중').waitFor()
  await shot('video-reading')
  await page.getByRole('heading', { name: '돼지고기 김치찌개' }).waitFor({ timeout: 90000 })
  await page.getByText('돼지 앞다리살', { exact: true }).waitFor()
  await page.getByText('오늘은 김치찌개를 끓입니다').waitFor()
  await shot('video-recipe')

  // A step of the recipe leads to its place in the video.
  await button('0:04–0:06').click()
  await page.waitForFunction(() => document.querySelector('video').currentTime > 4.4)
  await page.keyboard.press('Space')
  await page.waitForFunction(() => document.querySelector('video').currentTime > 5)
  await page.keyboard.press('Space')
  await tab(/^화면/).click()
  await page.getByRole('button', { name: /^0:02본문/ }).click()
  assert.ok(Math.abs((await now()) - 2.5) < 0.1)

  // Escape cancels a drag along the strip and keeps the video open.
  const strip = await boxOf(page.getByRole('slider', { name: '자리' }))
  await page.mouse.move(strip.x + 10, strip.y + 10)
  await page.mouse.down()
  await page.mouse.move(strip.x + strip.width - 10, strip.y + 10, { steps: 3 })
  assert.ok((await now()) > 7)
  await page.keyboard.press('Escape')
  await page.mouse.up()
  assert.ok(Math.abs((await now()) - 2.5) < 0.1)

  // A closer analysis continues while the user reads something else.
  await button('자세히 보기').click()
  await tab('정리').click()
  await tab(/^화면 ?16/).click()

  await tab('정리').click()
  await button('꼬리표 더하기').click()
  await page.keyboard.type('찌개\n')
  await page.keyboard.press('Escape')
  await button('찌개 빼기').waitFor()
  await page.keyboard.press('Escape')
  await page.getByLabel('찾기').fill('찌개')
  await page.getByRole('link', { name: /kimchi/ }).waitFor()
  await page.getByLabel('찾기').fill('파스타')
  await page.getByText('찾는 영상이 없습니다').waitFor()

  // Adding the same address again opens the existing video.
  await field.fill(`${site.address}/kimchi.mp4`)
  await button('분석').click()
  await page.getByText('이미 있는 영상입니다').waitFor()

  // Makes another film in the same style.
  await button('보기').click()
  await button('이 짜임으로 만들기').click()
  await page.getByText('만드는 중').waitFor()
  await page.getByText('찌개 한 그릇').first().waitFor()
  await page.keyboard.press('End')
  await shot('video-built')
  assert.deepEqual(faults, [])
})
