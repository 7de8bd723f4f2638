// An agent and a person work on the same cut film at the same time, and neither loses anything. PAGE_SERVER and
// APP_DRIVER name the program.
import assert from 'node:assert/strict'
import { copyFileSync } from 'node:fs'
import { join } from 'node:path'
import { before, test } from 'node:test'
import { setTimeout as sleep } from 'node:timers/promises'
import {
  boxOf,
  button,
  call,
  faults,
  page,
  program,
  run,
  shot,
  startPages,
  startWindow,
  until,
  useTools,
} from './program.mjs'
import { startProgram } from './start.mjs'

before(() => startPages('/'))

const edits = Number(process.env.EDITS ?? 60)

// Simulates a person who drags the lower clip back and forth, edits its text and adds markers far behind it until the
// agent has finished.
async function worksAlong(isOver) {
  const box = await boxOf(page.locator('canvas[aria-label="클립"]'))
  const at = frame => [box.x + 16 + (frame / (540 * 1.04 + 60)) * (box.width - 32), box.y + 45]
  let [written, marks, place] = ['', 0, 0]
  await page.mouse.click(...at(60))
  await page.keyboard.press('s') // turns off snapping to other clips
  await page.keyboard.press('End')
  while (!isOver()) {
    await page.mouse.move(...at(place + 60))
    await page.mouse.down()
    place = 60 - place
    await page.mouse.move(...at(place + 60), { steps: 5 })
    await sleep(50)
    await page.mouse.up()
    await page.locator('[data-words]').first().focus()
    await page.keyboard.press('End')
    await page.keyboard.type('abc', { delay: 20 })
    written += 'abc'
    await page.keyboard.press('Control+Enter')
    await page.keyboard.press('ArrowLeft')
    await page.keyboard.press('m')
    ++marks
  }
  return { written, marks, place }
}

// Tests requests that only the page can answer.
async function asksThePage(use, track_id) {
  const { layers } = await use('get_node_info', { track_id, layer_query: '안녕' })
  assert.ok(layers.rows.length, JSON.stringify(layers))
  const { layers: element } = await use('get_node_info', { track_id, element_id: layers.rows[0].id })
  assert.ok(element.fields.length)

  const seek = 'return { seek() {} }'
  assert.equal((await use('check_module_code', { code_js: seek })).ok, true)
  const wrong = await use('check_module_code', { code_js: 'return { seek() { missing() } }', track_id })
  assert.equal(wrong.ok, false)
  assert.match(wrong.problems[0].message, /missing/)

  const { steps, current_step } = await use('edit_history', { action: 'list' })
  assert.equal(steps.at(-1).step, current_step)
  const taken = await use('edit_history', { action: 'undo' })
  assert.deepEqual([taken.current_step, taken.undone], [current_step - 1, [steps.at(-1).label]])
  assert.equal((await use('edit_history', { action: 'redo' })).current_step, current_step)

  const { modules } = await use('list_modules', { set_favorite: 'basic-shape' })
  assert.deepEqual([modules[0].id, modules[0].favorite], ['basic-shape', true])
}

// Tests the editor's own buttons.
async function pressesButtons(use, track_id) {
  const commands = await use('run_command')
  assert.ok(commands.some(({ command, enabled }) => command === 'duplicate' && enabled))
  const [{ command: play }] = await use('run_command', { query: ' PLAY' })
  assert.equal(play, 'play')
  const { current_step: step } = await use('edit_history')
  assert.ok((await use('run_command', { command: 'duplicate', track_ids: [track_id], times: 2 })).changed)
  assert.equal((await use('edit_history', { action: 'undo', steps: 2 })).current_step, step)
  for (const asked of ['키프레임 찍기', '카메라 워크', '카메라 맞추기', '화면 보기', '패널'])
    assert.ok((await use('run_command', { query: asked })).length, asked)
  for (const command of ['camera-dynamic', 'key-opacity'])
    assert.ok((await use('run_command', { command, track_ids: [track_id], frame: 10 })).changed, command)
  const clips = (await use('edit_timeline', { action: 'lanes' })).lanes.flatMap(({ tracks }) => tracks)
  assert.ok(clips.some(({ module_id }) => module_id.startsWith('cam-')))
  assert.equal((await use('edit_history', { action: 'undo', steps: 2 })).current_step, step)
  const { lanes } = await use('edit_timeline', { action: 'lanes' })
  const cut = await use('edit_timeline', { action: 'split', track_ids: [track_id], frame: 50 })
  assert.equal(cut.new_track_ids.length, 1)
  const gone = await use('edit_timeline', { action: 'remove', track_ids: cut.new_track_ids })
  assert.deepEqual(gone.removed_track_ids, cut.new_track_ids)
  const long = await use('edit_timeline', { action: 'trim', track_ids: [track_id], edge: 'end', to: 120 })
  assert.equal(long.tracks[0].end_frame, 120)
  assert.equal((await use('run_command', { command: 'undo' })).changed, true)
  assert.equal((await use('edit_history', { action: 'undo_ai' })).changed, true)
  assert.equal((await use('edit_history', { action: 'goto', step })).current_step, step)
  assert.deepEqual((await use('edit_timeline', { action: 'lanes' })).lanes, lanes)

  const picture = join(import.meta.dirname, 'frame.jpg')
  const { media, new_track_ids } = await use('manage_media', { action: 'import', paths: [picture], place: true })
  assert.equal(new_track_ids.length, 1)
  // Another file in its place can be taken back.
  const copy = join(program.data, 'copy.jpg')
  copyFileSync(picture, copy)
  const files = async () => (await use('manage_media', { action: 'list' })).media.map(({ path }) => path)
  await use('manage_media', { action: 'relink', media_ids: [media[0].id], path: copy })
  assert.deepEqual(await files(), [copy])
  await use('edit_history', { action: 'undo' })
  while ((await files()).length < 2) await sleep(100)
  const removed = await use('manage_media', { action: 'remove', media_ids: [media[0].id] })
  assert.deepEqual([removed.media.map(({ path }) => path), removed.removed_track_ids], [[copy], new_track_ids])

  const open = (await use('manage_project', { action: 'list' })).open_project_id
  const made = await use('manage_project', { action: 'create', title: '예시', sample: true, fps: 30 })
  assert.ok((await use('get_editor_status')).track_count > 10)
  const { project } = await use('manage_project', { action: 'settings', width: 1080, height: 1920 })
  assert.equal(project.aspect_ratio, '9:16')
  await use('manage_project', { action: 'open', project_id: open })
  await use('manage_project', { action: 'delete', project_id: made.project_id, confirm_title: '예시' })
}

test('an agent works along', { timeout: 180000 }, async () => {
  await button('컷 편집').click()
  await button('새 영상, 가로 16:9').click()
  await page.getByText('무엇으로 시작할까요?').waitFor()
  const id = new URL(page.url()).searchParams.get('project')
  const use = await useTools()

  const status = await use('get_editor_status')
  assert.equal(status.active_job_id, id)
  assert.ok(status.modules.builtin > 40)
  const { modules } = await use('list_modules', { query: 'basic-text' })
  assert.equal(modules[0].id, 'basic-text')
  const text = { module_id: 'basic-text', end_frame: 540 }
  const { node } = await use('upsert_node', { ...text, layer: 3, params: { text: '안녕' } })
  const { node: own } = await use('upsert_node', { ...text, layer: 2, params: { text: '' }, end_frame: 120 })
  await page.locator('canvas[aria-label="클립"]').waitFor()

  // The agent edits both its own clip and the person's, and adds others.
  let over = false
  const person = worksAlong(() => over)
  for (let edit = 1; edit <= edits; ++edit) {
    await use('upsert_node', { track_id: node.id, label: `${edit}` })
    if (edit % 3 === 0) await use('upsert_node', { track_id: own.id, transform: { y: edit } })
    if (edit % 10) continue
    await use('set_keyframes', { track_id: own.id, keyframes: [{ frame: edit * 1000, prop: 'x', value: 1 }] })
    await use('upsert_node', {
      module_id: 'basic-shape',
      layer: 3,
      start_frame: 539 + edit / 10,
      end_frame: 540 + edit / 10,
    })
  }
  over = true
  const { written, marks, place } = await person
  await sleep(2500)

  const scene = await call('foundry_get_composition', { jobId: id })
  const [theirs, mine] = [node, own].map(({ id }) => scene.tracks.find(clip => clip.id === id))
  assert.equal(theirs.label, `${edits}`)
  assert.equal(scene.tracks.length, 2 + Math.floor(edits / 10))
  assert.equal(scene.markers.length, marks)
  assert.equal(mine.params.text, written)
  assert.ok(Math.abs(mine.start_frame - place) < 10, `${mine.start_frame}, not ${place}`)
  assert.deepEqual([mine.transform.y, mine.keyframes.length], [edits - (edits % 3), Math.floor(edits / 10)])
  await shot('both')

  await page.reload() // which starts a new undo history
  await page.locator('canvas[aria-label="클립"]').waitFor()
  await use('upsert_node', { track_id: node.id, label: 'again' })
  await asksThePage(use, node.id)
  await pressesButtons(use, node.id)

  // The agent opens another film, and the page follows.
  const spec = { ...scene, title: 'other', tracks: [] }
  const other = await call('editor_project_create', { spec })
  assert.equal((await use('list_projects_and_models', { switch_job_id: other })).active_job_id, other)
  await page.waitForURL(url => url.searchParams.get('project') === other)
  await use('upsert_node', { module_id: 'basic-shape' })
  await sleep(2500)
  const tracks = async jobId => (await call('foundry_get_composition', { jobId })).tracks.length
  assert.deepEqual([await tracks(id), await tracks(other)], [scene.tracks.length, 1])
  assert.deepEqual(faults, [])
})

test('an edit, then quitting at once, and the page has no time to save', { timeout: 60000 }, async () => {
  const scene = { width: 1920, height: 1080, fps: 60, total_frames: 540, tracks: [], title: 'saved' }
  const first = await startProgram(process.env.APP_DRIVER, ['--no-window'])
  const ask = (name, args) => first.ask({ do: 'call', name, args })
  const id = await ask('editor_project_create', { spec: scene })
  await sleep(5)
  const payload = { active_job_id: id, composition: { ...scene, title: 'last' } }
  await ask('editor_mcp_sync_state', { payload })
  const ended = new Promise(done => first.child.once('exit', done))
  await first.ask({ do: 'quit' })
  await ended

  const second = await startProgram(process.env.APP_DRIVER, ['--no-window'], {}, first.data)
  const stored = await second.ask({ do: 'call', name: 'foundry_get_composition', args: { jobId: id } })
  second.stop()
  assert.equal(stored.title, 'last')
})

// Pages in a browser can't render films: only the program's own windows can.
test('an agent sees the film', { timeout: 90000 }, async () => {
  program.stop()
  await startWindow()
  const spec = { width: 1920, height: 1080, fps: 30, total_frames: 90, tracks: [], title: 'seen' }
  const id = await call('editor_project_create', { spec })
  await until(`document.querySelector('button')`)
  await run(`history.pushState(null, '', '/editor?project=${id}'); dispatchEvent(new PopStateEvent('popstate'))`)
  const use = await useTools()
  for (let open = false; !open; await sleep(100)) {
    const { active_job_id, modules } = await use('get_editor_status')
    open = active_job_id === id && modules.builtin > 0
  }
  const { node } = await use('upsert_node', { module_id: 'basic-shape', end_frame: 90 })
  const one = await use('look', { frame: 30 })
  assert.deepEqual([one.captured_frames, one.image_width, one.image_height], [[30], 768, 432])
  const strip = await use('look', { mode: 'frames', frame_count: 3 })
  assert.deepEqual([strip.captured_frames, strip.image_width, strip.image_height], [[0, 44, 89], 711, 1200])

  // What the agent changes while the export dialog is open will be in the file.
  await run(`document.querySelector('[data-action=export]').click()`)
  await until(`document.querySelector('dialog')?.innerText.includes('90 프레임')`)
  await use('upsert_node', { track_id: node.id, end_frame: 120 })
  await until(`document.querySelector('dialog').innerText.includes('120 프레임')`)
})
