// What an edit of a cut film takes along, and what it tells, in a real browser on the real program.
import assert from 'node:assert/strict'
import { execFileSync } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { before, test } from 'node:test'
import { setTimeout as sleep } from 'node:timers/promises'
import { boxOf, button, call, faults, page, program, shot, startPages, useTools } from './program.mjs'

before(() => startPages('/', { height: 700 }))

// A film of 2 seconds at 60 frames per second.
function film(name, color) {
  const path = join(program.data, name)
  const picture = ['-f', 'lavfi', '-i', `color=${color}:size=320x180:rate=60:duration=2`]
  execFileSync('ffmpeg', ['-v', 'error', ...picture, '-pix_fmt', 'yuv420p', path])
  return path
}
const lanes = () => page.locator('canvas[aria-label="클립"]')

test('transitions stay with their cut, or a message tells that they are gone', { timeout: 120000 }, async () => {
  await button('컷 편집').click()
  await button('새 영상, 가로 16:9').click()
  await page.getByText('무엇으로 시작할까요?').waitFor()
  const id = new URL(page.url()).searchParams.get('project')

  // Files that can't be read are named, and all others come in.
  const [text, broken] = ['memo.txt', 'broken.mp4'].map(name => join(program.data, name))
  for (const path of [text, broken]) writeFileSync(path, 'no film')
  const paths = [film('one.mp4', 'red'), text, film('two.mp4', 'blue'), broken]
  const { items, failed } = await call('editor_media_import_each', { projectId: id, paths })
  assert.deepEqual(
    items.map(({ name }) => name),
    ['one.mp4', 'two.mp4'],
  )
  assert.deepEqual(failed, [
    { path: text, message: '지원하지 않는 파일이에요: memo.txt' },
    { path: broken, message: '읽을 수 없는 파일이에요: broken.mp4' },
  ])
  await page.reload()
  for (const name of ['one', 'two']) {
    await page.getByText(name, { exact: true }).first().dblclick()
    await page.keyboard.press('End')
  }
  const cut = button('컷 전환: 겹쳐 녹이기')
  await lanes().hover()
  await button('컷 전환 넣기').click()
  await page.getByRole('menuitem', { name: '겹쳐 녹이기' }).click()
  await cut.waitFor()

  const transitions = async () =>
    (await call('foundry_get_composition', { jobId: id })).tracks.filter(clip => clip.transition_in).length

  // Both clips move together.
  const drag = async (from, to, target = lanes(), down = 40) => {
    const box = await boxOf(target)
    await page.mouse.move(box.x + from, box.y + down)
    await page.mouse.down()
    await page.mouse.move(box.x + to, box.y + down, { steps: 5 })
    await page.mouse.up()
  }
  await lanes().click({ position: { x: 60, y: 40 } })
  await page.keyboard.press('Control+a')
  await drag(60, 160)
  await sleep(2500)
  assert.equal(await transitions(), 1)
  // One moves away.
  await page.keyboard.press('Control+z')
  await page.keyboard.press('Escape')
  const right = (await boxOf(lanes())).width * 0.7
  await drag(right, right + 60)
  await page.getByText('맞닿은 클립이 떨어져서 컷 전환 1개가 빠졌습니다').waitFor()
  await shot('parted')
  assert.equal(await cut.count(), 0)
  await page.getByRole('button', { name: '되돌리기', exact: true }).last().click()
  await cut.waitFor()
  // The button of a cut can be pressed, but doesn't prevent a drag of what lies below it.
  await drag(6, -60, cut, 10)
  await cut.waitFor({ state: 'detached' })
  assert.equal(await page.getByRole('menuitem').count(), 0)
  assert.deepEqual(faults, [])
})

test('a film from a template keeps its look in other formats and as a version', { timeout: 120000 }, async () => {
  const use = await useTools('use_template')
  const { project_id } = await use('use_template', { action: 'create', template: 'compare', ratio: '9:16' })
  const look = async id => {
    const { width, height, tracks } = await call('foundry_get_composition', { jobId: id })
    const seen = tracks.filter(({ kind }) => kind !== 'audio')
    return [width, height, seen.map(({ label, transform }) => [label, transform])]
  }
  const { copies } = await use('make_versions', { action: 'ratios', ratios: ['16:9'] })
  const wide = await use('use_template', { action: 'create', template: 'compare', ratio: '16:9' })
  assert.deepEqual(await look(copies[0].project_id), await look(wide.project_id))
  for (const id of [project_id, copies[0].project_id]) {
    const [newest] = await call('editor_version_list', { id })
    assert.equal(newest.clips, (await call('foundry_get_composition', { jobId: id })).tracks.length)
  }
  assert.deepEqual(faults, [])
})
