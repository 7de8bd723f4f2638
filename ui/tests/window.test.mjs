// The program in its own window, with real keys and a real pointer: open an example, play it, select a layer in the
// picture, change a value by dragging its number, undo, save, export. APP_DRIVER names the program, PICTURES a folder
// for screenshots.
import assert from 'node:assert/strict'
import { execFileSync } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { before, test } from 'node:test'
import { setTimeout as sleep } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { program, rightClick, run, shot, startWindow, until } from './program.mjs'

before(async () => {
  await startWindow()
  execFileSync(fileURLToPath(new URL('../../tools/copy-examples', import.meta.url)), [
    join(program.data, 'stage-projects'),
  ])
})

// Returns the centre of an element, found by a selector and optionally by its text.
const place = (selector, text = '') =>
  until(`(() => {
    const found = [...document.querySelectorAll(${JSON.stringify(selector)})].find(each => each.textContent.includes(${JSON.stringify(text)}) && each.getClientRects().length)
    found?.scrollIntoView({ block: 'nearest' })
    const box = found?.getBoundingClientRect()
    return box && [box.x + box.width / 2, box.y + box.height / 2]
  })()`)
const pointer = steps => program.ask({ do: 'pointer', steps })
async function click(selector, text) {
  const [x, y] = await place(selector, text)
  await pointer([
    [x, y, 'down'],
    [x, y, 'up'],
  ])
}
const seen = () => run('new Promise(done => requestAnimationFrame(() => requestAnimationFrame(done)))')
const keys = text => program.ask({ do: 'key', keys: text })
const opacity = `document.querySelector('[role=spinbutton][aria-label="불투명도"]')?.getAttribute('aria-valuenow')`

test('an example in the window', { timeout: 240000 }, async () => {
  await until(`window.hear && document.body.innerText.length > 20`)
  await run('window.old = true; setTimeout(() => location.reload(), 50); 1') // the films are newer than the page
  await until('!window.old')
  // Dragging a link by mistake must not take the next click from the page.
  const link = await place('nav a', '디자인')
  await pointer([[...link, 'down']])
  for (let by = 10; by <= 150; by += 10) await pointer([[link[0] + by, link[1] + by]])
  await pointer([[link[0] + 150, link[1] + 150, 'up']])
  await click('a, button', 'hello')
  await until(`document.querySelector('[role=treeitem]')`)
  await program.ask({ do: 'events', wait: 1 })
  await shot('open')

  await keys('space')
  await until(`!document.querySelector('button.time')?.textContent.startsWith('0:00:0')`)
  await shot('play')
  await keys('space')

  const box = await run(
    `(() => { const box = document.querySelector('.room').getBoundingClientRect(); return [box.x, box.y, box.width, box.height] })()`,
  )
  await pointer([
    [box[0] + box[2] / 2, box[1] + box[3] / 2, 'down'],
    [box[0] + box[2] / 2, box[1] + box[3] / 2, 'up'],
  ])
  await until(`document.querySelector('[role=treeitem][aria-selected=true]')`)
  await shot('selected')

  // The scroll bar must not cover the buttons beside it, or it would take their clicks.
  const bar = `(({ offsetWidth, clientWidth }) => offsetWidth - clientWidth)(document.querySelector('.ins > .scroll'))`
  assert.equal(await run(bar), 10)

  const before = await until(opacity)
  const [x, y] = await place('[role=spinbutton][aria-label="불투명도"]')
  await pointer([
    [x, y, 'down'],
    [x - 5, y],
  ])
  for (let by = 10; by <= 60; by += 5) await pointer([[x - by, y]]) // people don't move faster
  await pointer([[x - 60, y, 'up']])
  await until(`${opacity} !== '${before}'`)
  await until(`document.querySelector('.hist button')`)
  await shot('dragged')
  await keys('Control+z')
  await until(`${opacity} === '${before}'`)

  // The context menu of a text field takes the release of the right button. The next click must still work.
  const time = `document.querySelector('button.time').textContent`
  const [left, middle] = await place('.axis')
  await pointer([await place('.find')])
  rightClick()
  await sleep(300) // it is drawn by the system
  await keys('Escape')
  const old = await run(time)
  await pointer([
    [left + 100, middle + 8, 'down'],
    [left + 100, middle + 8, 'up'],
  ])
  await until(`${time} !== '${old}'`)

  await keys('Control+s')
  const still = join(program.data, 'still.webp')
  await program.ask({ do: 'dialog', paths: [still] })
  await keys('Control+m')
  await until(`document.querySelector('[role=dialog]')`)
  await seen()
  await click('[role=dialog] button', '그림')
  await click('[role=dialog] [aria-label="형식: PNG"]')
  await click('[role=menuitem]', 'WebP')
  await click('[role=dialog] button[type=submit]', '내보내기')
  await until(`!document.querySelector('[role=dialog]')`)
  assert.equal(readFileSync(still).toString('latin1', 8, 12), 'WEBP')

  await keys('Control+m')
  await until(`document.querySelector('[role=dialog]')`)
  await shot('export')
  await click('[role=dialog] button', '확인용')
  await click('[role=dialog] button.primary, [role=dialog] button[type=submit]', '내보내기')
  await until(`document.body.innerText.includes('폴더에서 보기')`, 'main', 120)
  await shot('exported')
  assert.ok(existsSync(join(program.data, 'stage-projects', 'exports', 'hello.mp4')))
})

test('a menu in a window of its own', async () => {
  const emit = (event, payload) =>
    program.ask({ do: 'call', name: 'emit_to', args: { window: 'context-menu', event, payload } })
  const menu = ['하나', '둘', '셋'].map(name => ({ name }))
  await until('window.hear && 1', 'context-menu')
  await emit('context-menu:open', { request: 'r', owner: 'main', menu, position: [200, 200], dark: true })
  await until(
    `document.visibilityState === 'visible' && innerHeight === document.querySelector('[role=menu]')?.offsetHeight`,
    'context-menu',
  )
  await run(
    `for (const key of ['둘', 'Enter']) document.querySelector('[role=menu]').dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))`,
    'context-menu',
  )
  const heard = (await program.ask({ do: 'events', wait: 5, until: 'context-menu:result' })).find(
    ({ event }) => event === 'context-menu:result',
  )
  assert.deepEqual(heard.payload, { request: 'r', chosen: 1 })
})

test('unsaved work outlives its page and the program', { timeout: 120000 }, async () => {
  const tool = (name, args) => program.ask({ do: 'call', name: 'stage_document', args: { name, args } })
  const { revision } = await tool('stage_summary', {})
  await tool('stage_apply', { base_revision: revision, command: { op: 'set_layer', layer: 'title', name: '새 제목' } })
  const title = `[...document.querySelectorAll('[role=treeitem]')].some(row => row.textContent.includes('새 제목'))`
  await until(title)
  await run('window.old = true')
  const [, page] = execFileSync('ps', ['-o', 'pid=,comm=', '--ppid', program.child.pid], { encoding: 'utf8' }).match(
    /(\d+) WebKitWebProces/,
  )
  process.kill(Number(page), 'SIGKILL')
  await until(`!window.old && ${title}`)

  const ended = once(program.child, 'exit')
  program.child.kill('SIGTERM') // like the desktop when somebody logs out
  assert.deepEqual(await ended, [0, null])
  await startWindow()
  await until(`document.querySelector('[role=dialog]')?.textContent.includes('hello')`)
  await seen()
  await click('[role=dialog] button', '열기')
  await until(title)
})

test('a new film shows nothing of the last one', async () => {
  await click('.top .open')
  await click('[role=menuitem]', '새 영상')
  await until(`document.body.innerText.includes('그리거나 글을 쓰거나 자료를')`)
  await seen()
  const picture = join(program.data, 'window.png')
  await program.ask({ do: 'picture', window: 'main', out: picture })
  const [left, top, width] = await run(
    `(() => { const { x, y, width } = document.querySelector('.room').getBoundingClientRect(); return [x, y, width] })()`,
  )
  const spot = `crop=1:1:${Math.round(left + width / 2)}:${Math.round(top + 40)}`
  const color = execFileSync('ffmpeg', [
    ...['-v', 'error', '-i', picture, '-vf', spot, '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-'],
  ])
  assert.ok(Math.max(...color) < 60, `${[...color]}`)
})

test('the playhead stays in a film that somebody makes shorter', { timeout: 60000 }, async () => {
  const tool = (name, args) => program.ask({ do: 'call', name: 'stage_document', args: { name, args } })
  const edit = async commands => {
    const { revision } = await tool('stage_summary', {})
    return tool('stage_batch', { base_revision: revision, commands })
  }
  const time = text => until(`document.querySelector('button.time').textContent.includes('${text}')`, 'main', 20)
  await edit([{ op: 'add_scene', id: 'more', name: '더', at: 5, duration: 5, placement: 'push' }])
  await until(`document.querySelectorAll('.scene').length === 2`)
  await keys('End')
  await time('0:09:29')
  await edit([{ op: 'remove_scene', scene: 'more' }])
  await time('0:04:29')
})
