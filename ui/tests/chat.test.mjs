// A conversation with an agent in a real browser. A message changes the film, and nothing that was shown is lost when
// the page is reloaded or the program killed. PAGE_SERVER names the program, PICTURES a folder for screenshots. The
// agent is simulated.
import assert from 'node:assert/strict'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, before, test } from 'node:test'
import { installAgents } from '../../app/driver/agent_stand_in.mjs'
import { button, faults, openBrowser, page, shot } from './program.mjs'
import { startProgram } from './start.mjs'

const part = event => ({ print: { type: 'stream_event', event } })
const text = text => part({ type: 'content_block_delta', delta: { type: 'text_delta', text } })
const use = (id, name, input) => ({
  print: {
    type: 'assistant',
    message: { content: [{ type: 'tool_use', id, name: `mcp__mivex-editor__${name}`, input }] },
  },
})
const used = (id, ...content) => ({
  print: { type: 'user', message: { content: [{ type: 'tool_result', tool_use_id: id, content }] } },
})
const picture = {
  type: 'image',
  source: {
    type: 'base64',
    media_type: 'image/jpeg',
    data: readFileSync(new URL('frame.jpg', import.meta.url)).toString('base64'),
  },
}
const begin = { print: { type: 'system', subtype: 'init', session_id: 's1' } }
const end = { print: { type: 'result', subtype: 'success', usage: { input_tokens: 1, output_tokens: 2 } } }
const scenes = [
  {
    name: '첫눈',
    duration: 4,
    bg: '#203050',
    layers: [
      { id: 'moon', kind: 'ellipse', x: 1400, y: 300, w: 200, h: 200, color: '#f7f3df' },
      { id: 'title', kind: 'text', x: 200, y: 200, text: '첫눈이 오던 밤', size: 120, color: '#ffffff' },
    ],
  },
]
const compose = { base_revision: '$revision', scenes }

const plays = [
  {
    program: 'claude',
    arguments: ['--resume', 's1'],
    file: '$HOME/hang',
    steps: [begin, text('이것은 남습니다'), { pause: 60000 }],
  },
  {
    program: 'claude',
    arguments: ['--resume', 's1'],
    steps: [begin, text('연기가 '), { pause: 2500 }, text('피어오릅니다'), end],
  },
  {
    program: 'claude',
    arguments: ['-p'],
    steps: [
      begin,
      part({ type: 'content_block_start', content_block: { type: 'thinking' } }),
      part({
        type: 'content_block_delta',
        delta: { type: 'thinking_delta', thinking: '눈이 오는 밤이면 달이 낮게 뜨는 편이 자연스럽다.' },
      }),
      { pause: 700 },
      use('1', 'stage_compose', compose),
      { call: 'stage_compose', arguments: compose },
      used('1', { type: 'text', text: '$result' }),
      use('2', 'stage_frame', { time: 2 }),
      used('2', picture),
      text(
        '달이 뜬 **첫눈** 장면을 만들었습니다.\n\n- 길이는 4초입니다\n- <img src=x onerror=alert(1)> 글자는 `첫눈이 오던 밤`입니다',
      ),
      end,
    ],
  },
]
const home = mkdtempSync(join(tmpdir(), 'stage-home-'))
const script = installAgents(home, { plays }, ['claude'])
let program

async function start(...more) {
  program = await startProgram(process.env.PAGE_SERVER, more, script)
  await page.goto(new URL('/editor', await program.line()).href)
}
before(async () => {
  await openBrowser()
  await start()
})
after(() => {
  program?.stop()
  rmSync(home, { recursive: true, force: true })
})

const says = (text, how) => page.getByRole('log').getByText(text, how)
async function ask(text) {
  await page.getByRole('group', { name: '메시지' }).getByRole('textbox').fill(text)
  await page.keyboard.press('Enter')
}
const show = name => shot(`chat-${name}`)

test('a message changes the film', { timeout: 60000 }, async () => {
  await button('에이전트').click()
  await show('empty')
  await ask('첫눈이 오는 장면을 만들어 주세요')
  await button('멈추기').waitFor()
  await show('thinking')
  await says('장면 만들기', { exact: true }).waitFor()
  await says('달이 뜬').waitFor()
  await button('보내기').waitFor()
  await page.locator('[data-area=timeline]').getByText('moon').first().waitFor()
  assert.equal(await page.getByRole('log').locator('img').count(), 1, 'a picture of the answer itself was loaded')
  await page.waitForTimeout(500)
  await show('done')
})

test('a page that is loaded in the middle of an answer loses nothing', { timeout: 60000 }, async () => {
  // Somebody who has scrolled up still sees what they send.
  await page.setViewportSize({ width: 1440, height: 500 })
  const scrolled = () => page.locator('.scroll', { has: page.getByRole('log') }).evaluate(box => box.scrollTop)
  assert.ok((await scrolled()) > 50)
  await says('첫눈이 오는').scrollIntoViewIfNeeded()
  assert.equal(await scrolled(), 0)
  await ask('연기도 피워 주세요')
  await says('연기가').waitFor()
  assert.ok((await scrolled()) > 50)
  await page.setViewportSize({ width: 1440, height: 900 })
  await show('writing')
  await page.reload()
  await says('연기가').waitFor()
  await says('연기가 피어오릅니다').waitFor()
  await button('보내기').waitFor()
  await page.reload()
  await says('연기가 피어오릅니다').waitFor()
  await says('장면 만들기', { exact: true }).waitFor()
})

test(
  'a program that is killed in the middle of an answer loses nothing that was shown',
  { timeout: 60000 },
  async () => {
    writeFileSync(join(home, 'hang'), '')
    await ask('하나 더요')
    await says('이것은 남습니다').waitFor()
    const { child, data, stop } = program
    child.kill('SIGKILL')
    await new Promise(done => child.once('exit', done))
    await page.goto('about:blank')
    await start('--data', data)
    await page.getByRole('dialog', { name: '되살린 영상' }).getByRole('button', { name: '나중에' }).click()
    // A different address is a different origin, which doesn't remember what was open.
    await page.getByRole('button', { name: '에이전트', exact: true }).click()
    await page.getByRole('button', { name: /지난 대화/ }).click()
    await page
      .getByRole('toolbar', { name: '지난 대화' })
      .getByRole('button', { name: /첫눈이 오는 장면/ })
      .first()
      .click()
    await says('이것은 남습니다').waitFor()
    await says('멈췄습니다').waitFor()
    await show('stopped')
    stop()
    assert.deepEqual(faults, [])
  },
)
