// HTML components become films that look as in a browser, whatever their code tries to do. PAGE_SERVER names the
// program.
import assert from 'node:assert/strict'
import { execFileSync } from 'node:child_process'
import { copyFileSync, existsSync, mkdirSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { before, test } from 'node:test'
import { setTimeout as sleep } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { address, browser, program, startPages } from './program.mjs'

const file = path => fileURLToPath(new URL(path, import.meta.url))
let projects,
  key,
  count = 0
before(async () => {
  await startPages('', { env: { WEBKIT_DISABLE_SANDBOX_THIS_IS_DANGEROUS: '1' } })
  key = (await (await fetch(address)).text()).match(/key: '([^']+)'/)[1]
  projects = join(program.data, 'stage-projects')
  mkdirSync(join(projects, 'assets'), { recursive: true })
  copyFileSync(file('../../examples/film/media/sea.mp4'), join(projects, 'assets/sea.mp4'))
})

// Several may run at once, just as in a page.
async function call(name, args) {
  const answer = await fetch(new URL(`/ipc/${name}`, address), {
    method: 'POST',
    headers: { 'x-key': key, 'content-type': 'application/json' },
    body: JSON.stringify(args),
  })
  const isJson = answer.headers.get('content-type') === 'application/json'
  const value = isJson ? await answer.json() : Buffer.from(await answer.arrayBuffer())
  if (!answer.ok) throw new Error(typeof value === 'string' ? value : JSON.stringify(value))
  return value
}
const component = more => ({
  name: '시험',
  html: '<p>',
  css: '',
  script: '',
  video: null,
  width: 320,
  height: 180,
  fps: { num: 30, den: 1 },
  frames: 4,
  motion_blur: { enabled: false, samples: 4, angle: 180 },
  ...more,
})
const newId = () => (++count).toString(16).padStart(32, '0')
const render = (source, id = newId()) => call('stage_html_render', { id, source, progress: { channel: 1 } })
const pixels = (input, ...options) =>
  execFileSync('ffmpeg', ['-v', 'error', '-i', input, ...options, '-f', 'rawvideo', '-pix_fmt', 'rgba', '-'], {
    maxBuffer: 1 << 28,
    input: undefined,
  })
const frameOf = (path, frame) => pixels(join(projects, path), '-vf', `select=eq(n\\,${frame})`, '-frames:v', '1')

// Draws the same frame in Chromium, with the same runtime.
async function photograph(source, frame) {
  const { width, height, fps, html, css, script } = source,
    time = (frame * fps.den) / fps.num
  const kinds = [...html.matchAll(/data-particles="(\w+)"/g)].map(([, kind]) => kind)
  const tracks = Object.fromEntries(
    await Promise.all(
      kinds.map(async kind => [
        kind,
        [...new Float32Array(new Uint8Array(await call('stage_html_particles', { kind })).buffer)],
      ]),
    ),
  )
  const video =
    source.video && (await call('stage_html_video', { path: source.video, seconds: time })).toString('base64')
  const page = await browser.newPage({ viewport: { width, height } })
  await page.setContent('<body style="margin: 0">')
  const error = await page.evaluate(
    async ({ runtime, init, time, video }) => {
      const element = document.createElement('iframe'),
        { port1, port2 } = new MessageChannel()
      element.style.cssText = `display: block; border: 0; width: ${init.width}px; height: ${init.height}px`
      element.sandbox.add('allow-scripts')
      element.srcdoc = `<!doctype html><body><script>${runtime}</script>`
      await new Promise(done => {
        element.onload = done
        document.body.append(element)
      })
      element.contentWindow.postMessage('html-port', '*', [port2])
      const ask = message =>
        new Promise(done => {
          port1.onmessage = ({ data }) => done(data)
          port1.postMessage(message)
        })
      for (const kind in init.tracks) init.tracks[kind] = new Float32Array(init.tracks[kind])
      const data = video && Uint8Array.from(atob(video), letter => letter.charCodeAt(0))
      const picture = data
        ? new ImageData(new Uint8ClampedArray(data.buffer, 8), ...new Uint32Array(data.buffer, 0, 2))
        : null
      return (
        (await ask({ init })).error ?? (await ask({ time, background: null, video: picture, measure: false })).error
      )
    },
    {
      runtime: readFileSync(file('../static/stage/html.js'), 'utf8'),
      init: { html, css, script, question: 'goOn', still: false, width, height, tracks, duration: 1, patience: 9000 },
      time,
      video,
    },
  )
  assert.equal(error, undefined)
  const picture = join(program.data, 'photograph.png')
  await page.screenshot({ path: picture, omitBackground: true })
  await page.close()
  return pixels(picture)
}

// Returns the mean difference of the colours, multiplied by alpha, and the share of pixels that clearly differ.
function compare(a, b) {
  assert.equal(a.length, b.length)
  let sum = 0,
    others = 0
  for (let i = 0; i < a.length; i += 4) {
    let most = Math.abs(a[i + 3] - b[i + 3])
    for (let k = 0; k < 3; k++) most = Math.max(most, Math.abs(a[i + k] * a[i + 3] - b[i + k] * b[i + 3]) / 255)
    sum += most
    others += most > 48
  }
  return { mean: (sum * 4) / a.length, others: (others * 4) / a.length }
}

const font = () =>
  readFileSync(
    file('../../node_modules/@fontsource-variable/jetbrains-mono/files/jetbrains-mono-latin-wght-normal.woff2'),
  ).toString('base64')
const components = {
  'turned in space': {
    html: '<div class="room"><i></i></div>',
    css: '.room { position: absolute; inset: 0; perspective: 400px } i { position: absolute; left: 90px; top: 30px; width: 140px; height: 120px; background: #c35; transform-style: preserve-3d; animation: turn 1s linear infinite } @keyframes turn { to { transform: rotateY(360deg) } }',
  },
  'clear colours': {
    html: '<i></i><b></b>',
    css: 'body { background: linear-gradient(90deg, #f00, #00f0) } i { position: absolute; inset: 40px; background: radial-gradient(#0f08, #0f00 70%) } b { position: absolute; left: 20px; bottom: 10px; width: 60px; height: 60px; border-radius: 50%; background: #fffc; filter: blur(4px) }',
  },
  'drawn by a script': {
    fps: { num: 60, den: 1 },
    frames: 8,
    html: '<canvas width="320" height="180"></canvas>',
    script:
      'const pen = document.querySelector("canvas").getContext("2d"); let steps = 0; requestAnimationFrame(function draw(time) { steps++; pen.clearRect(0, 0, 320, 180); pen.fillStyle = "#08f"; pen.fillRect(time, 20, 50, 50); pen.fillStyle = "#f80a"; pen.fillRect(steps * 20, 90, 50, 50); requestAnimationFrame(draw) })',
  },
  'a web font': {
    html: '<p>Qg08</p>',
    get css() {
      return `@font-face { font-family: own; src: url(data:font/woff2;base64,${font()}) } p { margin: 20px; font: 100px own; color: #234 }`
    },
  },
  'a video': { html: '<video style="width: 100%; height: 100%"></video>', video: 'assets/sea.mp4' },
  particles: { html: '<div data-particles="sim_stars" style="height: 180px; color: #36f"></div>', frames: 20 },
}

for (const [name, more] of Object.entries(components)) {
  test(`as Chromium draws it: ${name}`, { timeout: 120000 }, async () => {
    const source = component({ ...more, css: more.css ?? '' })
    const path = await render(source)
    const frame = source.frames - 1
    const drawn = frameOf(path, frame)
    assert.ok(
      drawn.some((value, at) => at % 4 === 3 && value > 0),
      'nothing is seen',
    )
    const { mean, others } = compare(drawn, await photograph(source, frame))
    if (process.env.FIGURES) console.log(name, mean.toFixed(2), others.toFixed(4))
    assert.ok(mean < 2 && others < 0.006, `mean ${mean}, others ${others}`)
  })
}

// Returns the first visible pixel of a frame.
const cornerOf = frame => {
  const at = frame.findIndex((value, index) => index % 4 === 3 && value > 127) >> 2
  return [at % 320, Math.floor(at / 320)]
}

test('what begins with the end of another animation is in its time', async () => {
  const path = await render(
    component({
      frames: 31,
      html: '<i></i>',
      css: 'i { position: absolute; left: 0; top: 0; width: 40px; height: 40px; background: red } .one { animation: one 0.5s linear both } .two { animation: two 1s linear both } @keyframes one { to { left: 100px } } @keyframes two { from { left: 100px } to { left: 100px; top: 100px } }',
      script:
        'const i = document.querySelector("i"); i.className = "one"; i.onanimationend = () => { i.className = "two" }',
    }),
  )
  assert.deepEqual(cornerOf(frameOf(path, 30)), [100, 50])
})

test('what blends with the page blends with the film', async () => {
  const path = await render(
    component({
      html: '<i></i>',
      css: 'i { position: absolute; inset: 0; background: linear-gradient(90deg, #000 50%, #fff 50%); mix-blend-mode: screen }',
    }),
  )
  const frame = frameOf(path, 1)
  assert.deepEqual([...frame.subarray(400, 404), ...frame.subarray(1200, 1204)], [0, 0, 0, 0, 255, 255, 255, 255])
})

test('code that goes too far is stopped with a message', { timeout: 240000 }, async () => {
  const hostile = {
    'while (true) {}': '스크립트가 끝나지 않습니다',
    'requestAnimationFrame(() => { for (;;) try { for (;;); } catch {} })': '스크립트가 끝나지 않습니다',
    'throw new Error("이런")': '이런',
    'setTimeout(() => missing(), 20)': "Can't find variable: missing",
    'fetch("https://example.com/a")': '컴포넌트는 네트워크를 쓸 수 없습니다: https://example.com/a',
    'new Image().src = "http://127.0.0.1:47821/"': '컴포넌트는 네트워크를 쓸 수 없습니다: http://127.0.0.1:47821/',
    'parent.document.title': 'from accessing a cross-origin frame',
    'new Function("for (;;) {}")()': '글을 코드로 바꿀 수 없습니다',
    'new WebAssembly.Module(new Uint8Array(8))': "evaluating 'new WebAssembly.Module",
    'setInterval(() => new Blob([new Uint8Array(1 << 28)]), 1)': "evaluating 'new Blob",
    'document.createElement("canvas").toBlob(() => {})': 'toBlob is not a function',
    'history.back()': 'history.back is not a function',
    'location = "about:srcdoc"': '스크립트가 화면을 떠났습니다',
  }
  for (const [script, message] of Object.entries(hostile)) {
    await assert.rejects(
      render(component({ script })),
      error => error.message.includes(message) || assert.fail(`${script}: ${error.message}`),
    )
  }
  // Its size is that of the film, whatever its code does.
  const grown = await render(
    component({
      html: '<i></i>',
      css: 'i { position: fixed; inset: -500px; background: red }',
      script:
        'document.documentElement.style.cssText = "width: 5000px; height: 5000px"; try { resizeTo(9, 9); frameElement.width = 9 } catch {}',
    }),
  )
  assert.equal(frameOf(grown, 1).length, 320 * 180 * 4)
})

const children = () =>
  execFileSync('ps', ['-o', 'args=', '--ppid', `${program.child.pid}`])
    .toString()
    .split('\n')
    .filter(line => line.startsWith('/proc/self/exe'))

test('cancelling leaves nothing behind', { timeout: 60000 }, async () => {
  const before = readdirSync(join(projects, 'assets')),
    id = newId()
  await program.ask({ do: 'events' }) // discards earlier events
  const rendering = call('stage_html_render', { id, source: component({ frames: 9000 }), progress: { channel: 7 } })
  await program.ask({ do: 'events', wait: 30 }) // waits for the first frames
  await call('stage_html_cancel', { id })
  await assert.rejects(rendering, /^Error: 렌더 취소$/)
  assert.deepEqual(readdirSync(join(projects, 'assets')), before)
  for (let left = 50; children().length && left > 0; --left) await sleep(100)
  assert.deepEqual(children(), [])
})

test('a film with a component exports in one go', { timeout: 180000 }, async () => {
  const id = newId(),
    source = component({ ...components['turned in space'], motion_blur: { enabled: true, samples: 4, angle: 360 } })
  const path = await render(source, id)
  assert.equal(path, `assets/html-draft-${id}.mov`)
  const tool = async (name, args) => {
    const { revision } = await call('stage_document', { name: 'stage_read', args: {} })
    return call('stage_document', { name, args: { base_revision: revision, ...args } })
  }
  await tool('stage_batch', {
    label: '넣기',
    commands: [
      { op: 'add_scene', id: 'one', name: '', at: 0, duration: 0.1, placement: 'push', new_artboard_id: 'main' },
      { op: 'add_media', id: 'page', kind: 'video', path },
      {
        op: 'add_layer',
        id: 'shown',
        artboard: 'main',
        name: '',
        kind: { type: 'media', media: 'page' },
        range: { start: 0, end: 0.1 },
      },
    ],
  })
  const exported = async name => {
    const { job_id } = await tool('stage_render', { name, format: 'png_mov' }).catch(() =>
      tool('stage_render', { name }),
    )
    for (;;) {
      const job = await call('stage_document', { name: 'stage_render_status', args: { job_id } })
      if (!['queued', 'running'].includes(job.status)) return job
      await sleep(100)
    }
  }
  const first = await exported('first.mp4')
  assert.equal(first.status, 'completed', first.error)
  assert.equal(first.progress, 1)
  const kept = readdirSync(join(projects, 'html-cache')).filter(name => name.endsWith('.mov'))
  assert.equal(kept.length, 1)
  assert.ok(existsSync(join(projects, 'exports/first.mp4')))
  assert.equal((await exported('second.mp4')).status, 'completed')
  assert.deepEqual(
    readdirSync(join(projects, 'html-cache')).filter(name => name.endsWith('.mov')),
    kept,
  )
})
