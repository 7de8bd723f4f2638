// A cut film from its first clip on, in a real browser on the real program. Files are imported, cut, moved and given
// titles while an agent works on the same film, and everything is still there afterwards. PAGE_SERVER names the
// program.
import assert from 'node:assert/strict'
import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { before, test } from 'node:test'
import { setTimeout as sleep } from 'node:timers/promises'
import { boxOf, button, call, faults, page, program, shot, startPages } from './program.mjs'

before(() => startPages('/'))

const lanes = () => page.locator('canvas[aria-label="클립"]')

// Describes the stored scene as the lanes show it: "v1 0-60, v1 60-90 | v1 0-60 …".
let id
const stored = () => call('foundry_get_composition', { jobId: id })
const told = ({ tracks }) =>
  [...new Set(tracks.map(clip => `${clip.kind === 'audio' ? 'A' : 'V'}${clip.layer}`))]
    .map(
      lane =>
        `${lane} ${tracks
          .filter(clip => `${clip.kind === 'audio' ? 'A' : 'V'}${clip.layer}` === lane)
          .sort((a, b) => a.start_frame - b.start_frame)
          .map(clip => `${clip.start_frame}-${clip.end_frame}`)
          .join(' ')}`,
    )
    .join(' | ')
async function becomes(wanted) {
  let last = ''
  for (let left = 100; left > 0; --left) {
    last = told(await stored())
    if (last === wanted) return
    await sleep(100)
  }
  assert.equal(last, wanted)
}

// A film of 2 seconds at 60 frames per second.
function film(name, color) {
  const path = join(program.data, name)
  const sound = ['-f', 'lavfi', '-i', 'sine=frequency=440:duration=2']
  const picture = ['-f', 'lavfi', '-i', `color=${color}:size=320x180:rate=60:duration=2`]
  execFileSync('ffmpeg', ['-v', 'error', ...picture, ...sound, '-pix_fmt', 'yuv420p', path])
  return path
}
// Returns the position of a frame in the lanes. They show 4 % and one second more than the film's 240 frames.
async function at(frame, y, length) {
  const box = await boxOf(lanes())
  return [box.x + 16 + (frame / (length * 1.04 + 60)) * (box.width - 32), box.y + y]
}
async function drag(from, to) {
  await page.mouse.move(...from)
  await page.mouse.down()
  await page.mouse.move(...to, { steps: 5 })
  await page.mouse.up()
}

test('a cut film', { timeout: 180000 }, async () => {
  await button('컷 편집').click()
  await button('새 영상, 가로 16:9').click()
  await page.getByText('무엇으로 시작할까요?').waitFor()
  id = new URL(page.url()).searchParams.get('project')

  const paths = [film('one.mp4', 'red'), film('two.mp4', 'blue')]
  await call('editor_media_import', { projectId: id, paths })
  const listed = await call('editor_media_list', { projectId: id })
  assert.deepEqual(
    listed.map(({ path }) => path),
    paths,
  ) // in the order in which they were chosen
  await page.reload()
  for (const name of ['one', 'two']) {
    await page.getByText(name, { exact: true }).first().dblclick()
    await page.keyboard.press('End') // the next clips are placed at the playhead
  }
  await becomes('V1 0-120 120-240 | A0 0-120 120-240')
  await shot('placed')

  // Splits a clip at 0:30, removes a part with its gap, and undoes it.
  const go = async time => {
    await page.locator('button.time').click()
    await page.keyboard.type(time)
    await page.keyboard.press('Enter')
  }
  await page.keyboard.press('Escape')
  await go('0:30')
  await page.keyboard.press('Control+Shift+D')
  await becomes('V1 0-30 30-120 120-240 | A0 0-30 30-120 120-240')
  await page.mouse.click(...(await at(80, 40, 240)))
  await page.keyboard.press('Shift+Delete')
  await becomes('V1 0-30 30-150 | A0 0-30 30-150')
  await page.keyboard.press('Control+z')
  await becomes('V1 0-30 30-120 120-240 | A0 0-30 30-120 120-240')
  // A click with Shift also selects at the end of a clip, where a drag would trim it.
  await page.mouse.click(...(await at(15, 40, 240)))
  await page.keyboard.down('Shift')
  await page.mouse.click(...(await at(119.5, 40, 240)))
  await page.keyboard.up('Shift')
  await page.keyboard.press('Delete')
  await becomes('V1 120-240 | A0 120-240')
  await page.keyboard.press('Control+z')
  await page.keyboard.press('Control+z')

  // Trims a clip and moves another to a lane of its own. Its sound moves along in time.
  await drag(await at(239.5, 40, 240), await at(199.5, 40, 240))
  await becomes('V1 0-120 120-200 | A0 0-120 120-200')
  await drag(await at(160, 40, 200), await at(80, -20, 200))
  await becomes('V1 0-120 | A0 0-120 | V2 40-120 | A1 40-120')
  await shot('moved')

  // Adds a title, changes its text and gives its size keys.
  await page.keyboard.press('Home')
  await page.getByText('글', { exact: true }).first().dblclick()
  await page.getByRole('textbox', { name: '글', exact: true }).fill('첫 배')
  await go('0:00')
  await button('크기 키 넣기').click()
  await go('1:00')
  await page.getByRole('spinbutton', { name: '크기', exact: true }).click()
  await page.keyboard.type('200')
  await page.keyboard.press('Enter')
  await sleep(2500)
  const title = (await stored()).tracks.at(-1)
  assert.equal(title.params.text, '첫 배')
  assert.deepEqual(
    title.keyframes.map(({ frame, prop, value }) => [frame, prop, value]),
    [
      [0, 'scale', 1],
      [60, 'scale', 2],
    ],
  )
  await shot('title')
  // A click beside it, where its grips reach, selects the clip that lies there.
  await page.locator('.surface [data-turn="1,1"]').click()
  await page.locator('.who', { hasText: 'two' }).waitFor()
  // What isn't selected can be moved at once.
  await page.keyboard.press('Escape')
  const { x, y, width, height } = await page.locator('.surface').boundingBox()
  await page.mouse.move(x + width / 2, y + height / 2)
  await page.mouse.down()
  await sleep(500)
  await page.mouse.move(x + width / 2 + 60, y + height / 2, { steps: 5 })
  await page.mouse.up()
  await sleep(2500)
  assert.ok((await stored()).tracks.at(-1).transform?.x > 20)

  // An agent changes the title while the user goes on. Both changes are kept.
  await page.mouse.click(...(await at(10, 150, 200)))
  await page.keyboard.press('m')
  await call('editor_mcp_status')
  const params = { name: 'upsert_node', arguments: { track_id: title.id, label: 'agent' } }
  await fetch(new URL('/mcp', (await program.ask({ do: 'info' })).mcp), {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ jsonrpc: '2.0', id: 1, method: 'tools/call', params }),
  })
  await sleep(2500)
  const both = await stored()
  assert.deepEqual([both.tracks.at(-1).label, both.markers.length], ['agent', 1])

  // Everything is still there when the page is opened again.
  await page.mouse.click(...(await at(10, 150, 200))) // the agent had selected its own clip
  await page.keyboard.press('Control+d')
  await button('처음 화면').click()
  const last = 'V1 0-120 120-240 | A0 0-120 120-240 | V2 40-120 | A1 40-120 | V3 0-180'
  await becomes(last) // at once, not after 2 seconds
  const away = await stored()
  away.tracks.pop()
  await call('editor_project_save', { id, spec: away, manual: false }) // as tools do while no page shows it
  await page.locator('.film').filter({ hasText: '컷 편집' }).click()
  await lanes().waitFor()
  await button('되돌리기: 다른 곳에서 바뀜').click()
  await becomes(last)
  assert.deepEqual(faults, [])
})
