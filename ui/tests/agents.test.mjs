// Command-line agents work with the running program through the official client of the protocol. They read a film, make
// one from scratch, and are refused what isn't allowed. APP_DRIVER names the program.
import assert from 'node:assert/strict'
import { readFileSync, readdirSync } from 'node:fs'
import http from 'node:http'
import net from 'node:net'
import { join } from 'node:path'
import { after, before, test } from 'node:test'
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js'
import { StdioClientTransport } from '@modelcontextprotocol/sdk/client/stdio.js'
import { startProgram } from './start.mjs'

let program, address
const { tools: stageTools } = JSON.parse(readFileSync(new URL('../../app/stage_mcp/catalogue.json', import.meta.url)))
before(async () => {
  program = await startProgram(process.env.APP_DRIVER, ['--no-window'])
  address = (await program.ask({ do: 'info' })).mcp
})
after(() => program?.stop())

async function connect(path = '/mcp/stage') {
  const client = new Client({ name: 'tests', version: '1' })
  await client.connect(new StreamableHTTPClientTransport(new URL(path, address)))
  return client
}
// Returns the answer of a tool: its JSON, or all of its content if there is a picture.
async function use(client, name, args = {}) {
  const { content, isError } = await client.callTool({ name, arguments: args })
  assert.ok(!isError, `${name}: ${content[0].text}`)
  return content.length === 1 && content[0].type === 'text' ? JSON.parse(content[0].text) : content
}
async function refused(client, name, args = {}) {
  const { content, isError } = await client.callTool({ name, arguments: args })
  assert.ok(isError, `${name} wasn't refused: ${content[0].text}`)
  return content[0].text.startsWith('{') ? JSON.parse(content[0].text) : content[0].text
}
// Simulates the editor's page, which answers the questions that only it can.
const page = {
  stage_screenshot: { jpeg: '/9j/4AAQ' },
  stage_timeline: { x: 0 },
  stage_ui: { buttons: [] },
  stage_cursor: { applied: 0 },
}
async function answerAsPage() {
  for (const { event, payload } of await program.ask({ do: 'events', wait: 10, until: 'editor-mcp://rpc' })) {
    if (event !== 'editor-mcp://rpc') continue
    await program.ask({
      do: 'call',
      name: 'editor_mcp_rpc_reply',
      args: { reqId: payload.req_id, ok: true, data: page[payload.action], error: null },
    })
  }
}

test('a film of two scenes, from an empty document, by tools alone', { timeout: 120000 }, async () => {
  const agent = await connect()
  assert.match(agent.getInstructions(), /stage_guide/)
  const { tools } = await agent.listTools()
  assert.equal(tools.length, stageTools.length)
  const called = new Set()
  const tool = (name, args) => (called.add(name), use(agent, name, args))

  let { revision } = await tool('stage_summary')
  const { topics } = await tool('stage_guide')
  assert.equal(topics.length, 8)
  assert.ok((await tool('stage_guide', { topic: 'engine' })).example.commands.length)
  await tool('stage_help', { op: 'add_layer' })
  await tool('stage_props', { kind: 'shape' })
  ;({ revision } = await tool('stage_new', { base_revision: revision }))

  const scene = (name, color, text) => ({
    name,
    duration: 1,
    bg: color,
    layers: [
      {
        id: `${name}-dot`,
        kind: 'ellipse',
        x: [
          [0, 300],
          [1, 900],
        ],
        y: 540,
        w: 200,
        h: 200,
        color: '#ffffff',
      },
      { id: `${name}-title`, kind: 'text', x: 200, y: 200, text, size: 90, color: '#ffffff' },
    ],
  })
  const composed = await tool('stage_compose', {
    base_revision: revision,
    scenes: [scene('one', '#203040', '첫 장면'), scene('two', '#603020', '둘째 장면')],
  })
  assert.equal(composed.scene_count, 2)
  revision = composed.revision
  ;({ revision } = await tool('stage_apply', {
    base_revision: revision,
    command: { op: 'set_layer', layer: 'one-dot', name: '공' },
  }))
  const edited = await tool('stage_batch', {
    base_revision: revision,
    label: '크게',
    commands: [{ op: 'set_prop', path: { target: 'two-dot', prop: 'opacity' }, value: 0.5 }],
  })
  assert.equal(edited.check.errors ?? edited.check.error_count ?? 0, 0)
  const undone = await tool('stage_undo', { base_revision: edited.revision })
  const redone = await tool('stage_redo', { base_revision: undone.revision })

  await tool('stage_read')
  assert.equal((await tool('stage_get', { id: 'one-dot' })).revision, redone.revision)
  await tool('stage_keys', { path: { target: 'one-dot', prop: 'position.x' } })
  await tool('stage_annotations')
  await tool('stage_check')
  const [picture] = await tool('stage_frame', { time: 0.5, quality: 'preview' })
  assert.equal(picture.mimeType, 'image/png')
  assert.ok(Buffer.from(picture.data, 'base64').length > 1000)

  ;({ revision } = await tool('stage_save', { base_revision: redone.revision, path: 'two.stage.json' }))
  assert.ok(JSON.stringify(await tool('stage_list')).includes('two.stage.json'))
  ;({ revision } = await tool('stage_open', { base_revision: revision, path: 'two.stage.json' }))
  await tool('stage_assets')
  const job = await tool('stage_render', { base_revision: revision, name: 'two.mp4', preset: 'preview' })
  let status
  do status = await tool('stage_render_status', { job_id: job.job_id })
  while (!JSON.stringify(status).match(/"(completed|failed|cancelled)"/))
  assert.match(JSON.stringify(status), /"completed"/)
  called.add('stage_render_cancel')
  await refused(agent, 'stage_render_cancel', { job_id: 999 })
  called.add('stage_import')
  await refused(agent, 'stage_import', { base_revision: revision, path: 'nothing.png', id: 'x' })

  await program.ask({ do: 'agent_run', id: 'run', info: { run: 'run', read_only: false } })
  const chat = await connect('/mcp/stage/run')
  for (const [name, args] of [
    ['stage_screenshot', {}],
    ['stage_timeline', {}],
    ['stage_ui', { query: '장면' }],
    ['stage_cursor', { base_revision: revision, lanes: [] }],
  ]) {
    called.add(name)
    const [answer] = await Promise.all([use(chat, name, args), answerAsPage()])
    assert.ok(answer)
  }
  assert.deepEqual(
    tools.map(({ name }) => name).filter(name => !called.has(name)),
    [],
  )
  const { recent_calls } = await program.ask({ do: 'call', name: 'editor_mcp_status' })
  assert.deepEqual([recent_calls[0].tool, recent_calls[0].ok], ['stage_cursor', true])
})

test('a refusal says how to go on', async () => {
  const agent = await connect()
  const { revision } = await use(agent, 'stage_new', {
    base_revision: (await use(agent, 'stage_summary')).revision,
    discard: true,
  })
  const old = await refused(agent, 'stage_batch', {
    base_revision: revision - 1,
    commands: [{ op: 'add_scene', name: 'a', at: 0, duration: 1, placement: 'push' }],
  })
  assert.deepEqual([old.error.code, old.error.actual], ['stale_revision', revision])
  const key = await refused(agent, 'stage_summary', { page: 1 })
  assert.match(key.error.message, /page/)
  const value = await refused(agent, 'stage_apply', {
    base_revision: revision,
    command: { op: 'set_project', width: -5 },
  })
  assert.ok(value.error.message && value.hint)
})

test('agents without addresses use the script', async () => {
  const { stdio_script } = await program.ask({ do: 'call', name: 'editor_mcp_status' })
  const client = new Client({ name: 'tests', version: '1' })
  await client.connect(
    new StdioClientTransport({ command: process.execPath, args: [stdio_script, `${address}/mcp/stage`] }),
  )
  assert.equal((await client.listTools()).tools.length, stageTools.length)
  await client.close()
})

// Returns the status of a request exactly as it is written, or nothing if the server closes the connection.
const send = (head, body = '', from = '127.0.0.1') =>
  new Promise(resolve => {
    const socket = net.connect(new URL(address).port, from, () => socket.write(`${head.join('\r\n')}\r\n\r\n${body}`))
    let answer = ''
    socket
      .on('data', data => (answer += data))
      .on('close', () => resolve(answer))
      .on('error', () => {})
  })
const post = (headers, body) => send(['POST /mcp HTTP/1.1', ...headers], body)

test('strangers are refused', { timeout: 60000 }, async () => {
  const host = 'Host: 127.0.0.1:47821',
    json = 'Content-Type: application/json'
  const ping = '{"id":1,"method":"ping"}'
  const sized = [host, json, `Content-Length: ${ping.length}`]
  const cases = [
    [sized, ping, /^HTTP\/1.1 200 OK.*\{"id":1,"jsonrpc":"2.0","result":\{\}\}$/s],
    [[...sized, 'Origin: https://example.com'], ping, /^HTTP\/1.1 403 Forbidden/],
    [[...sized, 'Origin: null'], ping, /^HTTP\/1.1 403 Forbidden/],
    [[...sized, 'Origin: app://localhost'], ping, /^HTTP\/1.1 200 OK.*Access-Control-Allow-Origin: app:\/\/localhost/s],
    [['Host: film.example.com', json, `Content-Length: ${ping.length}`], ping, /^HTTP\/1.1 403/],
    [[host, 'Content-Type: text/plain', `Content-Length: ${ping.length}`], ping, /^HTTP\/1.1 415/],
    [[host, json, 'Content-Length: 33554433'], '', /^HTTP\/1.1 413/],
    [[host, json, 'Transfer-Encoding: chunked'], 'ffffffff\r\n', /^HTTP\/1.1 413/],
    [
      [host, json, 'Transfer-Encoding: chunked'],
      `${ping.length.toString(16)};x=1\r\n${ping}\r\n0\r\n\r\n`,
      /^HTTP\/1.1 200/,
    ],
    [[...sized, 'Mcp-Session-Id: of an earlier start'], ping, /^HTTP\/1.1 404.*Connect anew/s],
    [[host, json, 'Content-Length: 1'], '{', /^HTTP\/1.1 400.*-32700.*"id":null/s],
    [[host, json, 'Content-Length: 2'], '[]', /^HTTP\/1.1 202/],
    [[`X: ${'x'.repeat(70000)}`], '', /^$/],
  ]
  for (const [headers, body, answer] of cases)
    assert.match(await post(headers, body), answer, headers.join(' ').slice(0, 200))
  assert.match(await send(['GET /mcp HTTP/1.1', host]), /^HTTP\/1.1 405.*Allow: POST, OPTIONS/s)
  assert.match(await send(['GET /health?x HTTP/1.1', host]), /"ok":true/)
  // Some programs use IPv4 through IPv6 sockets.
  assert.match(await send(['GET /health HTTP/1.1', host], '', '::ffff:127.0.0.1'), /"ok":true/)
  assert.match(await send(['OPTIONS /x HTTP/1.1', host]), /^HTTP\/1.1 204/)
  assert.match(await send(['POST /mcp/stage/nobody HTTP/1.1', host, json]), /^HTTP\/1.1 404/)
  assert.equal(JSON.parse(readFileSync(join(program.data, 'editor-mcp.json'))).url, `${address}/mcp`)
})

test(
  'another user of this machine is refused',
  { skip: process.getuid() !== 0 && 'only root can be somebody else' },
  async () => {
    const { execFileSync } = await import('node:child_process')
    const { host, port } = new URL(address)
    // Node may lie in a folder that other users can't enter, but all can run this shell.
    const script = `exec 3<>/dev/tcp/127.0.0.1/${port}; printf 'GET /health HTTP/1.1\\r\\nHost: ${host}\\r\\n\\r\\n' >&3; head -n 1 <&3`
    const answer = execFileSync('/bin/bash', ['-c', script], { uid: 65534, gid: 65534, cwd: '/' })
    assert.match(answer.toString(), /^HTTP\/1.1 403/)
  },
)

const memory = () => Number(readFileSync(`/proc/${program.child.pid}/status`, 'utf8').match(/VmRSS:\s+(\d+)/)[1])
const files = () => readdirSync(`/proc/${program.child.pid}/fd`).length
const threads = () => Number(readFileSync(`/proc/${program.child.pid}/status`, 'utf8').match(/Threads:\s+(\d+)/)[1])

test('a thousand calls leave nothing behind', { timeout: 120000 }, async () => {
  const agent = new http.Agent({ keepAlive: false })
  const call = body =>
    new Promise((resolve, reject) => {
      const request = http.request(
        `${address}/mcp`,
        { method: 'POST', agent, headers: { 'content-type': 'application/json' } },
        answer => {
          answer.resume().on('end', resolve)
        },
      )
      request.on('error', reject).end(JSON.stringify(body))
    })
  const calls = async count => {
    for (let i = 0; i < count; ++i) {
      await call({
        id: i,
        method: 'tools/call',
        params: { name: i % 2 ? 'stage_summary' : 'stage_check', arguments: {} },
      })
    }
  }
  await calls(200)
  const before = [memory(), threads(), files()]
  await calls(1000)
  assert.ok(memory() - before[0] < 8000, `${memory() - before[0]} KB more`)
  assert.ok(threads() <= before[1] + 2)
  assert.ok(files() <= before[2] + 2)
})

test('twelve agents never see half an edit', { timeout: 120000 }, async () => {
  const first = await connect()
  const { revision } = await use(first, 'stage_new', {
    base_revision: (await use(first, 'stage_summary')).revision,
    discard: true,
  })
  // Each edit adds a scene and its layer.
  const edit = (base, id) => ({
    base_revision: base,
    commands: [
      { op: 'add_scene', id: `s${id}`, name: 'a', at: 0, duration: 1, placement: 'push', new_artboard_id: `b${id}` },
      {
        op: 'add_layer',
        id: `l${id}`,
        artboard: `b${id}`,
        name: 'a',
        kind: { type: 'shape', shape: 'rect' },
        range: { start: 0, end: 1 },
      },
    ],
  })
  let done = 0
  const work = async number => {
    const agent = await connect()
    for (let turn = 0; turn < 12; ++turn) {
      const {
        document: { scenes = [], artboards = [] },
        revision,
      } = await use(agent, 'stage_read')
      assert.equal(scenes.length, artboards.flatMap(board => board.layers ?? []).length)
      const { isError } = await agent.callTool({ name: 'stage_batch', arguments: edit(revision, `${number}-${turn}`) })
      if (!isError) ++done
    }
  }
  await Promise.all(Array.from({ length: 12 }, (_, number) => work(number)))
  const { document, revision: last } = await use(first, 'stage_read')
  assert.equal(document.scenes.length, done)
  assert.equal(last, revision + done)
  assert.ok(done >= 12)
})
