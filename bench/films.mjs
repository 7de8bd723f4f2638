// Exports a scene of the timeline at 1920 x 1080 and compares that with the slower of its two halves: drawing for an
// encoder that discards everything, and encoding such frames from a file. Then exports the same film with all finishing
// effects. If `chromium-headless-shell` is installed, five of its pages draw the same picture.
// Usage: node bench/films.mjs build/release/app/driver/app-driver [frames]
import { execFileSync, spawn } from 'node:child_process'
import { chmodSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { startDisplay, startProgram } from '../ui/tests/start.mjs'

const [width, height, fps, frames] = [1920, 1080, 30, Number(process.argv[3] ?? 900)]
const title = {
  id: 'title',
  kind: 'anim-plugin',
  params_schema: [],
  default_params: {},
  code_js: `const box = host.domLayer.appendChild(document.createElement('div'))
box.textContent = 'The first ferry'
return {
  seek(frame, progress) {
    box.style.cssText = 'position: absolute; inset: 0; display: grid; place-items: center; font: 800 160px sans-serif; color: #fff; background: linear-gradient(' + progress * 360 + 'deg, #14304a, #c2603c); letter-spacing: ' + progress * 20 + 'px'
  },
  updateParams() {},
  dispose() {
    box.remove()
  },
}`,
}
const clip = {
  id: 'a',
  label: 'a',
  module_id: 'title',
  kind: 'anim-plugin',
  layer: 1,
  start_frame: 0,
  end_frame: frames,
}
const tracks = [{ ...clip, muted: false, keyframes: [], transform: null, params: {} }]
const composition = { width, height, fps, total_frames: frames, background_color: '#101418', half_open: true, tracks }
const optics = { bloom: 0.35, lens_distortion: 0.1, chromatic_aberration: 0.12, grain: 0.04, dither: true }

const folder = mkdtempSync(join(tmpdir(), 'films-'))
const display = await startDisplay('1600x1000')

// Returns the seconds from the first frame on, and separately the time until that frame.
async function exported(env, more = {}) {
  const program = await startProgram(process.argv[2], [], { ...display.env, ...env })
  try {
    const call = (name, args = {}) => program.ask({ do: 'call', name, args })
    const begun = performance.now()
    const path = join(folder, 'film.mp4')
    const spec = { title: '', output_path: path, width, height, fps, from: 0, to: frames, codec: 'h264', quality: 80 }
    const scene = { composition, modules: [title], media: {} }
    await call('editor_render_enqueue', { spec: { ...spec, audio: [], scene, ...more } })
    for (let first = 0; ; await sleep(20)) {
      const [job] = await call('editor_render_list')
      if (job.done) first ||= performance.now()
      if (job.state === 'error') throw new Error(job.error)
      if (job.state === 'done') return [(performance.now() - first) / 1000, (first - begun) / 1000]
    }
  } finally {
    program.stop()
  }
}

function encoded() {
  const raw = join(folder, 'frames.raw'),
    ffmpeg = (...args) => execFileSync('ffmpeg', ['-v', 'error', '-y', ...args])
  const form = ['-f', 'rawvideo', '-pix_fmt', 'bgra', '-s', `${width}x${height}`, '-r', `${fps}`]
  ffmpeg('-ss', '1', '-i', join(folder, 'film.mp4'), '-frames:v', '30', ...form, raw)
  const begun = performance.now()
  const same = ['-vf', 'scale=out_color_matrix=bt709:out_range=tv,format=yuv420p', '-c:v', 'libx264', '-preset', 'fast']
  const loops = ['-stream_loop', `${Math.ceil(frames / 30) - 1}`]
  ffmpeg(...loops, ...form, '-i', raw, ...same, '-crf', '17', '-g', '60', join(folder, 'again.mp4'))
  return (performance.now() - begun) / 1000
}

// Starts a headless browser with one page, which only draws when it is asked to.
async function browser(number) {
  const screen = ['--enable-begin-frame-control', '--run-all-compositor-stages-before-draw']
  const own = ['--no-sandbox', '--remote-debugging-pipe', `--user-data-dir=${join(folder, `browser${number}`)}`]
  const child = spawn('chromium-headless-shell', [...own, ...screen], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
    timeout: 300000, // ends a browser that has stopped answering
  })
  await new Promise((started, failed) => child.on('spawn', started).on('error', failed))
  const ended = new Promise((_, failed) => child.on('exit', () => failed(new Error('the headless browser has ended'))))
  ended.catch(() => {}) // it may also end while nobody asks
  child.stdio[3].on('error', () => {})
  const waiting = new Map()
  let last = 0,
    parts = []
  child.stdio[4].on('data', bytes => {
    for (let end; (end = bytes.indexOf(0)) >= 0; bytes = bytes.subarray(end + 1)) {
      const { id, result } = JSON.parse(Buffer.concat([...parts, bytes.subarray(0, end)]))
      parts = []
      waiting.get(id)?.(result)
      waiting.delete(id)
    }
    parts.push(bytes)
  })
  const send = (method, params, sessionId) => {
    const answer = new Promise(done => waiting.set(++last, done))
    child.stdio[3].write(JSON.stringify({ id: last, method, params, sessionId }) + '\0')
    return Promise.race([answer, ended])
  }
  const html = `<body><script>
    const host = { domLayer: document.body }
    const { seek } = (() => { ${title.code_js} })()
  </script>`
  const url = 'data:text/html,' + encodeURIComponent(html)
  const { targetId } = await send('Target.createTarget', { url, width, height, enableBeginFrameControl: true })
  const { sessionId } = await send('Target.attachToTarget', { targetId, flatten: true })
  return {
    async draw(frame) {
      await send('Runtime.evaluate', { expression: `seek(${frame}, ${frame / frames})` }, sessionId)
      const screenshot = { format: 'jpeg', quality: 94 }
      const { screenshotData } = await send('HeadlessExperimental.beginFrame', { screenshot }, sessionId)
      if (!screenshotData) throw new Error('the headless browser drew nothing')
    },
    stop: () => child.kill(),
  }
}
async function drawnByBrowsers() {
  const browsers = await Promise.all([1, 2, 3, 4, 5].map(browser))
  try {
    await sleep(1000)
    const begun = performance.now()
    let next = 0
    await Promise.all(
      browsers.map(async ({ draw }) => {
        while (next < frames) await draw(next++)
      }),
    )
    return (performance.now() - begun) / 1000
  } finally {
    browsers.forEach(({ stop }) => stop())
  }
}

try {
  const home = join(folder, 'home'), // the first place in which tools are looked for
    idle = join(home, '.local/bin')
  mkdirSync(idle, { recursive: true })
  writeFileSync(join(idle, 'ffmpeg'), '#!/bin/bash\ncat > /dev/null\ntouch "${@: -1}"\n')
  chmodSync(join(idle, 'ffmpeg'), 0o755)

  const tell = (name, seconds) =>
    console.log(`${name.padEnd(10)} ${seconds.toFixed(1)} s, ${(frames / seconds).toFixed(1)} frames a second`)
  const [film, start] = await exported({})
  console.log(`first frame after ${start.toFixed(1)} s`)
  tell('film', film)
  const encoding = encoded()
  tell('encoding', encoding)
  const [drawing] = await exported({ HOME: home })
  tell('drawing', drawing)
  tell('finished', (await exported({}, { optics }))[0])
  const browsers = await drawnByBrowsers().catch(() => null)
  if (browsers) {
    tell('browsers', browsers)
    console.log(`drawing against five headless pages: ${(drawing / browsers).toFixed(2)} (goal 0.5)`)
  }
  console.log(`film against its slower half: ${(film / Math.max(encoding, drawing)).toFixed(2)} (goal 1.3)`)
} finally {
  display.stop()
  rmSync(folder, { recursive: true, force: true })
}
