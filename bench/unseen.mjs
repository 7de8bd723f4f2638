// Compares the pictures per second of a hidden page and of a headless Chromium at 1920 x 1080. Both rotate the same
// card, in one run. Then compares five hidden windows with one, for each way to paint (bench/unseen.cpp).
// Usage: node bench/unseen.mjs build/release/app/driver/page-server build/release/bench/bench_unseen
import { execFileSync } from 'node:child_process'
import { chromium } from 'playwright-core'
import { startProgram } from '../ui/tests/start.mjs'

const [width, height, frames, seconds] = [1920, 1080, 90, 10]
const html = '<div id="card">3D</div>'
const css = `body { margin: 0; background: none } #card { position: absolute; left: 40%; top: 30%; width: 400px; height: 400px; background: #48fc;
  font: 200px sans-serif; color: #fc6; animation: turn 3s linear infinite } @keyframes turn { to { transform: perspective(800px) rotateY(360deg) } }`

async function unseen() {
  const program = await startProgram(process.argv[2], [], { WEBKIT_DISABLE_SANDBOX_THIS_IS_DANGEROUS: '1' })
  try {
    const address = await program.line()
    const key = (await (await fetch(address)).text()).match(/key: '([^']+)'/)[1]
    const call = (name, args) =>
      fetch(new URL(`/ipc/${name}`, address), { method: 'POST', headers: { 'x-key': key }, body: JSON.stringify(args) })
    const id = 'a'.repeat(32)
    const source = {
      name: 'card',
      html,
      css,
      script: '',
      video: null,
      width,
      height,
      fps: { num: 30, den: 1 },
      frames: 9000,
    }
    const drawing = call('stage_html_render', { id, source, progress: { channel: 1 } })
    let begun = 0,
      first = 0,
      last = 0
    while (!begun || performance.now() - begun < seconds * 1000) {
      for (const { payload } of await program.ask({ do: 'events', wait: 1 })) {
        begun ||= performance.now()
        first ||= payload
        last = payload
      }
    }
    const rate = (last - first) / ((performance.now() - begun) / 1000)
    await call('stage_html_cancel', { id })
    await drawing
    return rate
  } finally {
    program.stop()
  }
}

async function photographed(options) {
  const browser = await chromium.launch({
    executablePath: process.env.CHROMIUM ?? '/usr/bin/chromium',
    args: ['--no-sandbox'],
  })
  const page = await browser.newPage({ viewport: { width, height } })
  await page.setContent(`<style>${css}</style>${html}`)
  const begun = performance.now()
  let count = 0
  for (; count < frames && performance.now() - begun < seconds * 1000; count++) {
    await page.evaluate(
      time => {
        for (const each of document.getAnimations()) {
          each.pause()
          each.currentTime = time
        }
      },
      (count * 1000) / 30,
    )
    await page.screenshot(options)
  }
  const rate = count / ((performance.now() - begun) / 1000)
  await browser.close()
  return rate
}

const [clear, opaque] = [await photographed({ omitBackground: true }), await photographed({ type: 'jpeg' })]
const rate = await unseen()
console.log(`unseen page: ${rate.toFixed(1)} transparent frames a second`)
console.log(`Chromium, photographed: ${clear.toFixed(1)} transparent PNG, ${opaque.toFixed(1)} opaque JPEG`)
console.log(
  `that is ${(rate / clear).toFixed(1)} times as many frames, ${(rate / opaque).toFixed(1)} times those without alpha`,
)
execFileSync(process.argv[3], { stdio: 'inherit' })
