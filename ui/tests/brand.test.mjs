// Makes a brand by hand, applies it to an open film, and converts the film to other formats. PAGE_SERVER names the
// program.
import assert from 'node:assert/strict'
import { join } from 'node:path'
import { before, test } from 'node:test'
import { setTimeout as sleep } from 'node:timers/promises'
import { address, button, call, faults, page, program, shot, startPages } from './program.mjs'

before(() => startPages('/'))

const field = name => page.getByRole('textbox', { name, exact: true })
const go = async path => {
  await page.locator(`nav a[href="${path}"]`).click()
}

const clip = (id, module_id, layer, params, more = {}) => ({
  ...{ id, label: id, module_id, kind: 'ui-component', layer, start_frame: 0, end_frame: 60, muted: false },
  ...{ force_wireframe: false, gizmo_bounds: null, transform: null, keyframes: [], params },
  ...more,
})
async function project() {
  const spec = {
    ...{ version: 1, title: '첫 배', aspect_ratio: '16:9', width: 1920, height: 1080, fps: 30, total_frames: 60 },
    ...{ half_open: true, background_color: '#F6F5F2', accent_color: '#E11D48', screens: [], tracks: [] },
  }
  const id = await call('editor_project_create', { spec })
  const [photo] = await call('editor_media_import', { projectId: id, paths: [join(import.meta.dirname, 'frame.jpg')] })
  spec.tracks = [
    clip('photo', 'media', 1, { media_id: photo.id }, { kind: 'media' }),
    clip('title', 'basic-text', 2, { text: '솔섬 가는 첫 배', align: '왼쪽' }),
    clip('when', 'time-place', 3, {}),
    clip('notice', 'notice-card', 4, {}, { transform: { x: 400, y: 0 } }),
  ]
  await call('editor_project_save', { id, spec: { ...spec, job_id: id }, manual: false })
  return id
}

test('a brand is written, kept while other pages are open, saved, deleted and taken back', async () => {
  await go('/brand')
  await field('이름').fill('솔섬 여행')
  await button('쓰는 말 더하기').click()
  await page.keyboard.type('첫 배')
  await page.keyboard.press('Enter')
  await page.keyboard.type('나루')
  await page.keyboard.press('Escape')
  await button('강조 색 FF9A5C').click()
  await page.keyboard.press('Escape')
  await go('/settings')
  await go('/brand')
  assert.equal(await field('이름').inputValue(), '솔섬 여행')
  await page.keyboard.press('Control+s')
  await page.getByRole('img', { name: '기본 브랜드' }).waitFor()
  const [kit] = await call('brand_list')
  assert.deepEqual([kit.name, kit.words, kit.main], ['솔섬 여행', ['첫 배'], true])
  await shot('brand')

  await button('새 브랜드').click()
  await field('계정').fill('@none')
  await button('저장').click()
  await page.getByRole('alert').getByText('브랜드 이름을 적어 주세요').waitFor()
  await field('이름').fill('파도책방')
  await button('저장').click()
  await button('기본으로').click()
  await page.getByText('기본 브랜드', { exact: true }).waitFor()
  await button('지우기').click()
  await button('되돌리기').click()
  await page.getByRole('toolbar').getByRole('button').first().getByText('파도책방').waitFor()
  assert.deepEqual(
    (await call('brand_list')).map(({ name, main }) => [name, main]),
    [
      ['파도책방', true],
      ['솔섬 여행', false],
    ],
  )
})

const saved = async (id, seen) => {
  for (let tries = 0; tries < 100; tries++, await sleep(100)) {
    const scene = await call('foundry_get_composition', { jobId: id })
    if (seen(scene)) return scene
  }
  assert.fail('it was never saved')
}

test('it goes onto the open film in one step, and the film into another form', async () => {
  const id = await project()
  await page.goto(new URL(`/editor?project=${id}`, address).href)
  await button('첫 배').click()
  await page.getByRole('menuitem', { name: '다른 비율 · 다른 시작' }).click()
  await button('9:16', false).click()
  await button('사본 1개 만들기').click()
  await page.getByText('첫 배 9:16', { exact: true }).waitFor()
  await shot('forms')
  const copy = (await call('editor_project_list')).find(({ title }) => title === '첫 배 9:16')
  const { width, height, tracks } = await call('foundry_get_composition', { jobId: copy.id })
  const [photo] = await call('editor_media_list', { projectId: copy.id })
  assert.deepEqual([width, height], [1080, 1920])
  assert.ok(tracks.filter(({ kind }) => kind === 'media').every(({ params }) => params.media_id === photo.id))
  await page.keyboard.press('Escape')
  await page.getByRole('dialog').waitFor({ state: 'detached' })

  await button('처음 화면').click()
  await go('/brand')
  await button('“첫 배”에 입히기').click()
  const branded = await saved(id, ({ brand_id }) => brand_id)
  assert.equal(branded.background_color, '#14323F')
  await button('되돌리기').click()
  await saved(id, ({ brand_id, background_color }) => !brand_id && background_color === '#F6F5F2')
  assert.deepEqual(faults, [])
})
