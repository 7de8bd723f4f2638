// What the library stores about a fashion video, in a real browser: its products and vocabulary, viewers' comments, its
// channel, and what remains when disk space is freed. ffmpeg is real. yt-dlp, the speech model and the agents are
// simulated.
import assert from 'node:assert/strict'
import { execFileSync } from 'node:child_process'
import { copyFileSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, before, test } from 'node:test'
import { installAgents } from '../../app/driver/agent_stand_in.mjs'
import { button, faults, page, program, shot, startPages } from './program.mjs'
import { drawFilm, placeModel, startService } from './services.mjs'
import { videoAnswers } from './video-answers.mjs'

const home = mkdtempSync(join(tmpdir(), 'stage-home-'))
const film = join(home, '재킷.mp4')
const address = 'https://www.youtube.com/watch?v=jacket00001'
let site

before(async () => {
  drawFilm(film, 6)
  site = await startService()
  site.answers.set('GET /still.jpg', [200, readFileSync(new URL('frame.jpg', import.meta.url))])

  const thumbnails = [{ url: `${site.address}/still.jpg`, width: 640 }]
  const entry = (id, title, view_count) => ({ id, title, duration: 168, view_count, thumbnails })
  const entries = [entry('jacket00001', '워크 재킷 입는 법', 121000), entry('gloves00001', '장갑은 왜 한 짝만', 8200)]
  const comment = (text, like_count) => ({ text, like_count, parent: 'root' })
  const comments = [comment('무릎까지 오면 더 따뜻해요', 12), comment('어디서 사나요', 3), comment('예뻐요', 1)]
  const analysis = {
    mood: { positive: 80, negative: 5, neutral: 15, summary: '길이를 묻는 사람이 많다.' },
    opinions: [{ kind: '칭찬', text: '주머니가 많아 좋다.', likes: 12 }],
    corrections: [],
    questions: [{ question: '어디서 사나요?', answer: '', likes: 3 }],
  }
  const lists = (arguments_, print) => ({ program: 'yt-dlp', arguments: arguments_, steps: [{ print }] })
  const plays = [
    { program: 'whisper-cli', heard: [[0.2, 4, '들판 워크 재킷은 체인 스티치로 박았습니다']] },
    lists(['--write-comments'], { like_count: 900, comment_count: 3, comments }),
    lists(['https://www.youtube.com/@field/videos'], { channel: '들판 옷장', uploader_id: '@field', entries }),
    lists(['https://www.youtube.com/@field/shorts'], { entries: [] }),
    { program: 'claude', asked: '한 영상에 달린 댓글', steps: [{ reply: analysis }] },
    ...videoAnswers,
    { program: 'claude' },
  ]
  const env = installAgents(home, { plays }, ['claude', 'whisper-cli', 'yt-dlp'])
  await startPages('/video', { env })
  placeModel(program.data)
})
after(() => {
  site.stop()
  rmSync(home, { recursive: true, force: true, maxRetries: 10 })
})

const tab = name => page.getByRole('tab', { name })
const heading = name => page.getByRole('heading', { name, exact: true })
// Adds it as if it had been downloaded from its address.
const cameFrom = url => {
  const change =
    'import sqlite3, sys; d = sqlite3.connect(sys.argv[1]); d.execute("UPDATE video_jobs SET webpage_url = ?", (sys.argv[2],)); d.commit()'
  execFileSync('python3', ['-c', change, join(program.data, 'mivex.db'), url])
  // The folder of a film that the user has added only links to it.
  const link = readdirSync(program.data, { recursive: true }).find(path => path.endsWith('/video.mp4'))
  rmSync(join(program.data, link))
  copyFileSync(film, join(program.data, link))
}

test('a fashion video leads to products, words, viewers and its channel', { timeout: 180000 }, async () => {
  const field = page.getByLabel('영상 주소')
  await field.fill(film)
  await button('종류: 종류 알아서').click()
  await page.getByRole('menuitem', { name: '패션', exact: true }).click()
  await field.press('Enter')
  await page.getByRole('link', { name: /재킷/ }).waitFor({ timeout: 90000 })
  cameFrom(address)
  await page.getByRole('link', { name: /재킷/ }).click()

  // A product shows where it is in the picture, and what is known about it on the web.
  const jacket = page.getByRole('button', { name: /들판 워크 재킷/ })
  await jacket.last().click()
  await page.getByText('주머니가 셋이다.').waitFor()
  await page.locator('.screen [aria-pressed=true]').waitFor()
  const cut = page.locator('[aria-expanded=true] img')
  await page.waitForFunction(picture => picture.naturalWidth > 0, await cut.elementHandle())
  assert.match(await cut.getAttribute('src'), /crops\/m0i0\.jpg$/)
  assert.ok(Math.abs((await page.locator('video').evaluate(film => film.currentTime)) - 1.5) < 0.1)
  await shot('video-products')

  // Its words lead to the dictionary, whose entries lead to others.
  await page.getByRole('button', { name: /^들판“?.*면 트윌로/ }).click()
  await heading('들판').waitFor()
  await page.locator('aside').getByRole('button', { name: '면 트윌' }).click()
  await heading('면 트윌').waitFor()
  await shot('video-words')
  await page.goBack()

  await tab(/댓글/).click()
  await button('댓글 가져오기').click()
  await page.getByText('길이를 묻는 사람이 많다.').waitFor()
  await page.getByText('무릎까지 오면 더 따뜻해요').waitFor()
  await tab('정리').click()
  await page.getByRole('switch', { name: '광고' }).click()
  await page.getByText('직접 표시').waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('link', { name: /재킷.*광고/ }).waitFor()

  // The channel of a video opens a list of its videos.
  await field.fill('@field')
  await field.press('Enter')
  await page.getByRole('button', { name: /배움.*워크 재킷/ }).waitFor()
  await page.getByRole('button', { name: /장갑은/ }).click()
  await shot('video-channel')
  await page.getByRole('toolbar', { name: '고른 영상' }).getByRole('button', { name: '분석' }).click()
  await page.getByRole('button', { name: /실패.*장갑은/ }).waitFor()
  await page.getByLabel('채널 주소').fill('@nobody')
  await button('더하기').click()
  await page.getByRole('alert').getByText('nothing to play').waitFor()

  // Everything that was learned is still there without the film.
  await button('준비').click()
  await page.locator('[data-area="spent"]').getByText(/번$/).first().waitFor()
  await page.getByRole('button', { name: /MB 비우기/ }).click()
  await page
    .getByRole('dialog')
    .getByRole('button', { name: /비우기/ })
    .click()
  await page.getByText(/MB를 비웠습니다/).waitFor()
  await tab('영상').click()
  await page.getByRole('link', { name: /재킷/ }).click()
  await page.getByText('영상 파일은 지워졌습니다').waitFor()
  await jacket.last().click()
  await page.waitForFunction(() => document.querySelector('.screen img')?.naturalWidth > 0)
  await shot('video-freed')
  assert.deepEqual(faults, [])
})
