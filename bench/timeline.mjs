// Measures the pages with a large film, 5,000 layers with 50,000 keys, in a real browser on the real program. Prints
// the frames per second while the timeline scrolls and zooms, and how long it takes until an edit is visible.
//   node bench/timeline.mjs build/release/app/driver/page-server
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { chromium } from 'playwright-core'
import { startProgram } from '../ui/tests/start.mjs'

const keys = (count, value, interp) => ({
  keys: Array.from({ length: count }, (_, index) => ({
    time: index * 1.7,
    value: value(index),
    interp: { type: interp },
  })),
})

// Most layers are hidden, since this measures the timeline and not the drawing.
export function largeFilm(count = 5000) {
  const layers = Array.from({ length: count }, (_, index) => ({
    id: `layer-${index}`,
    name: `레이어 ${index}`,
    kind: { type: 'shape', shape: 'rect' },
    range: { start: (index % 40) / 10, end: 6 + (index % 30) / 10 },
    locked: false,
    visible: index % 500 === 0,
    blend: 'normal',
    props: { 'size.width': 20, 'size.height': 20 },
    channels: { 'position.x': keys(5, at => (index * at) % 1900, 'linear'), opacity: keys(5, at => at / 5, 'smooth') },
  }))
  const size = { width: 1920, height: 1080 }
  return {
    format: 2,
    next_id: count,
    ...size,
    fps: { num: 30, den: 1 },
    background: '#000000ff',
    scenes: [{ id: 'scene', name: '장면', range: { start: 0, end: 10 }, artboard: 'board' }],
    artboards: [{ id: 'board', name: '그림판', ...size, layers }],
  }
}

const median = list => [...list].sort((a, b) => a - b)[list.length >> 1]

export async function measure(page) {
  await page.getByRole('treeitem', { name: '레이어 4999' }).waitFor()
  await page.waitForTimeout(1500)
  // Turns the wheel with every frame and records how long each took.
  const turn = options =>
    page.evaluate(async options => {
      const body = document.querySelector('[data-area="timeline"] .body')
      const { right, top } = body.getBoundingClientRect()
      const times = []
      let last = await new Promise(requestAnimationFrame)
      for (let at = 0; at < 150; at++) {
        const deltaY = options.back && at % 60 >= 30 ? -options.deltaY : options.deltaY
        body.dispatchEvent(
          new WheelEvent('wheel', {
            deltaY,
            ctrlKey: !!options.ctrlKey,
            clientX: right - 300,
            clientY: top + 40,
            bubbles: true,
            cancelable: true,
          }),
        )
        const now = await new Promise(requestAnimationFrame)
        times.push(now - last)
        last = now
      }
      return times
    }, options)
  const rate = times => Math.round((1000 * times.length) / times.reduce((sum, time) => sum + time, 0))
  const scroll = rate(await turn({ deltaY: 90 }))
  const zoom = rate(await turn({ deltaY: -60, ctrlKey: true, back: true }))

  // Measures from the click on a lock until the next frame is visible.
  const edits = []
  for (let at = 0; at < 21; at++) {
    edits.push(
      await page.evaluate(async () => {
        const row = document.querySelectorAll('[role="treeitem"]')[3]
        const lock = row.querySelector('.st')
        const before = lock.getAttribute('aria-label')
        const start = performance.now()
        lock.click()
        await new Promise(done => {
          const watch = new MutationObserver(() => {
            if (lock.getAttribute('aria-label') !== before) {
              watch.disconnect()
              done()
            }
          })
          watch.observe(row, { subtree: true, attributes: true, childList: true })
        })
        const shown = performance.now() - start
        await new Promise(done => setTimeout(done, 250))
        return shown
      }),
    )
  }
  return { scroll, zoom, edit: median(edits), slowest: Math.max(...edits.slice(1)) }
}

async function main() {
  const program = await startProgram(process.argv[2])
  const address = await program.line()
  const folder = join(program.data, 'stage-projects')
  mkdirSync(folder, { recursive: true })
  writeFileSync(join(folder, 'large.stage.json'), JSON.stringify(largeFilm()))
  const tool = (name, args = {}) => program.ask({ do: 'call', name: 'stage_document', args: { name, args } })
  const { revision } = await tool('stage_summary')
  await tool('stage_open', { path: 'large.stage.json', base_revision: revision, discard: true })
  const browser = await chromium.launch({
    executablePath: process.env.CHROMIUM ?? '/usr/bin/chromium',
    args: ['--no-sandbox'],
  })
  try {
    const page = await browser.newPage({ viewport: { width: 1440, height: 900 } })
    await page.goto(new URL('/editor', address).href)
    const { scroll, zoom, edit, slowest } = await measure(page)
    console.log(
      `scrolling ${scroll} frames a second, zooming ${zoom}, an edit shows after ${edit.toFixed(1)} ms (slowest ${slowest.toFixed(1)})`,
    )
  } finally {
    await browser.close()
    program.stop()
  }
}
if (import.meta.url === pathToFileURL(process.argv[1]).href) await main()
