// The pages for sounds in a real browser: search, play, import, rename, delete, and keep music in a chosen length.
// PAGE_SERVER names the program that serves the pages, CHROMIUM a browser other than Debian's.
import assert from 'node:assert/strict'
import { execFileSync } from 'node:child_process'
import { copyFileSync, existsSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { before, test } from 'node:test'
import { address, call, faults, page, program, startPages } from './program.mjs'

before(() => startPages('/sound'))

const row = name => page.getByRole('option', { name, exact: true })
const player = page => page.locator('footer')
const find = name =>
  readdirSync(join(program.data, 'sounds'), { recursive: true })
    .filter(path => path.endsWith(`/${name}`))
    .map(path => join(program.data, 'sounds', path))
const choose = (...names) => program.ask({ do: 'dialog', paths: names.map(name => join(program.data, name)) })

test('sounds that come with the program', { timeout: 120000 }, async () => {
  await page.getByText('아직 담아 둔 소리가 없습니다').waitFor()
  await page.getByLabel('소리 찾기').fill('알림 bell')
  await row('딩').click()
  await player(page).getByRole('button', { name: '멈추기' }).waitFor()
  await page.waitForFunction(
    () => Number(document.querySelector('footer [aria-label="재생 위치"]').getAttribute('aria-valuenow')) > 0.05,
  )
  assert.equal(await player(page).getByRole('slider', { name: '재생 위치' }).getAttribute('aria-valuemax'), '1.8')
  await page.getByLabel('소리 찾기').fill('없는 소리')
  await page.getByText('찾는 소리가 없습니다').waitFor()
  await page.getByLabel('소리 찾기').press('Escape')

  // With keys alone: moves down to the next sound, which plays.
  await page.getByRole('tab', { name: '효과음' }).click()
  await row('팝').click()
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  await player(page).getByText('부드러운 팝').waitFor()
  assert.equal(await row('부드러운 팝').getAttribute('aria-selected'), 'true')
})

test('own files come in, get other names and go', { timeout: 120000 }, async () => {
  const [pop] = find('팝.wav')
  copyFileSync(pop, join(program.data, '물 한 방울.wav'))
  writeFileSync(join(program.data, '글.mp3'), 'no sound')
  await choose('물 한 방울.wav', '글.mp3')
  await page.getByRole('button', { name: '가져오기' }).click()
  await row('물 한 방울').waitFor()
  await page.getByText('소리가 없는 파일이에요').waitFor()
  await page.getByRole('button', { name: '지우기' }).click()

  await row('물 한 방울').click()
  await page.keyboard.press('F2')
  await page.getByLabel('소리 이름').fill('낙숫물')
  await page.keyboard.press('Enter')
  await row('낙숫물').waitFor()
  await page.keyboard.press('Delete')
  await row('낙숫물').waitFor({ state: 'detached' })
  await page.getByRole('button', { name: '되돌리기' }).click()
  await row('낙숫물').click()
  await page.keyboard.press('Delete')
  await page.getByRole('button', { name: '되돌리기' }).waitFor({ state: 'detached' })
  while (find('물 한 방울.wav').length) await page.waitForTimeout(100)
  assert.ok(existsSync(join(program.data, '물 한 방울.wav')))
})

test('a sound goes to the playhead of the film that is open', { timeout: 120000 }, async () => {
  await page.goto(new URL('/', address).href)
  await page.getByRole('button', { name: /^새 영상, 가로/ }).click()
  await page.getByRole('button', { name: /^장면 1/ }).waitFor()
  await page.getByRole('button', { name: '처음 화면' }).click()
  await page.getByRole('link', { name: '소리' }).click()
  await row('팝').click()
  await page.getByRole('button', { name: '새 영상에 넣기' }).click()
  await page.getByRole('button', { name: '영상 보기' }).click()
  await page.getByRole('treeitem', { name: '팝' }).waitFor()
  await page.goto(new URL('/sound', address).href)
})

test('all sounds go into the cut film that was open last, even before one is opened', { timeout: 120000 }, async () => {
  const spec = { version: 1, aspect_ratio: '16:9', width: 1920, height: 1080, fps: 30, total_frames: 300, tracks: [] }
  const make = title => call('editor_project_create', { spec: { ...spec, title } })
  const id = await make('여름 여행')
  await make('겨울 여행')
  await page.goto(new URL(`/editor?project=${id}`, address).href)
  await page.getByRole('button', { name: /여름 여행/ }).waitFor()
  await page.goto(new URL('/sound/bgm', address).href)
  await row('로파이').click()
  await page.getByRole('button', { name: '여름 여행에 넣기' }).waitFor()
  await page.getByRole('tab', { name: '목소리' }).click()
  await page.getByRole('textbox', { name: /목소리로 읽기/ }).fill('안녕하세요')
  await page.getByRole('button', { name: '읽기', exact: true }).click()
  await row('안녕하세요').waitFor()
  await page.getByRole('button', { name: '여름 여행에 넣기' }).click()
  await page.getByRole('button', { name: '영상 보기' }).click()
  await page.locator('[aria-label*="안녕하세요"]').first().waitFor()

  // Own music ends with the film.
  const scene = () => call('foundry_get_composition', { jobId: id })
  const { total_frames } = await scene()
  const song = join(program.data, 'song.wav')
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'sine=duration=42', song])
  await call('sound_import', { paths: [song], kind: 'bgm' })
  await page.goto(new URL('/sound/bgm', address).href)
  await row('song').click()
  await page.getByRole('button', { name: '여름 여행에 넣기' }).click()
  await page.getByText('“여름 여행”에 넣었습니다').waitFor()
  const { tracks, ...film } = await scene()
  const { label, end_frame, fade_out } = tracks.at(-1)
  assert.deepEqual([label, end_frame, fade_out], ['song', total_frames, 45])
  assert.equal(film.total_frames, total_frames)

  // If it can't be read any more, another one is offered.
  await page.goto(new URL('/sound/bgm', address).href)
  const isFilm = url => url.pathname.endsWith('/foundry_get_composition')
  await page.route(isFilm, route => route.fulfill({ status: 400, json: '저장된 내용이 깨졌어요' }))
  await row('로파이').click()
  await page.getByRole('button', { name: '여름 여행에 넣기' }).click()
  await page.getByRole('button', { name: '겨울 여행에 넣기' }).waitFor()
  // As soon as it can be read again, it is back.
  await page.unrouteAll()
  await page.getByRole('tab', { name: '효과음' }).click()
  await row('팝').first().click()
  await page.getByRole('button', { name: '여름 여행에 넣기' }).waitFor()
  await page.goto(new URL('/sound', address).href)
})

test('music in the length that a film needs', { timeout: 120000 }, async () => {
  await page.getByRole('tab', { name: '음악' }).click()
  await row('로파이').click()
  await player(page).getByText('음악, 78 박').waitFor()
  await page.getByRole('spinbutton', { name: '길이', exact: true }).click()
  await page.keyboard.type('12.5')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: '이 길이로 담기' }).click()
  await page.getByText('담아 둔 음악').waitFor()
  await page.getByRole('listbox').getByText('12.5초').waitFor()
  await page.keyboard.press('Space')
  await page.reload()
  await page.getByRole('listbox').getByText('12.5초').waitFor()
})

// Measures the time from the click on a tab until its sounds are visible. Takes the best of several, since the machine
// may be busy.
const switchTime = () =>
  page.evaluate(async () => {
    const show = async (tab, title) => {
      const begin = performance.now()
      ;[...document.querySelectorAll('[role=tab]')].find(({ textContent }) => textContent === tab).click()
      do await new Promise(requestAnimationFrame)
      while (
        !document.querySelector('h2')?.textContent.startsWith(title) ||
        document.querySelectorAll('[role=option]').length < 8
      )
      return performance.now() - begin
    }
    const times = []
    for (let i = 0; i < 8; i++) {
      await show('음악', '분위기')
      times.push(await show('효과음', '효과음'))
    }
    return Math.min(...times)
  })

test('two thousand sounds', { timeout: 120000 }, async () => {
  const few = await switchTime()
  await page.route('**/ipc/sound_list', async route => {
    const answer = await route.fetch()
    const list = await answer.json()
    const own = title => ({
      key: `own:${title}`,
      kind: 'sfx',
      source: 'own',
      title,
      about: '',
      tags: [],
      path: '',
      seconds: 1,
      hit: 0,
      uses: 0,
      created_at: 1,
    })
    await route.fulfill({
      response: answer,
      json: { ...list, saved: Array.from({ length: 2000 }, (_, at) => own(`소리 ${at}`)) },
    })
  })
  await page.goto(new URL('/sound', address).href)
  await page.getByText('2026').waitFor()
  const many = await switchTime()
  console.log(`30 sounds show after ${Math.round(few)} ms, 2,000 after ${Math.round(many)} ms`)
  assert.ok(many < Math.max(100, few * 2), `${many} ms`)

  await row('소리 9').click()
  await page.keyboard.press('End')
  await row('테이프 멈춤').waitFor()
  assert.ok((await page.getByRole('option').count()) < 40)
  assert.deepEqual(faults, [])
})
