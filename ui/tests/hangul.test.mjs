// Typing Korean with ibus, as installed by Debian. It receives every key, and those that it sends back must reach the
// page. It also replaces words by their Hanja. APP_DRIVER names the program.
import assert from 'node:assert/strict'
import { execFileSync, spawn } from 'node:child_process'
import { existsSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, test } from 'node:test'
import { setTimeout as sleep } from 'node:timers/promises'
import { startDisplay, startProgram } from './start.mjs'

const home = mkdtempSync(join(tmpdir(), 'hangul-'))
const env = { HOME: home, XDG_CONFIG_HOME: home, XDG_CACHE_HOME: home, XDG_RUNTIME_DIR: home, GTK_IM_MODULE: 'ibus' }
const ends = [() => rmSync(home, { recursive: true, force: true, maxRetries: 10 })]
after(() => ends.reverse().forEach(end => end()))

const inside = () => ({ ...process.env, ...env })
function start(name, ...args) {
  const child = spawn(name, args, { env: inside(), stdio: ['ignore', 'pipe', 'ignore'] })
  ends.push(() => child.kill())
  return child
}

async function startHangul() {
  const display = await startDisplay('1280x800')
  ends.push(display.stop)
  Object.assign(env, display.env)
  const bus = start('dbus-daemon', '--session', '--nofork', '--print-address')
  env.DBUS_SESSION_BUS_ADDRESS = String(await new Promise(give => bus.stdout.once('data', give))).trim()
  start('ibus-daemon', '--panel', 'disable', '--emoji-extension', 'disable', '--config', '/usr/libexec/ibus-memconf')
}

// Faster than ibus answers.
const press = keys => execFileSync('xdotool', ['key', '--delay', '2', ...keys.split(' ')], { env: inside() })

async function until(question, wanted) {
  let seen
  for (let tries = 200; tries && seen !== wanted; --tries) {
    seen = await question().catch(error => error.message)
    if (seen !== wanted) await sleep(100)
  }
  assert.equal(seen, wanted)
}

const missing =
  !(existsSync('/usr/libexec/ibus-engine-hangul') && existsSync('/usr/bin/dbus-daemon')) && 'ibus-hangul is missing'
test(
  'no key is lost or changes its place while somebody writes Hangul',
  { timeout: 120000, skip: missing },
  async () => {
    await startHangul()
    const program = await startProgram(process.env.APP_DRIVER, [], env)
    ends.push(() => program.stop())
    const run = text => program.ask({ do: 'script', window: 'main', text })
    const typed = () => run(`document.querySelector('#typed').value`)
    await until(() => run('!!window.hear && document.body.innerText.length > 20'), true)
    await run(`document.body.innerHTML = '<textarea id="typed"></textarea>'; document.querySelector('#typed').focus()`)
    await program.ask({ do: 'key', keys: 'a' }) // gives the window the focus
    await until(typed, 'a')
    const choose = async () => String(execFileSync('ibus', ['engine', 'hangul'], { env: inside(), stdio: 'pipe' }))
    await until(choose, '')

    press('Hangul')
    for (const [keys, text] of [
      ['g k s Return r m f Left BackSpace Home 1', '1한글'],
      ['g k s r m f 1 2 3 4 BackSpace', '한글123'],
      ['g k s ctrl+a x', 'ㅌ'],
    ])
      for (let times = 0; times < 3; ++times) {
        await run(`typed.blur(); typed.value = ''; typed.focus()`)
        press(keys)
        await until(typed, text)
      }

    // Another window takes the focus.
    press('ctrl+a g k s r m f')
    await until(typed, '한글')
    const window = String(execFileSync('xdotool', ['getwindowfocus'], { env: inside() })).trim()
    execFileSync('xdotool', ['windowfocus', '0'], { env: inside() })
    await until(() => run('document.hasFocus()'), false)
    assert.equal(await typed(), '한글')
    execFileSync('xdotool', ['windowfocus', window], { env: inside() })
    await until(() => run('document.hasFocus()'), true)

    // A whole word becomes Hanja, though only its last syllable is unfinished. ibus must have heard of the others.
    for (const key of 'ctrl+a r k d m f d m a d k r g h l F9 Return'.split(' ')) {
      press(key)
      await sleep(100)
    }
    await until(typed, '가을音樂會')

    // This is what the page gets from GNOME when another window takes the focus from an unfinished syllable.
    const left = `typed.value = '안'
      typed.dispatchEvent(new CompositionEvent('compositionupdate', { data: '녕' }))
      typed.dispatchEvent(new CompositionEvent('compositionend', { data: '' }))
      document.hasFocus = () => false
      typed.dispatchEvent(new FocusEvent('blur'))
      delete document.hasFocus
      typed.value`
    assert.equal(await run(left), '안녕')

    // Undo takes back the letters in code, and leaves its lines.
    const clip = { id: 'a', label: '이름표', module_id: 'name-strap', kind: 'ui-component', layer: 1 }
    const tracks = [{ ...clip, start_frame: 0, end_frame: 90, params: {}, keyframes: [], muted: false }]
    const spec = { width: 1920, height: 1080, fps: 30, total_frames: 90, title: 'code', tracks }
    const film = await program.ask({ do: 'call', name: 'editor_project_create', args: { spec } })
    await run(`location.href = '/editor?project=${film}'`).catch(() => {}) // the page is left
    await until(() => run(`!!document.querySelector('[data-area=viewer] iframe')`), true)
    await until(async () => {
      await program.ask({ do: 'key', keys: 'Control+a' })
      return run(`[...document.querySelectorAll('button')].some(each => each.innerText.trim() === '코드')`)
    }, true)
    await run(`[...document.querySelectorAll('button')].find(each => each.innerText.trim() === '코드').click()`)
    await until(() => run(`!!document.querySelector('.cm-content')`), true)
    await run(`document.querySelector('.cm-content').focus()`)
    const code = () => run(`document.querySelector('.cm-content').innerText`)
    const before = await code()
    assert.ok(before.includes('\n'))
    press('r k s k')
    await until(async () => /가나|rksk/.exec(await code())?.[0], '가나')
    press('ctrl+z')
    await until(code, before)
  },
)
