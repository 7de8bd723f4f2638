// Somebody edits the code of a module, and an agent continues. PAGE_SERVER names the program.
import assert from 'node:assert/strict'
import { execFileSync } from 'node:child_process'
import { existsSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, before, test } from 'node:test'
import { installAgents } from '../../app/driver/agent_stand_in.mjs'
import { button, call, faults, page, program, shot, startPages } from './program.mjs'

const folder = mkdtempSync(join(tmpdir(), 'module-code-'))
after(() => rmSync(folder, { recursive: true, force: true, maxRetries: 10 }))
const mended = { summary: '없는 요소를 찾지 않습니다', code: `$('.time').textContent = '07:30'` }
const plays = [{ program: 'claude', asked: '이 잘못을 고쳐 주세요', steps: [{ reply: mended }] }, { program: 'claude' }]
before(() => startPages('/', { env: installAgents(folder, { plays }, ['claude']) }))

const tool = async (name, args) => JSON.parse((await call('agent_chat_tool', { name, args })).text)
const trial = page => page.getByRole('region', { name: '시험 실행' })

const clip = { id: 'a', label: '곳', module_id: 'time-place', kind: 'ui-component', layer: 2, muted: false, params: {} }
const spec = {
  ...{ version: 1, title: '섬', width: 640, height: 360, fps: 30, total_frames: 90, half_open: true },
  ...{ background_color: '#12303F', accent_color: '#FF9A5C', screens: [] },
  tracks: [{ ...clip, start_frame: 0, end_frame: 60 }],
}

const newest = async () => (await call('foundry_list_modules'))[0].id

async function replaceCode(text) {
  await page.locator('.cm-content').click()
  await page.keyboard.press('Control+a')
  await page.keyboard.insertText(text)
}

test('a draft is tried, mended and saved as a copy', { timeout: 120000 }, async () => {
  const id = await call('editor_project_create', { spec })
  await page.goto(new URL(`/editor?project=${id}`, page.url()).href)
  await page.locator('canvas[aria-label="클립"]').click({ position: { x: 60, y: 12 } })
  await button('코드').click()
  await button('아이콘 넣기').click()
  await page.getByRole('textbox', { name: '아이콘 찾기' }).fill('anchor')
  await shot('drawings')
  await button('anchor').click()
  await page.locator('.cm-content').getByText('<svg viewBox="0 0 24 24"').waitFor()
  await page.keyboard.press('Control+z')
  await page.getByRole('button', { name: 'JS', exact: true }).click()

  await replaceCode(`$('.time').textContent = params.time\n$('.far').remove()`)
  await trial(page).getByText('시험 실행이 프레임 0에서 멈췄습니다').waitFor()
  await page.locator('.cm-content').getByText('‘.far’에 맞는 요소가 없습니다').waitFor()
  assert.ok(await button('저장').isDisabled())
  await shot('stopped')

  // The draft is still there when the page is opened again.
  await page.reload()
  await page.locator('canvas[aria-label="클립"]').click({ position: { x: 60, y: 12 } })
  await button('코드').click()
  await page.getByRole('button', { name: 'JS', exact: true }).click()
  await page.locator('.cm-content').getByText('‘.far’에 맞는 요소가 없습니다').waitFor()

  await button('AI에게 고치게 하기').click()
  await trial(page).getByText(mended.summary).waitFor()
  await trial(page).getByText('시험 실행에서 잘못된 곳이 없습니다').waitFor()
  await page.getByText('초안을 보고 있습니다').waitFor()
  await shot('good')
  await button('저장').click()
  await page.getByText('때와 곳 (커스텀)').first().waitFor()
  const { lanes } = await tool('edit_timeline', { action: 'lanes' })
  assert.equal(lanes[0].tracks[0].module_id, 'time-place-custom')
  assert.equal(await trial(page).count(), 0)
})

test('an agent writes code and films', { timeout: 180000 }, async () => {
  const use = args => tool('edit_module_code', { track_id: 'a', ...args })
  const { sources } = await use({ action: 'read' })
  assert.equal(sources.js, `$('.time').textContent = '07:30'`)
  const wrong = await use({ action: 'draft', sources: { js: 'for (;;);' } })
  assert.equal(wrong.problems[0].loop, true)
  await assert.rejects(use({ action: 'save', force: true }), /끝나지 않는 되풀이/)
  const { draft } = await use({ action: 'undo_ai' }).then(() => use({ action: 'read' }))
  assert.equal(draft?.sources.js ?? sources.js, sources.js)
  assert.equal((await use({ action: 'draft', sources: { css: `${sources.css}\n.all { opacity: 0.9 }` } })).shown, true)
  const saved = await use({ action: 'save' })
  assert.deepEqual([saved.module_id, saved.changed], ['time-place-custom', false])

  const film = join(folder, 'film.mp4')
  const range = { from: 10, to: 40, fps: 15, resolution: 180 }
  const job = await tool('render_video', { action: 'start', path: film, ...range, cover_frame: 20, cover_file: true })
  assert.equal(job.total, 15)
  for (;;) {
    const { jobs } = await tool('render_video', { action: 'list' })
    assert.notEqual(jobs[0].state, 'error', jobs[0].error)
    if (jobs[0].state === 'done') break
    await page.waitForTimeout(300)
  }
  const probed = execFileSync('ffprobe', [
    '-v',
    'error',
    '-show_entries',
    'stream=width,height',
    '-of',
    'csv=p=0',
    film,
  ])
  assert.match(String(probed), /^320,180/)
  assert.ok(existsSync(join(folder, 'film.jpg')))
  await tool('render_video', { action: 'still', frame: 30, path: join(folder, 'still.png') })
  const html = await tool('export_project', { format: 'html', output_path: join(folder, 'film.html') })
  assert.ok(html.bytes > 1e5)
  assert.deepEqual(faults, [])
})

test('an agent at work takes no words away, and brings back no deleted film', { timeout: 60000 }, async () => {
  const field = page.getByRole('textbox', { name: '곳', exact: true })
  await field.click()
  await page.keyboard.press('Control+a')
  await page.keyboard.type('갈매')
  const { node } = await tool('upsert_node', { module_id: 'basic-shape' })
  await page.waitForTimeout(300)
  await page.keyboard.type('기섬')
  await page.keyboard.press('Enter')
  const scene = async () => (await tool('get_scene_info', { include_full_json: true })).tracks
  const words = async () => (await scene()).find(({ id }) => id === 'a').params.place
  for (let left = 30; left && (await words()) !== '갈매기섬'; --left) await page.waitForTimeout(100)
  assert.equal(await words(), '갈매기섬')
  assert.ok((await scene()).some(({ id }) => id === node.id))

  const id = new URL(page.url()).searchParams.get('project')
  await tool('manage_project', { action: 'delete', project_id: id, confirm_title: '섬' })
  await assert.rejects(tool('upsert_node', { module_id: 'basic-shape' }), /영상을 먼저 여세요/)
  assert.equal(await call('foundry_get_composition', { jobId: id }), null)
  assert.deepEqual(faults, [])
})

test('a new module of each kind is seen and runs', { timeout: 120000 }, async () => {
  const id = await call('editor_project_create', { spec })
  await page.goto(new URL(`/editor?project=${id}`, page.url()).href)
  await button('모듈').click()
  const kinds = ['글과 상자', '움직이는 글자', '3D', '바탕과 빛', '장면 넘기기', '카메라']
  for (const kind of kinds) {
    await button('새 모듈 만들기').click()
    await page.getByRole('menuitem', { name: kind, exact: true }).click()
    await page.getByRole('group', { name: '칸' }).waitFor()
    const { problems, warnings } = await tool('check_module_code', { module_id: await newest() })
    assert.deepEqual([kind, problems, warnings], [kind, [], undefined])
    if (kind !== kinds[0]) {
      await button('닫기').click()
      await button('모듈').click()
      continue
    }
    // Changes the name and adds a value.
    await button('모듈 이름 바꾸기').click()
    await page.keyboard.type('배지')
    await page.keyboard.press('Enter')
    await page.locator('header').getByText('배지', { exact: true }).waitFor()
    await page.getByRole('group', { name: '칸' }).getByText('값').click()
    await button('값 더하기').click()
    await trial(page).getByText('시험 실행에서 잘못된 곳이 없습니다').waitFor()
    await page.getByLabel('보이는 이름').last().fill('부제') // in the draft only when the button is pressed
    await shot('own-values')
    await button('저장').click()
    await page.locator('.ins').getByText('부제').waitFor()
    await button('닫기').click()
    await button('모듈').click()
  }
  const draws = 'host.threeScene.add(new libs.THREE.Group()); return { seek() {}, camera: () => ({ zoom: 1 }) }'
  const camera = await tool('check_module_code', { module_id: 'cam-push-in', code_js: draws })
  assert.match(camera.problems[0].message, /아무것도 그리지 않습니다/)
  const bare = await tool('check_module_code', { module_id: 'cam-push-in', code_js: 'return new THREE.Group()' })
  assert.equal(bare.problems[0].message, 'THREE 라는 이름이 없습니다. libs.THREE 로 쓰세요')
})
