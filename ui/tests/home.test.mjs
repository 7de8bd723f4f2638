// The first page in a real browser: how it shows films, and exports that are still running. PAGE_SERVER names the
// program.
import assert from 'node:assert/strict'
import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { before, test } from 'node:test'
import { fileURLToPath } from 'node:url'
import { address, button, call, faults, page, program, shot, startPages } from './program.mjs'

before(async () => {
  await startPages()
  const examples = fileURLToPath(new URL('../../tools/copy-examples', import.meta.url))
  execFileSync(examples, [join(program.data, 'stage-projects')])
  await page.goto(address)
})

const film = name => page.locator('.film', { has: page.locator('b', { hasText: new RegExp(`^\\s*${name}\\s*$`) }) })
const strip = name => film(name).locator('.strip > span').first().getAttribute('style')
async function open(name) {
  await film(name).click()
  await page.waitForURL('**/editor')
}
const home = () => button('처음 화면').click()
// Waits until the strip has changed.
async function next(name, old) {
  for (let tries = 0; tries < 100; ++tries) {
    const now = await strip(name)
    if (now !== old) return now
    await page.waitForTimeout(100)
  }
  assert.fail(`${name} looks as before`)
}

test('a list that cannot be read is no empty list', { timeout: 60000 }, async () => {
  const answer = (name, reply) =>
    page.route(
      url => url.pathname.endsWith(`/${name}`),
      route => route.fulfill(reply),
    )
  await answer('stage_document', { json: { files: [], next_offset: null } })
  await answer('editor_project_list', { status: 400, json: 'No space left on device' })
  await page.reload()
  await page.getByText('디스크에 빈 공간이 없습니다').waitFor()
  assert.equal(await page.getByText('아직 영상이 없습니다').count(), 0)
  await page.unrouteAll()
  await page.reload()
})

test('what was never saved is no picture of the saved film', { timeout: 60000 }, async () => {
  await film('hello').locator('i').nth(3).waitFor()
  await shot('home-first')
  const first = await strip('hello')
  await open('hello')
  await home()
  const saved = await next('hello', first)

  await open('hello')
  await page.getByRole('treeitem').first().click()
  await page.keyboard.press('Control+a')
  await page.keyboard.press('Delete')
  await home()
  await film('hello').getByText('저장하지 않은 변경').waitFor()
  await next('hello', saved)
  await film('text').click()
  await page.getByRole('dialog').getByRole('button', { name: '저장 안 함' }).click()
  await page.waitForURL('**/editor')
  await home()
  await film('hello').getByText('저장하지 않은 변경').waitFor({ state: 'detached' })
  assert.equal(await strip('hello'), saved)
})

test('a cut film that was made and changed elsewhere has its pictures', { timeout: 60000 }, async () => {
  const clip = { id: 'a', module_id: 'basic-text', kind: 'ui-component', label: '글', layer: 1, params: {} }
  const spec = length => ({
    ...{ version: 1, title: '컷', width: 1920, height: 1080, fps: 30, half_open: true, total_frames: length },
    tracks: [{ ...clip, start_frame: 0, end_frame: length }],
  })
  const look = async length => {
    await page.goto(address)
    await film('컷').getByText(length).waitFor()
    await film('컷').locator('i').first().waitFor()
  }
  const id = await call('editor_project_create', { spec: spec(90) })
  await look('3초')
  await call('editor_project_save', { id, spec: { ...spec(150), job_id: id }, manual: false })
  await look('5초')
})

test('an export goes on where everybody sees it', { timeout: 60000 }, async () => {
  await open('particles')
  await page.getByRole('treeitem').first().waitFor()
  await page.keyboard.press('Control+m')
  await page.getByRole('dialog', { name: '내보내기' }).getByRole('button', { name: '내보내기' }).click()
  await page.keyboard.press('Escape')
  await home()
  await page.getByText(/내보내는 중/).waitFor()
  await shot('home-export')
  await button('particles.mp4 취소').click()
  await page.getByText(/내보내는 중/).waitFor({ state: 'detached' })
  assert.deepEqual(faults, [])
})
