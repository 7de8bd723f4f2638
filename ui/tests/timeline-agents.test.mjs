// An agent and a person on one cut film at the same time: neither loses anything. PAGE_SERVER and APP_DRIVER name
// the program.
import assert from 'node:assert/strict'
import { before, test } from 'node:test'
import { setTimeout as sleep } from 'node:timers/promises'
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js'
import { faults, page, program, shot, startPages } from './program.mjs'
import { startProgram } from './start.mjs'

before(() => startPages('/'))

const edits = Number(process.env.EDITS ?? 60)
const call = (name, args = {}) => program.ask({ do: 'call', name, args })
const button = name => page.getByRole('button', { name, exact: true })

async function connect() {
  await call('editor_mcp_status') // starts the server
  const client = new Client({ name: 'tests', version: '1' })
  const { mcp } = await program.ask({ do: 'info' })
  await client.connect(new StreamableHTTPClientTransport(new URL('/mcp', mcp)))
  return async (name, args = {}) => {
    const { content, isError } = await client.callTool({ name, arguments: args })
    assert.ok(!isError, `${name}: ${content[0].text}`)
    return JSON.parse(content[0].text)
  }
}

test('an agent works along', { timeout: 180000 }, async () => {
  await button('컷 편집').click()
  await button('새 영상, 가로 16:9').click()
  await page.getByText('무엇으로 시작할까요?').waitFor()
  const id = new URL(page.url()).searchParams.get('project')
  const use = await connect()

  const status = await use('get_editor_status')
  assert.equal(status.active_job_id, id)
  assert.ok(status.modules.builtin > 40)
  const { modules } = await use('list_modules', { query: 'basic-text' })
  assert.equal(modules[0].id, 'basic-text')
  const { node } = await use('upsert_node', { module_id: 'basic-text', params: { text: '안녕' }, end_frame: 120 })
  await page.locator('canvas[aria-label="클립"]').waitFor()

  // The person sets markers all the while, the agent renames its clip and adds others.
  let marks = 0
  let works = true
  const person = (async () => {
    while (works) {
      await page.keyboard.press('ArrowRight')
      await page.keyboard.press('m')
      ++marks
      await sleep(37)
    }
  })()
  for (let edit = 1; edit <= edits; ++edit) {
    await use('upsert_node', { track_id: node.id, label: `${edit}` })
    if (edit % 10 === 0) await use('delete_node', { track_id: node.id, duplicate: true })
  }
  works = false
  await person
  await sleep(2500)

  const scene = await call('foundry_get_composition', { jobId: id })
  assert.equal(scene.tracks.find(clip => clip.id === node.id).label, `${edits}`)
  assert.equal(scene.tracks.length, 1 + Math.floor(edits / 10))
  assert.equal(scene.markers.length, marks)
  await shot('both')

  // The agent goes to another film, and the page with it.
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
  first.child.stdin.end()
  await ended

  const second = await startProgram(process.env.APP_DRIVER, ['--no-window'], {}, first.data)
  const stored = await second.ask({ do: 'call', name: 'foundry_get_composition', args: { jobId: id } })
  second.stop()
  assert.equal(stored.title, 'last')
})
