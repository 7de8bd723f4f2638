// Runs in the frame of a component. Served as /stage/html.js.
import { Clock } from './clock'
import { answerPage, begin, compile, fail, goOn, refresh, settle, shut, takeTime, wait, watchLines } from './inside'
import { drawParticles } from './particles'
import type { Anchors, ComponentDraw, Init } from './protocol'

const clock = new Clock(seekAnimations)

// ---- Animations that style sheets or scripts start

const started = new Map<Animation, number>()
let ended = false // whether one just ended; the script gets its event at the next refresh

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
    // Setting the time would restart an animation that has ended or was cancelled.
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

// Waits for pending promises and events, then looks for new animations.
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
  begin(init.patience)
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
  takeTime(clock)
  shut(init.question, goOn)
  noteAnimations()
  if (init.script && !init.still) {
    try {
      watchLines(init.script)
      compile(init.script)()
    } catch (error) {
      fail(error)
    }
  }
  await settle()
  noteAnimations()
  // Otherwise fonts and pictures that load late would be missing in the first frames.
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

async function draw({ time, background, video, measure: measures }: ComponentDraw): Promise<Anchors | undefined> {
  begin(init.patience)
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

answerPage<{ init: Init } | ComponentDraw>('컴포넌트는', async asked =>
  'init' in asked ? build(asked.init) : draw(asked),
)
