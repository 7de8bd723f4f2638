// Conversations in the program's own windows, and what an agent gets that may only read. APP_DRIVER names the program;
// the agent is a stand-in. PICTURES names a folder for what it looks like.
import assert from 'node:assert/strict'
import { mkdtempSync, readFileSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, before, test } from 'node:test'
import { setTimeout as sleep } from 'node:timers/promises'
import { installAgents } from '../../app/driver/agent_stand_in.mjs'
import { call, program, run, shot, startWindow, until } from './program.mjs'

const says = text => ({
  print: { type: 'stream_event', event: { type: 'content_block_delta', delta: { type: 'text_delta', text } } },
})
const end = { print: { type: 'result', subtype: 'success' } }
const home = mkdtempSync(join(tmpdir(), 'stage-home-'))
const script = installAgents(home, { plays: [{ program: 'claude', steps: [says('네, 여기 있습니다'), end] }] }, [
  'claude',
])
const play = (steps, more = {}) =>
  writeFileSync(
    script.AGENT_SCRIPT,
    JSON.stringify({
      ...JSON.parse(readFileSync(script.AGENT_SCRIPT)),
      plays: [{ program: 'claude', steps, ...more }],
    }),
  )

before(() => startWindow({ env: script }))
after(() => rmSync(home, { recursive: true, force: true }))

const reads = text => `document.body.textContent.includes(${JSON.stringify(text)})`
const press = (name, window) =>
  until(
    `(button => button && !button.disabled && (button.click(), true))([...document.querySelectorAll('button')].find(button => (button.ariaLabel ?? button.textContent.trim()) === ${JSON.stringify(name)}))`,
    window,
  )
async function fill(text, window) {
  await until(`!!document.querySelector('textarea')`, window)
  await run(
    `(field => { field.value = ${JSON.stringify(text)}; field.dispatchEvent(new Event('input', { bubbles: true })) })(document.querySelector('textarea'))`,
    window,
  )
}
async function write(text, window) {
  await fill(text, window)
  await press('보내기', window)
}

test('a conversation goes into a window of its own and comes back', { timeout: 120000 }, async () => {
  await write('안녕하세요')
  await until(reads('네, 여기 있습니다'))
  await press('창으로 떼기')
  await until(reads('대화가 다른 창에 열려 있습니다'))
  await until(reads('네, 여기 있습니다'), 'agent-chat')
  await write('창에서도요', 'agent-chat')
  await until(`document.body.textContent.split('네, 여기 있습니다').length === 3 && !${reads('멈추기')}`, 'agent-chat')
  await sleep(300)
  await shot('window-own', 'agent-chat')
  await shot('window-main', 'main')
  // This must also work in the middle of an answer.
  play([says('하나, '), { pause: 2500 }, says('둘, 셋'), end])
  await write('세어 주세요', 'agent-chat')
  await until(reads('하나,'), 'agent-chat')
  await fill('그다음은', 'agent-chat')
  await press('여기로 되돌리기')
  await until(reads('하나,'))
  await until(reads('하나, 둘, 셋'))
  await until(reads('창에서도요'))
  await until(`document.querySelector('textarea').value === '그다음은'`)
  assert.ok(!(await program.ask({ do: 'info' })).windows.includes('agent-chat'))
})

test(
  'pictures are chosen, and the conversation itself is in no picture of the editor',
  { timeout: 120000 },
  async () => {
    const frame = new URL('frame.jpg', import.meta.url).pathname
    await program.ask({ do: 'dialog', paths: [frame, import.meta.filename] })
    await press('그림 붙이기')
    await until(`document.querySelectorAll('.ask img').length === 1 && ${reads('이미지만 붙일 수 있어요')}`)
    await write('이 그림처럼요')
    await until(`!!document.querySelector('.me img') && !${reads('멈추기')}`)
    const { arguments: words, input } = JSON.parse(
      readFileSync(join(home, 'runs.jsonl'), 'utf8').trim().split('\n').at(-1),
    )
    const [path] = input.match(/\/\S+\.jpg/)
    assert.deepEqual(readFileSync(path), readFileSync(frame))
    assert.ok(words.includes(`Read(/${join(program.data, 'agent/workspace/attachments')}/**)`))

    await run(`document.querySelector('a[href="/editor"]').click()`)
    await press('에이전트')
    await until(`!!document.querySelector('[data-private] textarea')`)
    const { text, images } = await program.ask({
      do: 'call',
      name: 'agent_chat_tool',
      args: { name: 'stage_screenshot', args: { area: 'editor' }, readOnly: true },
    })
    assert.equal(images.length, 1)
    assert.equal(
      JSON.parse(text).width,
      await run(`Math.round(document.querySelector('[data-private]').getBoundingClientRect().left)`),
    )
  },
)

test('an agent that may only read gets no tool that changes the film', { timeout: 120000 }, async () => {
  const tools = ['stage_mcp/catalogue', 'editor_mcp/timeline_tools'].flatMap(
    name => JSON.parse(readFileSync(new URL(`../../app/${name}.json`, import.meta.url), 'utf8')).tools,
  )
  const names = reads => tools.filter(tool => !!tool.reads === reads).map(tool => tool.name)
  const reading = names(true).filter(name => name.startsWith('stage_') && !/screenshot|timeline/.test(name)) // those two need an open editor
  const changing = names(false)
  assert.ok(reading.length && changing.length)
  play(
    [...reading, ...changing].flatMap(name => [{ call: name, arguments: {} }, says(`${name}: $result\n`)]).concat(end),
  )
  const revision = async () => (await call('stage_document', { name: 'stage_summary', args: {} })).revision
  const before = await revision()
  await program.ask({ do: 'events', wait: 0 })
  const request = {
    run_id: 'r1',
    prompt: 'everything',
    system: '',
    surface: 'stage',
    read_only: true,
    live_cursor: true,
  }
  await program.ask({ do: 'call', name: 'agent_chat_send', args: { req: request } })
  const heard = []
  while (!heard.some(({ kind }) => kind === 'done')) {
    const events = await program.ask({ do: 'events', wait: 20, until: 'agent-chat://event' })
    assert.ok(events.length, 'the agent fell silent')
    heard.push(...events.filter(({ event }) => event === 'agent-chat://event').map(({ payload }) => payload))
  }
  const answers = Object.fromEntries(
    heard.filter(({ kind }) => kind === 'text').map(({ delta }) => [delta.slice(0, delta.indexOf(':')), delta]),
  )
  for (const name of reading) assert.doesNotMatch(answers[name], /읽기 전용 대화|Unknown stage tool/, name)
  for (const name of changing)
    assert.match(
      answers[name],
      /읽기 전용 대화에서는 편집할 수 없습니다|편집 권한이 있는 앱 대화에서만|Unknown stage tool|지원하지 않는/,
      name,
    )
  assert.equal(await revision(), before)
})

test(
  "nothing is sent that can't be answered, and nothing works on when the program ends",
  { timeout: 60000 },
  async () => {
    const send = req =>
      program.ask({
        do: 'call',
        name: 'agent_chat_send',
        args: { req: { run_id: 'r2', prompt: ' \n', system: '', surface: 'html', ...req } },
      })
    await assert.rejects(send({}), /보낼 내용이 비어 있어요/)
    await assert.rejects(send({ images: ['/etc/passwd'] }), /첨부 이미지 경로가 이상해요/)
    await assert.rejects(send({ surface: 'other' }), /unknown variant/)
    await assert.rejects(
      program.ask({ do: 'call', window: 'agent-chat', name: 'agent_window', args: { action: 'close' } }),
      /주 창에서만/,
    )

    play([says('still here'), { pause: 60000 }], { deaf: true })
    await program.ask({ do: 'events', wait: 0 })
    await send({ prompt: 'go on' })
    while (
      !(await program.ask({ do: 'events', wait: 10, until: 'agent-chat://event' })).some(
        ({ payload }) => payload?.delta === 'still here',
      )
    );
    const agents = () =>
      readdirSync('/proc')
        .filter(id => /^\d+$/.test(id))
        .filter(id => {
          try {
            return readFileSync(`/proc/${id}/cmdline`, 'utf8').includes(join(home, '.local/bin'))
          } catch {
            return false
          }
        })
    assert.equal(agents().length, 1)
    const ended = new Promise(done => program.child.once('exit', done))
    await program.ask({ do: 'quit' })
    await ended
    await sleep(200) // killed processes take a moment to disappear
    assert.deepEqual(agents(), [])
  },
)
