// What agents see and do in the program's own window: pictures of the editor's areas, the timeline, its buttons, and
// drawing. APP_DRIVER names the program, PICTURES a folder for screenshots.
import assert from 'node:assert/strict'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { before, test } from 'node:test'
import { setTimeout as sleep } from 'node:timers/promises'
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js'
import { program, run, shot, startWindow, until } from './program.mjs'

const agent = new Client({ name: 'tests', version: '1' })
before(async () => {
  await startWindow()
  await program.ask({ do: 'agent_run', id: 'run', info: { run: 'run', read_only: false } })
  await agent.connect(
    new StreamableHTTPClientTransport(new URL('/mcp/stage/run', (await program.ask({ do: 'info' })).mcp)),
  )
})

const call = (name, args = {}) => agent.callTool({ name, arguments: args })
async function use(name, args) {
  const { content, isError } = await call(name, args)
  assert.ok(!isError, `${name}: ${content[0].text}`)
  return JSON.parse(content.at(-1).text)
}
async function refused(name, args) {
  const { content, isError } = await call(name, args)
  assert.ok(isError, `${name} wasn't refused: ${content[0].text}`)
  return JSON.parse(content[0].text).error
}
async function look(area) {
  const { content, isError } = await call('stage_screenshot', { area })
  assert.ok(!isError, content[0].text)
  assert.equal(content[0].mimeType, 'image/jpeg')
  if (process.env.PICTURES)
    writeFileSync(join(process.env.PICTURES, `agent-${area}.jpg`), Buffer.from(content[0].data, 'base64'))
  return JSON.parse(content[1].text)
}

test('an agent works in the open editor', { timeout: 180000 }, async () => {
  await until(`window.hear && document.body.innerText.length > 20`)
  // Other pages can't answer, but say which page can.
  assert.match((await call('stage_timeline')).content[0].text, /그래픽 영상을 열어/)
  await run(`history.pushState(null, '', '/editor'); dispatchEvent(new PopStateEvent('popstate')); 1`)
  await until(`document.querySelector('[data-area=timeline]')`)

  const { revision } = await use('stage_summary')
  const found = await use('stage_ui', { query: '장면 더하기' })
  assert.equal(found.buttons[0].button, 'add_scene')
  const pressed = await use('stage_ui', { button: 'add_scene', base_revision: found.revision })
  assert.equal(pressed.revision, revision + 1)
  assert.match((await call('stage_ui', { button: 'add_scene', base_revision: revision })).content[0].text, /다시 조회/)

  const seen = sleep(1200).then(() => shot('agent-draws'))
  const drawn = await use('stage_cursor', {
    base_revision: pressed.revision,
    lanes: [
      {
        agent: '하늘',
        steps: [
          {
            tool: 'rect',
            id: 'sky',
            points: [
              [0, 0],
              [1920, 1080],
            ],
            color: '#203a5c',
          },
          {
            tool: 'star',
            id: 'star',
            points: [
              [1300, 200],
              [1600, 500],
            ],
            color: '#FFD070',
          },
          { tool: 'key', id: 'star', prop: 'opacity', value: 0, time: 0 },
          { tool: 'key', id: 'star', prop: 'opacity', value: 1, time: 1, ease: 'out' },
        ],
      },
      {
        agent: '땅',
        steps: [
          {
            tool: 'pen',
            id: 'hill',
            points: [
              [0, 1080],
              [0, 800, 0, 0, 300, -200],
              [1920, 850, -400, -200, 0, 0],
              [1920, 1080],
            ],
            closed: true,
            color: '#2f6b4f',
          },
          {
            tool: 'arrow',
            id: 'arrow',
            points: [
              [300, 600],
              [700, 400],
            ],
            color: '#ffffff',
            stroke: 12,
          },
          {
            tool: 'mask',
            id: 'cut',
            target: 'sky',
            points: [
              [0, 0],
              [1920, 0],
              [1920, 1000],
              [0, 1000],
            ],
            feather: 20,
          },
          { tool: 'text', id: 'title', points: [[200, 150]], text: '함께 그린 장면', size: 120 },
        ],
      },
    ],
  })
  await seen
  assert.deepEqual([drawn.applied, drawn.failed], [8, undefined])
  assert.equal(drawn.check?.errors ?? 0, 0)
  const failed = await refused('stage_cursor', {
    base_revision: drawn.revision,
    lanes: [
      {
        agent: '하늘',
        steps: [
          {
            tool: 'rect',
            id: 'sky',
            points: [
              [0, 0],
              [9, 9],
            ],
          },
        ],
      },
    ],
  })
  assert.deepEqual([failed.code, failed.lane, failed.step], ['cursor_failed', 1, 1])

  // Ending the conversation also ends a plan that is still being drawn.
  const stopped = refused('stage_cursor', {
    base_revision: drawn.revision,
    lanes: [
      {
        agent: '하늘',
        steps: [{ tool: 'pencil', id: 'late', points: Array.from({ length: 20 }, (_, i) => [i * 50, i * 20]) }],
      },
    ],
  })
  await until(`document.querySelector('.cursor')`)
  await run(`hear([['event', 'agent-chat://event', { run_id: 'run', kind: 'done', stopped: true, error: null }]]); 1`)
  assert.match((await stopped).message, /중지/)
  assert.equal((await use('stage_summary')).revision, drawn.revision)

  // An older plan is carried out unless the layers that it names have changed.
  const edited = await use('stage_apply', {
    base_revision: drawn.revision,
    command: { op: 'set_layer', layer: 'hill', name: '언덕' },
  })
  const select = id => ({ base_revision: drawn.revision, lanes: [{ agent: '하늘', steps: [{ tool: 'select', id }] }] })
  await until(`document.body.innerText.includes('언덕')`)
  assert.match((await call('stage_cursor', select('hill'))).content[0].text, /그 사이 대상이 바뀌었습니다: hill/)
  assert.equal((await use('stage_cursor', select('star'))).applied, 1)

  const [field] = (await use('stage_ui', { query: '회전' })).buttons.filter(({ action }) => action === 'drag')
  const dragged = await use('stage_ui', { button: field.button, base_revision: edited.revision, dx: 40, dy: 0 })
  assert.equal(dragged.revision, edited.revision + 1)

  assert.match((await call('stage_timeline', { zoom: 'far' })).content[0].text, /zoom/)
  const timeline = await use('stage_timeline', { zoom: 4, time: 2.5, layer: 'star', keys: true })
  assert.deepEqual([timeline.zoom, Math.round((timeline.from + timeline.to) * 50) / 100], [4, 2.5])
  assert.ok(timeline.layers.some(({ id, open }) => id === 'star' && open))
  assert.equal((await use('stage_timeline', { time: 2, seek: true })).time, 2)

  for (const area of ['editor', 'viewer', 'timeline', 'inspector', 'library']) await look(area)
  // The agent's calls appear in the list that people see.
  await run(`history.pushState(null, '', '/mcp'); dispatchEvent(new PopStateEvent('popstate')); 1`)
  await until(`document.body.innerText.includes('함께 그리기')`)
  await sleep(300) // until it has been painted
  await shot('agent-calls')
})
