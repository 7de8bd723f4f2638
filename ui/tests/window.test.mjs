// The same program in its own window, with real keys and a real pointer: open an example, play it, select a layer
// in the picture, change a value by dragging its number, undo, save, export. APP_DRIVER names the program;
// PICTURES a folder for a picture of each state.
import assert from 'node:assert/strict'
import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { after, before, test } from 'node:test'
import { setTimeout as sleep } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { startDisplay, startProgram } from './program.mjs'

const pictures = process.env.PICTURES
let display, program

before(async () => {
  display = await startDisplay()
  // The web view's sandbox needs user namespaces, which test machines may lack.
  program = await startProgram(process.env.APP_DRIVER, [], { ...display, WEBKIT_DISABLE_SANDBOX_THIS_IS_DANGEROUS: '1' })
  execFileSync(fileURLToPath(new URL('../../tools/copy-examples', import.meta.url)), [join(program.data, 'stage-projects')])
})
after(() => {
  program?.stop()
  display?.stop()
})

const run = text => program.ask({ do: 'script', text })
async function until(text, seconds = 20) {
  for (let left = seconds * 20; left > 0; --left) {
    const value = await run(text)
    if (value) return value
    await sleep(50)
  }
  assert.fail(`never true: ${text}`)
}
const picture = name => pictures && (mkdirSync(pictures, { recursive: true }), program.ask({ do: 'picture', out: join(pictures, `${name}.png`) }))
// The middle of an element, found by a selector and perhaps its text.
const place = (selector, text = '') =>
  until(`(() => {
    const found = [...document.querySelectorAll(${JSON.stringify(selector)})].find(each => each.textContent.includes(${JSON.stringify(text)}) && each.getClientRects().length)
    const box = found?.getBoundingClientRect()
    return box && [box.x + box.width / 2, box.y + box.height / 2]
  })()`)
const pointer = steps => program.ask({ do: 'pointer', steps })
async function click(selector, text) {
  const [x, y] = await place(selector, text)
  await pointer([[x, y, 'down'], [x, y, 'up']])
}
const keys = text => program.ask({ do: 'key', keys: text })
const opacity = `document.querySelector('[role=spinbutton][aria-label="불투명도"]')?.getAttribute('aria-valuenow')`

test('an example in the window', { timeout: 240000 }, async () => {
  await until(`window.hear && document.body.innerText.length > 20`)
  await run('window.old = true, location.reload()')  // the films came after the program
  await until('!window.old')
  await click('a, button', 'hello')
  await until(`document.querySelector('[role=treeitem]')`)
  await program.ask({ do: 'events', wait: 1 })
  await picture('open')

  await keys('space')
  await until(`!document.querySelector('button.time')?.textContent.startsWith('0:00:0')`)
  await picture('play')
  await keys('space')

  const box = await run(`(() => { const box = document.querySelector('.room').getBoundingClientRect(); return [box.x, box.y, box.width, box.height] })()`)
  await pointer([[box[0] + box[2] / 2, box[1] + box[3] / 2, 'down'], [box[0] + box[2] / 2, box[1] + box[3] / 2, 'up']])
  await until(`document.querySelector('[role=treeitem][aria-selected=true]')`)
  await picture('selected')

  const before = await until(opacity)
  const [x, y] = await place('[role=spinbutton][aria-label="불투명도"]')
  await pointer([[x, y, 'down'], [x - 5, y]])
  for (let by = 10; by <= 60; by += 5) await pointer([[x - by, y]])  // a hand isn't faster
  await pointer([[x - 60, y, 'up']])
  await until(`${opacity} !== '${before}'`)
  await until(`document.querySelector('.hist button')`)
  await picture('dragged')
  await keys('Control+z')
  await until(`${opacity} === '${before}'`)

  await keys('Control+s')
  await keys('Control+m')
  await until(`document.querySelector('[role=dialog]')`)
  await picture('export')
  await click('[role=dialog] button', '확인용')
  await click('[role=dialog] button.primary, [role=dialog] button[type=submit]', '내보내기')
  await until(`document.body.innerText.includes('폴더에서 보기')`, 120)
  await picture('exported')
  assert.ok(existsSync(join(program.data, 'stage-projects', 'exports', 'hello.mp4')))
})
