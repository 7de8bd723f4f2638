// What the library has learned, in a real browser. It is checked before it is uploaded, and questions about it are
// answered on this computer and then by the product's own service, with a knowledge server and a picture of an outfit.
// ffmpeg, Python and pip are real. The speech model, the agents, the packages for vectors and the service are
// simulated. PAGE_SERVER names the program.
import assert from 'node:assert/strict'
import { execFileSync } from 'node:child_process'
import { copyFileSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, before, test } from 'node:test'
import { fileURLToPath } from 'node:url'
import { installAgents } from '../../app/driver/agent_stand_in.mjs'
import { startBackEnd } from './back-end.mjs'
import { button, faults, page, program, shot, startPages } from './program.mjs'
import { datasets, videoAnswers } from './video-answers.mjs'
import { drawFilm, placeModel } from './services.mjs'

const home = mkdtempSync(join(tmpdir(), 'stage-home-'))
const packages = fileURLToPath(new URL('../../app/driver/stand_ins/python_packages.py', import.meta.url))
const answers = (asked, reply, pause = 0) => ({ program: 'claude', asked, steps: [{ pause }, { reply }] })
const facts = [
  { about: '두부', text: '두부는 마지막에 넣어야 부서지지 않는다.' },
  { about: '김치', text: '이 영상에서 쓴 김치는 석 달 묵었다.' },
]
const answer = `두부는 **마지막에** 넣습니다. 신김치면 설탕을 조금 넣으세요.
[[되묻기]]
어떤 두부를 쓰세요?
부침용 두부
찌개용 두부
[[이어질 질문]]
신김치가 뭐예요?
[[코디]]
부엌 차림: 흰 앞치마 · 남색 셔츠 · 면바지`
let backEnd

before(async () => {
  const film = join(home, 'stew.mp4')
  drawFilm(film, 4, { rate: 10 })
  const wheels = join(home, 'wheels')
  execFileSync('python3', [packages, 'wheels', wheels])
  backEnd = await startBackEnd('비밀')
  const plays = [
    { program: 'whisper-cli', heard: [[0.2, 3, '두부는 마지막에 넣습니다']] },
    answers('요리 영상 분석 결과와 첨부된', { ...datasets.food, facts }),
    { program: 'claude', asked: '그 냄비 셋은요?' },
    answers('찾기 좋게 다듬어라', { fixed: '두부는 언제 넣어요?', query: '두부 넣는 때' }, 2500),
    answers('지식 자료로만 대화하는', { answer }, 500),
    answers('흩어진 자료 조각', { topics: [{ title: '찌개 끓이기', about: '순서', chunks: [0, 1] }] }),
    answers('지식 노트를 써 줘', { body: '두부는 마지막에 넣는다', questions: ['두부는 언제 넣어요?'] }),
    answers('을 한 장으로 써 줘', { body: '순서를 먼저 본다' }),
    answers('전문가야. 지금 메신저로', { answer: '저라면 두부를 마지막에 넣어요' }),
    ...videoAnswers,
    { program: 'claude' },
  ]
  const env = {
    ...installAgents(home, { plays }, ['claude', 'whisper-cli']),
    ...{ PIP_NO_INDEX: '1', PIP_FIND_LINKS: wheels },
  }
  await startPages('/video', { env })
  placeModel(program.data)
  await button('종류: 종류 알아서').click()
  await choose('요리')
  await page.getByLabel('영상 주소').fill(film)
  await page.keyboard.press('Enter')
})
after(() => {
  backEnd?.stop()
  rmSync(home, { recursive: true, force: true, maxRetries: 10 })
})

const tab = name => page.getByRole('tab', { name })
const text = name => page.getByText(name)
const choose = name => page.getByRole('menuitem', { name }).click()

test('the dataset shows what would give its source away, and leaves as one file', { timeout: 180000 }, async () => {
  await tab('데이터셋').click()
  await text('정리된 영상 1편').waitFor({ timeout: 120000 })
  await page.locator('mark', { hasText: '이 영상' }).first().waitFor()
  await text('살펴본 1편 가운데 1편에').waitFor()
  await shot('video-dataset')
  await button('JSONL로 내보내기').click()
  await text(/^dataset-\d+\.jsonl로 내보냈습니다$/).waitFor()
  const [file] = readdirSync(join(program.data, 'exports'))
  assert.match(readFileSync(join(program.data, 'exports', file), 'utf8'), /석 달 묵었다/)
})

test('a question brings the tool, then steps, an answer, and what lies near', { timeout: 180000 }, async () => {
  await button('물어보기').click()
  await button('받기').click()
  await shot('video-chat-installing')
  await button('지식 넣기').click({ timeout: 120000 })
  await text(/^지식 \d+개/).waitFor()

  const field = page.getByLabel('질문', { exact: true }).getByRole('textbox')
  await field.fill('두부 언제 너어요?')
  await field.press('Enter')
  await text('질문을 읽고 있어요').waitFor()
  await text(/^[23]초$/)
    .first()
    .waitFor()
  await shot('video-chat-steps')
  await page.locator('strong', { hasText: '마지막에' }).waitFor({ timeout: 60000 })
  await page.locator('aside').getByText('두부는 마지막에 넣어야 부서지지 않는다').first().waitFor()
  assert.equal(await button('그려 보기').count(), 0) // nothing here can draw
  await shot('video-chat')

  // Questions from the agent are answered by a click, which keeps what is being typed. Both are kept when the page is
  // left.
  await field.fill('그리고')
  await button('찌개용 두부').click()
  assert.equal(await field.inputValue(), '그리고')
  await page.locator('strong', { hasText: '마지막에' }).nth(1).waitFor({ timeout: 60000 })
  await page.reload()
  await page.locator('.me', { hasText: '찌개용 두부' }).waitFor()
  await button('새 대화').click()
  assert.equal(await page.locator('.me').count(), 0)
  await button('지난 대화').click()
  await choose(/^두부 언제/)
  await page.locator('.me', { hasText: '두부 언제 너어요?' }).waitFor()

  // If a question fails, its text returns to the field.
  await field.fill('그 냄비 셋은요?')
  await field.press('Enter')
  await text(/^답을 만들지 못했어요/).waitFor({ timeout: 60000 })
  assert.equal(await field.inputValue(), '그 냄비 셋은요?')

  // Searches by words only, without an answer.
  await page.getByLabel('뜻으로 찾기').fill('여권')
  await page.keyboard.press('Enter')
  await text('가까운 지식이 없습니다').waitFor()
  await page.getByLabel('뜻으로 찾기').fill('묵은 김치')
  await page.keyboard.press('Enter')
  await page
    .locator('aside')
    .getByRole('button', { name: /석 달 묵었다/ })
    .click()
  await page.getByRole('heading', { name: '돼지고기 김치찌개' }).waitFor()

  // Videos that are analysed later can be searched on their own.
  await page.keyboard.press('Escape')
  await page.goto(new URL('/video', page.url()).href)
  const later = join(home, 'later.mp4')
  copyFileSync(join(home, 'stew.mp4'), later)
  await page.getByLabel('영상 주소').fill(later)
  await page.keyboard.press('Enter')
  await page.getByRole('link', { name: /later/ }).waitFor({ timeout: 60000 })
  await button('물어보기').click()
  await text('영상 2편').waitFor({ timeout: 60000 })
})

test('with the service, a server of its own answers and outfits are drawn', { timeout: 180000 }, async () => {
  await page.goto(new URL('/settings#login', page.url()).href)
  await text('서버 주소를 적으면 로그인할 수 있습니다.').waitFor()
  const address = page.getByLabel('서버 주소')
  await address.fill('studio')
  await address.press('Enter')
  await text('http:// 또는 https:// 로 시작하는 주소를 입력해 주세요').waitFor()
  await address.fill('http://studio.example.com')
  await address.press('Enter')
  await text('이 주소로 오가는 내용은 보호되지 않습니다').waitFor()
  assert.ok(await page.getByLabel('비밀번호').isDisabled())
  await address.fill(backEnd.address)
  await address.press('Enter')
  await page.getByLabel('아이디').fill('해원')
  await page.getByLabel('비밀번호').fill('틀린 말')
  await page.keyboard.press('Enter')
  await text('아이디 또는 비밀번호가 맞지 않아요').waitFor()
  await shot('settings-refused')
  await page.getByLabel('비밀번호').fill('비밀')
  await page.keyboard.press('Enter')
  await text('로그인되어 있습니다').waitFor()

  await page.getByRole('link', { name: '영상 학습' }).click()
  await tab('지식 서버').click()
  await button('새 서버').first().click()
  await page.getByLabel('이름', { exact: true }).fill('찌개 박사')
  await page.getByLabel('주소 이름').fill('Stew')
  await button('종류 더하기').click()
  await choose('요리')
  await button('저장').click()
  await text('주소 이름은 영어 소문자 · 숫자 · - 로 2~40자예요').waitFor()
  await page.getByLabel('주소 이름').fill('stew')
  await button('지식 만들기').click()
  await text('“찌개 박사”를 만들었습니다').waitFor({ timeout: 60000 })
  await page.locator('aside').getByText('찌개 끓이기').waitFor()
  await shot('video-servers')
  assert.deepEqual(backEnd.servers.get('stew').rule, { domains: ['food'], categories: [], channels: [] })

  await button('물어보기').click()
  await page.getByLabel('질문', { exact: true }).getByRole('textbox').waitFor()
  await button('그려 보기').last().click()
  await page.getByRole('img', { name: '부엌 차림' }).first().waitFor()
  await tab('코디 그림').click()
  await text('3장 더 그릴 수 있습니다').waitFor()
  await button('누구에게 묻기: 모든 영상 2편').click()
  await choose('찌개 박사')
  const field = page.getByLabel('질문', { exact: true }).getByRole('textbox')
  await field.fill('두부는 언제 넣어요?')
  await field.press('Enter')
  await text('저라면 두부를 마지막에 넣어요').waitFor({ timeout: 60000 })
  await shot('video-chat-server')
  assert.deepEqual(faults, [])
})
