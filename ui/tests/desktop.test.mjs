// What the program's windows bear on people's desktops: larger text, and pages that end or hang. APP_DRIVER names the
// program.
import assert from 'node:assert/strict'
import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { after, test } from 'node:test'
import { fileURLToPath } from 'node:url'
import { call, program, run, startWindow, until } from './program.mjs'
import { startDisplay } from './start.mjs'

const large = await startDisplay('1600x1000')
after(() => large.stop())

// Of all pixels of the window that have this colour: left, top, right and bottom.
async function placeOf(color) {
  const out = join(program.data, 'window.png')
  await program.ask({ do: 'picture', window: 'main', out })
  const pixels = execFileSync('ffmpeg', ['-v', 'error', '-i', out, '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-'], {
    maxBuffer: 1e8,
  })
  const width = 1440
  const box = [Infinity, Infinity, -1, -1]
  for (let at = 0; at < pixels.length; at += 3) {
    if (color.some((value, part) => Math.abs(value - pixels[at + part]) > 1)) continue
    const [x, y] = [(at / 3) % width, Math.floor(at / 3 / width)]
    ;[box[0], box[1]] = [Math.min(box[0], x), Math.min(box[1], y)]
    ;[box[2], box[3]] = [Math.max(box[2], x + 1), Math.max(box[3], y + 1)]
  }
  return box
}

test('with larger text the film stays in the middle of its place', { timeout: 90000 }, async () => {
  execFileSync('xprop', ['-root', '-f', 'RESOURCE_MANAGER', '8s', '-set', 'RESOURCE_MANAGER', 'Xft.dpi:\t120\n'], {
    env: { ...process.env, ...large.env },
  })
  await startWindow({ env: large.env })
  const examples = fileURLToPath(new URL('../../tools/copy-examples', import.meta.url))
  execFileSync(examples, [join(program.data, 'stage-projects')])
  await until('window.hear && innerWidth === 1152')
  await call('stage_document', { name: 'stage_open', args: { base_revision: 0, path: 'shapes.stage.json' } })
  await run(`location.href = '/editor'; 1`)
  const [x, y] = await until(`(() => {
    const room = document.querySelector('.room:has(svg)')?.getBoundingClientRect()
    return room && [room.x + room.width / 2, room.y + room.height / 2]
  })()`)
  let box = []
  for (let tries = 0; tries < 100 && !(box[2] - box[0] > 400); ++tries) box = await placeOf([0x20, 0x24, 0x3a])
  const middle = [(box[0] + box[2]) / 2 / 1.25, (box[1] + box[3]) / 2 / 1.25]
  assert.ok(Math.hypot(middle[0] - x, middle[1] - y) < 3, `${middle} is not ${[x, y]}`)
  program.stop()
})

test('a page that ends again and again gives way to the first one', { timeout: 60000 }, async () => {
  await startWindow()
  await until('window.hear && 1')
  await run(`location.href = '/sound'; 1`)
  for (let times = 0; times < 2; ++times) {
    await until(`window.hear && !window.old && location.pathname === '/sound'`)
    await run('window.old = true')
    const children = execFileSync('ps', ['-o', 'pid=,comm=', '--ppid', program.child.pid], { encoding: 'utf8' })
    for (const [, id] of children.matchAll(/(\d+) WebKitWebProces/g)) process.kill(Number(id), 'SIGKILL')
  }
  await until(`location.pathname === '/' && document.body.textContent.includes('거듭 멈춰')`)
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
