// How the program's windows cope with people's desktops: larger text, and pages that crash or hang. APP_DRIVER names
// the program.
import assert from 'node:assert/strict'
import { execFileSync } from 'node:child_process'
import { mkdirSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:net'
import { join } from 'node:path'
import { after, test } from 'node:test'
import { setTimeout as sleep } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { call, program, run, startWindow, until } from './program.mjs'
import { startDisplay, startProgram } from './start.mjs'

const larger = 1.25
const large = await startDisplay('1600x1000')
after(() => large.stop())

// Returns the distance between the centre of a colour and the centre of a part of the page, in pixels of the window.
async function offCentre(color, part) {
  const [left, top, width, height] = part.map(length => Math.round(length * larger))
  const out = join(program.data, 'window.png')
  await program.ask({ do: 'picture', window: 'main', out })
  const cut = ['-vf', `crop=${width}:${height}:${left}:${top}:exact=1`, '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-']
  const pixels = execFileSync('ffmpeg', ['-v', 'error', '-i', out, ...cut], { maxBuffer: 1e8 })
  const corners = [pixels.indexOf(color), pixels.lastIndexOf(color)].map(at => Math.floor(at / 3))
  const middle = [(corners[0] % width) + (corners[1] % width), ...corners.map(at => Math.floor(at / width))]
  return Math.hypot(middle[0] - width, middle[1] + middle[2] - height) / 2
}
const go = path => run(`setTimeout(() => location.assign('${path}'), 50); 1`)

test(
  'with larger text the film stays in its place, and the editor fits into the smallest window',
  { timeout: 90000 },
  async () => {
    const dots = `Xft.dpi:\t${96 * larger}\n`
    execFileSync('xprop', ['-root', '-f', 'RESOURCE_MANAGER', '8s', '-set', 'RESOURCE_MANAGER', dots], {
      env: { ...process.env, ...large.env },
    })
    await startWindow({ env: large.env })
    const examples = fileURLToPath(new URL('../../tools/copy-examples', import.meta.url))
    execFileSync(examples, [join(program.data, 'stage-projects')])
    await until('window.hear && innerWidth === 1152')
    const { revision } = await call('stage_document', { name: 'stage_summary', args: {} })
    await call('stage_document', { name: 'stage_open', args: { base_revision: revision, path: 'shapes.stage.json' } })
    await go('/editor')
    let off = Infinity
    for (let tries = 0; tries < 50 && off > 3; ++tries) {
      const room = await until(`(() => {
      const room = document.querySelector('.room:has(svg)')?.getBoundingClientRect()
      return room && [room.x, room.y, room.width, room.height]
    })()`)
      off = await offCentre(Buffer.from('20243a', 'hex'), room)
    }
    assert.ok(off <= 3, `${off} pixels`)

    // The editor has no scroll bars, not even in the smallest window.
    await call('set_window_size', { width: 1, height: 1 })
    await until('innerWidth === 960')
    assert.equal(await run('document.documentElement.clientWidth'), 960)
    program.stop()
  },
)

test('pages turn dark and light with the desktop', { timeout: 30000 }, async () => {
  const config = join(program.data, 'config')
  mkdirSync(join(config, 'glib-2.0/settings'), { recursive: true })
  const choose = style =>
    writeFileSync(join(config, 'glib-2.0/settings/keyfile'), `[org/gnome/desktop/interface]\ncolor-scheme='${style}'\n`)
  choose('default')
  await startWindow({ env: { GSETTINGS_BACKEND: 'keyfile', XDG_CONFIG_HOME: config } })
  await until('window.hear && 1')
  await run(`localStorage.setItem('theme', 'system'); setTimeout(() => location.reload(), 50); 1`)
  for (const [style, theme] of [
    ['default', 'light'],
    ['prefer-dark', undefined],
    ['prefer-light', 'light'],
  ]) {
    choose(style)
    await until(`window.hear && document.documentElement.dataset.theme === ${JSON.stringify(theme)}`)
  }
})

test('a page that ends again and again gives way to the first one', { timeout: 60000 }, async () => {
  await until('window.hear && 1')
  await go('/sound')
  for (let times = 0; times < 2; ++times) {
    await until(`window.hear && !window.old && location.pathname === '/sound'`)
    await run('window.old = true')
    const children = execFileSync('ps', ['-o', 'pid=,comm=', '--ppid', program.child.pid], { encoding: 'utf8' })
    for (const [, id] of children.matchAll(/(\d+) WebKitWebProces/g)) process.kill(Number(id), 'SIGKILL')
  }
  await until(`location.pathname === '/' && document.body.textContent.includes('거듭 멈춰')`)
})

test('the Tab key goes around a page again and again', { timeout: 30000 }, async () => {
  await run(`window.keys = 0; addEventListener('keydown', () => ++window.keys); 1`)
  await program.ask({ do: 'key', keys: 'Tab '.repeat(60) })
  await until('window.keys === 60')
})

test('F7 is left to the page', { timeout: 30000 }, async () => {
  await program.ask({ do: 'key', keys: 'F7' })
  await sleep(2000) // the toolkit's own cursor would blink by then, which ended the program
  assert.equal(await run('window.keys'), 61)
})

test('the pointer may pass over the menu while somebody types', { timeout: 30000 }, async () => {
  for (const at of [
    [25, -13],
    [300, 300],
  ]) {
    await program.ask({ do: 'pointer', steps: [at] })
    await program.ask({ do: 'key', keys: 'a' })
  }
  await until('window.keys === 63')
})

test('the key for menus opens the menu of what has the focus', { timeout: 30000 }, async () => {
  await run(`document.body.oncontextmenu = ({ target }) => (window.menu = target.localName)
    document.querySelector('a').focus(); 1`)
  await program.ask({ do: 'key', keys: 'Menu' })
  await until(`window.menu === 'a'`)
})

test(
  'a page that gives no sign of life is ended, but not one that waits for its user',
  { timeout: 90000 },
  async () => {
    await call('agent_window', { action: 'open' })
    await until('window.hear && 1', 'agent-chat')
    await run(`window.old = true; setTimeout(() => alert('안녕하세요'), 50); 1`)
    await run('window.old = true; setTimeout(() => { for (;;); }, 50); 1', 'agent-chat')
    await until('window.hear && !window.old', 'agent-chat', 45)
    await program.ask({ do: 'key', keys: 'Return' })
    await until('window.old')
  },
)

test('a window outlives its monitor', { timeout: 30000 }, async () => {
  for (const window of ['main', 'agent-chat']) {
    await program.ask({ do: 'unplug', window })
    await until('window.hear && 1', window)
  }
})

test(
  'the program starts although the session bus accepts connections and never answers',
  { timeout: 90000 },
  async () => {
    const bus = createServer(() => {}).listen(join(program.data, 'bus'))
    const own = await startProgram(process.env.APP_DRIVER, [], {
      ...large.env,
      DBUS_SESSION_BUS_ADDRESS: `unix:path=${join(program.data, 'bus')}`,
    })
    assert.ok((await own.ask({ do: 'info' })).windows.includes('main'))
    own.stop()
    bus.close()
  },
)
