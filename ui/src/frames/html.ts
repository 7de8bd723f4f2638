// Runs within the frame of one component, and is served as /stage/html.js. The frame has no origin, no network and no
// other way out than the port that its page hands to it.
import { Clock } from './clock'
import { drawParticles } from './particles'
import { type Anchors, type Draw, type Init, maxError, type Reply } from './protocol'

const scope = window as unknown as Record<string, unknown>
const shut = (name: string, value: unknown = undefined) => {
  delete scope[name]
  Object.defineProperty(window, name, { value, writable: false, configurable: false })
}
for (const name of [
  'webkit',
  'pageHost',
  'hear',
  'RTCPeerConnection',
  'webkitRTCPeerConnection',
  'RTCDataChannel',
  'RTCIceTransport',
  'RTCDtlsTransport',
])
  shut(name)

// What the script must not change under us.
const { setTimeout: wait, requestAnimationFrame: refresh, Function: Script, performance: real } = window
const realNow = real.now.bind(real)
const turns = new MessageChannel()
let settled: (() => void) | undefined
turns.port1.onmessage = () => settled?.()
const settle = () =>
  new Promise<void>(done => {
    settled = done
    turns.port2.postMessage(null)
  })

let failure: string | undefined
const fail = (reason: unknown) => {
  failure ??= String((reason as Error)?.message || reason).slice(0, maxError)
}
addEventListener('error', event => {
  if (event.message) fail(event.message)
})
addEventListener('unhandledrejection', event => fail(event.reason))
document.addEventListener('securitypolicyviolation', event =>
  fail(
    event.effectiveDirective.startsWith('script')
      ? '스크립트는 스크립트 칸에 써야 실행됩니다'
      : `컴포넌트는 네트워크를 쓸 수 없습니다: ${event.blockedURI}`,
  ),
)

// Loops and functions ask this. It looks at the clock each time while they are slow, and seldom while they are quick.
let until = 0,
  looked = 0,
  stride = 1,
  left = 1
let stopped = false // from then on every loop ends, also those around one that catches it
const begin = () => {
  until = realNow() + init.patience
  stopped = false
}
function goOn() {
  if (!stopped && --left) return
  const now = realNow()
  left = stride = now - looked < 2 ? Math.min(stride * 2, 1024) : 1
  looked = now
  stopped ||= now >= until
  if (stopped) throw new Error('스크립트가 끝나지 않습니다')
}

// ---- Time

const clock = new Clock(seekAnimations)
const firstDay = new Date(2000, 0, 1).getTime()

function takeTime() {
  const safely = (run: unknown, args: unknown[]) => () => {
    try {
      if (typeof run === 'function') run(...args)
    } catch (error) {
      fail(error)
    }
  }
  const cancel = (id?: unknown) => clock.cancel(Number(id))
  const frame = (run: FrameRequestCallback) => {
    const safe = run.length ? (time: number) => safely(run, [time])() : () => safely(run, [clock.now])()
    return clock.frame(safe)
  }
  shut('requestAnimationFrame', frame)
  shut('setTimeout', (run: unknown, ms: number, ...args: unknown[]) => clock.after(safely(run, args), ms, false))
  shut('setInterval', (run: unknown, ms: number, ...args: unknown[]) => clock.after(safely(run, args), ms, true))
  for (const name of ['cancelAnimationFrame', 'clearTimeout', 'clearInterval']) shut(name, cancel)
  real.now = () => clock.now
  const RealDate = Date
  shut(
    'Date',
    new Proxy(RealDate, {
      construct: (_, args) => (args.length ? Reflect.construct(RealDate, args) : new RealDate(firstDay + clock.now)),
      apply: () => new RealDate(firstDay + clock.now).toString(),
      get: (target, name) => (name === 'now' ? () => firstDay + clock.now : Reflect.get(target, name)),
    }),
  )
  let seed = 73
  Math.random = () => {
    seed = (seed + 0x6d2b79f5) | 0
    let mixed = Math.imul(seed ^ (seed >>> 15), 1 | seed)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296
  }
  // Text that becomes code would escape from `goOn`.
  const refuse = function () {
    throw new Error('글을 코드로 바꿀 수 없습니다')
  } // also with "new"
  shut('eval', refuse)
  for (const kind of [() => {}, async () => {}, function* () {}, async function* () {}]) {
    Object.defineProperty(Object.getPrototypeOf(kind), 'constructor', { value: refuse })
  }
  shut('Function', refuse)
}

// ---- Animations of style sheets, and those that scripts start

const started = new Map<Animation, number>()
let ended = false // one of them; events tell the script with the next refresh

function noteAnimations() {
  for (const animation of document.getAnimations()) {
    if (started.has(animation) || animation.playState !== 'running') continue
    started.set(animation, clock.now)
    animation.pause()
    animation.currentTime = 0
    const length = Number(animation.effect!.getComputedTiming().endTime) / Math.abs(animation.playbackRate)
    if (init.script && length < Infinity) clock.after(() => end(animation), length, false)
  }
}

function end(animation: Animation) {
  if (animation.playState !== 'paused') return
  animation.finish()
  ended = true
}

function seekAnimations() {
  for (const [animation, at] of started) {
    const target = (animation.effect as KeyframeEffect | null)?.target
    // Another time would begin it again, also when it was cancelled.
    if (animation.playState !== 'paused' || (target && !target.isConnected)) started.delete(animation)
    else animation.currentTime = (clock.now - at) * animation.playbackRate
  }
}

function seekDrawings() {
  for (const svg of document.querySelectorAll('svg')) {
    if (svg.ownerSVGElement) continue
    svg.pauseAnimations()
    svg.setCurrentTime(clock.now / 1000)
  }
}

// With whatever the script did.
async function catchUp() {
  await settle()
  if (ended)
    await new Promise(done => {
      refresh(done)
      wait(done, 50)
    })
  ended = false
  noteAnimations()
}

// ---- The page

const base = 'html, body { height: 100%; margin: 0; overflow: hidden } canvas[data-video] { object-fit: contain }'
const frozen = '*, *::before, *::after { animation: none !important; transition: none !important }'

let init: Init
const backdrop = document.createElement('style')

async function build(given: Init) {
  init = given
  begin()
  const style = (text: string, sheet = document.createElement('style')) => {
    sheet.textContent = text
    document.head.append(sheet)
  }
  style(base)
  style('', backdrop)
  style(init.css)
  if (init.still) style(frozen)
  document.body.innerHTML = init.html
  for (const video of document.querySelectorAll('video')) {
    const canvas = document.createElement('canvas')
    for (const { name, value } of video.attributes)
      if (!['src', 'autoplay', 'controls'].includes(name)) canvas.setAttribute(name, value)
    canvas.dataset.video = ''
    video.replaceWith(canvas)
  }
  takeTime()
  shut(init.question, goOn)
  noteAnimations()
  if (init.script && !init.still) {
    try {
      new Script(init.script)()
    } catch (error) {
      fail(error)
    }
  }
  await settle()
  noteAnimations()
  // Late fonts and pictures would miss the first frames.
  const ready = [...document.fonts].map(font => font.load()),
    pictures = [...document.images].map(image => image.decode())
  await Promise.race([Promise.allSettled([...ready, ...pictures]), new Promise(done => wait(done, 5000))])
}

function showVideo(picture: ImageData) {
  for (const canvas of document.querySelectorAll<HTMLCanvasElement>('canvas[data-video]')) {
    if (canvas.width !== picture.width || canvas.height !== picture.height)
      Object.assign(canvas, { width: picture.width, height: picture.height })
    canvas.getContext('2d')!.putImageData(picture, 0, 0)
  }
}

function measure(): Anchors {
  const found = new Map<string, [number, number] | null>()
  for (const element of document.querySelectorAll<HTMLElement>('[data-hc-anchor]')) {
    const box = element.getBoundingClientRect(),
      id = element.dataset.hcAnchor!
    found.set(id, found.has(id) ? null : [box.x + box.width / 2, box.y + box.height / 2])
  }
  return Object.fromEntries([...found].filter(([, point]) => point)) as Anchors
}

async function draw({ time, background, video, measure: measures }: Draw): Promise<Anchors | undefined> {
  begin()
  if (background) backdrop.textContent = `html { background: ${background} }`
  const to = time * 1000
  if (to !== clock.now || to === 0) {
    await clock.advance(to, catchUp)
    seekDrawings()
    for (const holder of document.querySelectorAll<HTMLElement>('[data-particles]'))
      drawParticles(holder, init.tracks, time)
  }
  if (video) showVideo(video)
  return measures ? measure() : undefined
}

// ---- The port

addEventListener(
  'message',
  event => {
    if (event.data !== 'html-port' || event.source !== parent) return
    event.stopImmediatePropagation()
    const port = event.ports[0]!
    const answer = (reply: Reply) => port.postMessage(reply)
    port.onmessage = async ({ data }: MessageEvent<{ init: Init } | Draw>) => {
      let anchors: Anchors | undefined
      try {
        if ('init' in data) await build(data.init)
        else anchors = await draw(data)
      } catch (error) {
        fail(error)
      }
      answer(failure === undefined ? { ok: true, anchors } : { error: failure })
    }
  },
  { once: true },
)
