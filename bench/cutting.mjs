// Measures how fast the editor of cut films is with many clips, and how well picture and sound are synchronised.
//   node bench/cutting.mjs build/release/app/driver/page-server build/release/app/driver/app-driver [drag,layers,cuts,sound]
// `drag` compares a drag among 2,000 clips with one among 20, while the same few are visible. `layers` plays five films
// on top of each other, and one alone. `cuts` checks which pictures appear while cut films play (see cuts.mjs): in all
// cases, or only those in CASES, and with BUSY cores working on something else. `sound` takes SOUND_SECONDS (60), after
// JUMP_SECONDS (0) of jumping through the film. `cuts` and `sound` need PulseAudio.
import { execFileSync, spawn } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { chromium } from 'playwright-core'
import { startDisplay, startProgram } from '../ui/tests/start.mjs'
import { playCuts } from './cuts.mjs'
import { pictureAfterSound, picturesShown, startCard } from './together.mjs'

const [, , server, driver, parts = 'drag,layers,cuts,sound'] = process.argv
const folder = execFileSync('mktemp', ['-d'], { encoding: 'utf8' }).trim()
const middle = list => [...list].sort((a, b) => a - b)[list.length >> 1]

const fps = 30
const scene = (tracks, total_frames) => ({
  version: 1,
  job_id: '',
  title: 'bench',
  aspect_ratio: '16:9',
  width: 960,
  height: 540,
  fps,
  total_frames,
  background_color: '#000000',
  accent_color: '#E11D48',
  half_open: true,
  screens: [],
  tracks,
})
const clip = (id, kind, module_id, layer, start_frame, end_frame, more) => ({
  id,
  label: id,
  module_id,
  kind,
  layer,
  start_frame,
  end_frame,
  muted: false,
  force_wireframe: false,
  gizmo_bounds: null,
  transform: null,
  keyframes: [],
  params: {},
  ...more,
})
function make(name, ...options) {
  const path = join(folder, name)
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', ...options, path])
  return path
}
async function project(program, spec, path) {
  const call = (name, args) => program.ask({ do: 'call', name, args })
  const id = await call('editor_project_create', { spec: scene([], 1) })
  const [media] = await call('editor_media_import', { projectId: id, paths: [path] })
  await call('editor_project_save', { id, spec: { ...spec(media.id), job_id: id }, manual: true })
  return id
}

// Opens the editor in the program's window. Returns the centre of its picture.
async function opened(program, id) {
  const run = text => program.ask({ do: 'script', text, window: 'main' })
  const until = async text => {
    while (!(await run(text).catch(() => false))) await sleep(100)
  }
  await until('!!window.hear')
  await run(`setTimeout(() => location.assign('/editor?project=${id}')); 1`)
  await until(`!!document.querySelector('canvas[aria-label="클립"]')`)
  await sleep(4000)
  return run(
    `(() => { const { x, y, width, height } = document.querySelector('.picture').getBoundingClientRect(); return [x + width / 2, y + height / 2].map(Math.round) })()`,
  )
}

const measures = {
  async drag() {
    const film = make('film.mp4', 'testsrc2=size=320x180:rate=30:duration=4', '-pix_fmt', 'yuv420p')
    const program = await startProgram(server)
    const address = await program.line()
    const browser = await chromium.launch({
      executablePath: process.env.CHROMIUM ?? '/usr/bin/chromium',
      args: ['--no-sandbox'],
    })
    const page = await browser.newPage({ viewport: { width: 1440, height: 900 } })
    const times = { 20: [], 2000: [] }
    for (let run = 0; run < 3; run++)
      for (const count of [20, 2000]) {
        const pairs = media_id =>
          Array.from({ length: count / 2 }, (_, at) => {
            const both = { link_id: `pair ${at}`, source_offset: 1, source_span: 20 / fps, params: { media_id } }
            return [
              clip(`film ${at}`, 'media', 'media', 1, at * 20, at * 20 + 20, both),
              clip(`sound ${at}`, 'audio', 'audio', 0, at * 20, at * 20 + 20, both),
            ]
          }).flat()
        const id = await project(program, media => scene(pairs(media), count * 10), film)
        await page.goto(new URL(`/editor?project=${id}`, address).href)
        const lanes = page.locator('canvas[aria-label="클립"]')
        await lanes.waitFor()
        await sleep(4000)
        for (let step = count === 20 ? 1 : 12; step > 0; --step) await page.keyboard.press('+')
        await sleep(500)
        const { x, y } = await lanes.boundingBox()
        times[count].push(...(await page.evaluate(dragged, [x + 200, y + 40])))
      }
    const [few, many] = [middle(times[20]), middle(times[2000])]
    console.log(`a drag's step: ${few.toFixed(1)} ms among 20 clips, ${many.toFixed(1)} ms among 2,000`)
    console.log(`ratio ${(many / few).toFixed(2)}, at most 2 is wanted`)
    await browser.close()
    program.stop()
  },

  // The centre of each picture has a different grey from the one before.
  async layers() {
    const grey = 'color=black:size=16x16:rate=30,geq=lum=60+40*mod(N\\,4):cb=128:cr=128,scale=480:480[grey]'
    const greys = `testsrc2=size=1920x1080:rate=30:duration=30[film];${grey};[film][grey]overlay=720:300:shortest=1`
    const film = make('greys.mp4', greys, '-pix_fmt', 'yuv420p', '-preset', 'veryfast', '-g', '30')
    const display = await startDisplay('1440x900')
    const counts = { 1: [], 5: [] }
    for (let turn = 0; turn < 3; turn++)
      for (const layers of [1, 5]) {
        const program = await startProgram(driver, [], display.env)
        const films = media_id =>
          Array.from({ length: layers }, (_, at) =>
            clip(`film ${at}`, 'media', 'media', at + 1, 0, 900, {
              source_offset: 0,
              source_span: 30,
              params: { media_id },
            }),
          )
        const id = await project(program, media => ({ ...scene(films(media), 900), width: 1920, height: 1080 }), film)
        const [x, y] = await opened(program, id)
        await program.ask({ do: 'key', keys: 'space' })
        await sleep(4000)
        counts[layers].push(picturesShown({ folder, display: display.env.DISPLAY, x, y, seconds: 12 }))
        program.stop()
      }
    const [one, five] = [middle(counts[1]), middle(counts[5])]
    console.log(`pictures a second: ${one.toFixed(1)} of one film, ${five.toFixed(1)} of five over one another`)
    console.log(`ratio ${(five / one).toFixed(2)}, at least 0.95 is wanted`)
    display.stop()
  },

  async cuts() {
    const busy = Array.from({ length: Number(process.env.BUSY ?? 0) }, () =>
      spawn(process.execPath, ['-e', 'for (;;);'], { stdio: 'ignore' }),
    )
    const display = await startDisplay('1440x900')
    const card = await startCard(folder)
    const program = await startProgram(driver, [], { ...display.env, PULSE_SERVER: card.server })
    const names = process.env.CASES?.split(',')
    const cores = {}
    const tell = (name, { rows: _, ...told }) => {
      cores[name] = told.cores
      console.log(name.padEnd(24), JSON.stringify(told))
    }
    await playCuts({ folder, program, display: display.env.DISPLAY, card, scene, clip, opened, names, tell })
    const ratio = cores['one film'] / cores['a bare page']
    if (ratio) console.log(`one film takes ${ratio.toFixed(2)} of a bare page's cores, at most 1.3 is wanted`)
    program.stop()
    card.stop()
    display.stop()
    for (const one of busy) one.kill()
  },

  async sound() {
    const seconds = Number(process.env.SOUND_SECONDS ?? 60)
    const jumping = Number(process.env.JUMP_SECONDS ?? 0) // of jumping through the film beforehand
    const length = (seconds + 20) * fps
    const beep = `aevalsrc='if(between(mod(t,1),0.5,0.52),0.8*sin(6283*t),0)':s=48000:d=${seconds + 20}`
    const click = make('click.wav', beep)
    const display = await startDisplay('1440x900')
    const card = await startCard(folder)
    const program = await startProgram(driver, [], { ...display.env, PULSE_SERVER: card.server })
    const keyframes = Array.from({ length: seconds + 20 }, (_, second) => {
      const at = second * fps + fps / 2
      const key = (frame, value) => ({ frame, value, prop: 'opacity', bezier: [0, 0, 1, 1] })
      return [key(at - 1, 0), key(at, 1), key(at + 6, 1), key(at + 7, 0)]
    }).flat()
    const params = { color: '#FFFFFF', width: 100, height: 100, enterKind: '없음', exitKind: '없음' }
    const flash = clip('flash', 'anim-plugin', 'basic-shape', 1, 0, length, { keyframes, params })
    const sound = media_id =>
      clip('click', 'audio', 'audio', 0, 0, length, {
        source_offset: 0,
        source_span: seconds + 20,
        params: { media_id },
      })
    const id = await project(program, media => scene([sound(media), flash], length), click)
    const [x, y] = await opened(program, id)
    await program.ask({ do: 'key', keys: 'space' })
    for (const end = Date.now() + jumping * 1000; Date.now() < end; await sleep(100 + Math.random() * 300))
      await program.ask({
        do: 'key',
        keys: ['Right', 'Left', 'shift+Right', 'space', 'Home'][Math.floor(Math.random() * 5)],
      })
    // Stepping by a frame stops playback, so that it can start again from the beginning.
    if (jumping) for (const keys of ['Right', 'Home', 'space']) await program.ask({ do: 'key', keys })
    await sleep(3000)
    const apart = pictureAfterSound({ folder, display: display.env.DISPLAY, x, y, server: card.server, seconds })
    const load = readFileSync('/proc/loadavg', 'utf8').split(' ')[0]
    console.log(`picture after sound: ${Math.round(middle(apart))} ms in the middle of ${apart.length} flashes`)
    console.log(`within 40 ms: ${apart.filter(by => Math.abs(by) <= 40).length}; the machine's load is ${load}`)
    program.stop()
    card.stop()
    display.stop()
  },
}

// Returns how long each step takes, until the page has finished all work for it.
async function dragged([x, y]) {
  const lanes = document.querySelector('canvas[aria-label="클립"]')
  lanes.setPointerCapture = () => {}
  const fire = (type, clientX, buttons) =>
    lanes.dispatchEvent(new PointerEvent(type, { clientX, clientY: y, buttons, bubbles: true, pointerId: 1 }))
  const times = []
  fire('pointerdown', x, 1)
  for (let step = 1; step < 60; step++) {
    const begun = performance.now()
    fire('pointermove', x + step * 2, 1)
    await new Promise(done => setTimeout(done))
    times.push(performance.now() - begun)
    await new Promise(requestAnimationFrame)
  }
  fire('pointerup', x + 120, 0)
  return times
}

try {
  for (const part of parts.split(',')) await measures[part]()
} finally {
  execFileSync('rm', ['-r', folder])
}
