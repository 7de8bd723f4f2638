// Measures the lanes of cut films with thousands of visible clips, compared with a film of 20: one step of a drag, and
// one letter typed into a title, each until the page has finished its work.
//   node bench/lanes.mjs build/release/app/driver/page-server [5000]
import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { chromium } from 'playwright-core'
import { startProgram } from '../ui/tests/start.mjs'

const [, , server, most = '5000'] = process.argv
const middle = list => [...list].sort((a, b) => a - b)[list.length >> 1]
const length = 20 // frames per clip

// Films with their sounds, and a title above every second one.
function clipsOf(count, media_id) {
  const clip = (name, kind, module_id, layer, place, long, more) => ({
    id: `${name} ${place}`,
    label: name,
    module_id,
    kind,
    layer,
    start_frame: place * length,
    end_frame: (place + long) * length,
    muted: false,
    force_wireframe: false,
    gizmo_bounds: null,
    transform: null,
    keyframes: [],
    ...more,
  })
  const pairs = Array.from({ length: count / 5 }, (_, pair) =>
    [2 * pair, 2 * pair + 1].flatMap(place => {
      const both = { link_id: `pair ${place}`, source_offset: 1, source_span: length / 30, params: { media_id } }
      const pictures = clip('film', 'media', 'media', 1, place, 1, both)
      const title = clip('글', 'anim-plugin', 'basic-text', 4, place, 1, { params: { text: `제목 ${place}` } })
      return [pictures, clip('sound', 'audio', 'audio', 0, place, 1, both), ...(place % 2 ? [] : [title])]
    }),
  )
  // The dragged clip is above them, and wide enough to be held by its centre.
  const held = clip('글', 'anim-plugin', 'basic-text', 5, count * 0.15, count * 0.1, { params: { text: '제목' } })
  return [...pairs.flat(), held]
}
const film = (id, tracks) => ({
  version: 1,
  job_id: id,
  title: `${tracks.length}`,
  aspect_ratio: '16:9',
  width: 960,
  height: 540,
  fps: 30,
  total_frames: Math.max(1, ...tracks.map(({ end_frame }) => end_frame)),
  background_color: '#000000',
  accent_color: '#E11D48',
  half_open: true,
  screens: [],
  tracks,
})

// In the page
const step = async act => {
  const begun = performance.now()
  act()
  await new Promise(done => setTimeout(done))
  await new Promise(done => requestAnimationFrame(() => setTimeout(done)))
  return performance.now() - begun
}
const dragged = `async ([x, y]) => {
  const step = ${step}
  const lanes = document.querySelector('canvas[aria-label="클립"]')
  lanes.setPointerCapture = () => {}
  const fire = (type, clientX, buttons) =>
    lanes.dispatchEvent(new PointerEvent(type, { clientX, clientY: y, buttons, bubbles: true, pointerId: 1 }))
  const times = []
  fire('pointerdown', x, 1)
  for (let at = 1; at < 40; at++) times.push(await step(() => fire('pointermove', x + at * 2, 1)))
  fire('pointerup', x + 80, 0)
  return times
}`
const typed = `async () => {
  const step = ${step}
  const field = document.querySelector('[data-words]')
  const times = []
  for (let at = 1; at < 40; at++)
    times.push(await step(() => {
      field.value = '가나다라마바사'.slice(0, 1 + (at % 7))
      field.dispatchEvent(new Event('input', { bubbles: true }))
    }))
  field.dispatchEvent(new Event('blur'))
  return times
}`

const folder = mkdtempSync(join(tmpdir(), 'lanes-'))
const recording = join(folder, 'film.mp4')
const made = ['-f', 'lavfi', '-i', 'testsrc2=size=320x180:rate=30:duration=4', '-f', 'lavfi', '-i', 'sine=duration=4']
execFileSync('ffmpeg', ['-v', 'error', ...made, '-pix_fmt', 'yuv420p', recording])
const program = await startProgram(server)
const address = await program.line()
const browser = await chromium.launch({
  executablePath: process.env.CHROMIUM ?? '/usr/bin/chromium',
  args: ['--no-sandbox'],
})
const page = await browser.newPage({ viewport: { width: 1440, height: 900 } })
page.setDefaultTimeout(15000)
const counts = [20, Number(most)]
const times = { drag: { [counts[0]]: [], [counts[1]]: [] }, letter: { [counts[0]]: [], [counts[1]]: [] } }
try {
  for (let run = 0; run < 3; run++)
    for (const count of counts) {
      const ask = (name, args) => program.ask({ do: 'call', name, args })
      const id = await ask('editor_project_create', { spec: film('', []) })
      const [media] = await ask('editor_media_import', { projectId: id, paths: [recording] })
      await ask('editor_project_save', { id, spec: film(id, clipsOf(count, media.id)), manual: true })
      await page.goto(new URL(`/editor?project=${id}`, address).href)
      const lanes = page.locator('canvas[aria-label="클립"]')
      await lanes.waitFor()
      await sleep(4000)
      const { x, y, width } = await lanes.boundingBox()
      const whole = 2 * length * (count / 5) * 1.04 + 30
      const at = [x + ((2 * length * Math.floor(count / 10) + length / 2) / whole) * width, y + 17] // a title in the middle
      times.drag[count].push(...(await page.evaluate(`(${dragged})(${JSON.stringify(at)})`)))
      await page.keyboard.press('Control+z')
      await page.mouse.click(...at)
      await page.locator('[data-words]').first().waitFor()
      times.letter[count].push(...(await page.evaluate(`(${typed})()`)))
    }
  for (const [name, told] of [
    ['drag', "a drag's step"],
    ['letter', 'a typed letter'],
  ]) {
    const [few, many] = counts.map(count => middle(times[name][count]))
    console.log(
      `${told}: ${few.toFixed(1)} ms among 20 clips, ${many.toFixed(1)} ms among ${counts[1]}; 33 ms is wanted`,
    )
  }
} finally {
  await browser.close()
  program.stop()
  rmSync(folder, { recursive: true })
}
