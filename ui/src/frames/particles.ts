// Draws precomputed particles over an element. They repeat endlessly, except for those of a click.

const field = 512,
  particles = 64,
  rate = 60,
  length = 2 // of a track, in seconds
const phases = 4 // copies of a track that run at once, each starting a little later

export const kindOf = (name: string) =>
  name === 'click' ? 'sim_stars' : name.startsWith('sim_') ? name : `sim_${name}`

const canvases = new WeakMap<HTMLElement, HTMLCanvasElement>()

function canvasOf(holder: HTMLElement): HTMLCanvasElement {
  const known = canvases.get(holder)
  if (known?.isConnected) return known
  const canvas = document.createElement('canvas')
  canvas.style.cssText = 'position: absolute; inset: 0; width: 100%; height: 100%; pointer-events: none'
  if (getComputedStyle(holder).position === 'static') holder.style.position = 'relative'
  holder.append(canvas)
  canvases.set(holder, canvas)
  return canvas
}

export function drawParticles(holder: HTMLElement, tracks: Record<string, Float32Array>, time: number) {
  const name = holder.dataset.particles!,
    track = tracks[kindOf(name)]
  if (!track) return
  const canvas = canvasOf(holder),
    { offsetWidth: width, offsetHeight: height } = holder
  Object.assign(canvas, { width, height })
  const pen = canvas.getContext('2d')!
  pen.fillStyle = getComputedStyle(holder).color
  const once = name === 'click'
  for (let phase = 0; phase < (once ? 1 : phases); phase++) {
    const at = once ? time : (time + (phase * length) / phases) % length
    if (at >= length) continue
    const shown = once ? 1 : Math.min(1, at * 5, (length - at) * 5)
    drawMoment(pen, track, at, shown, width / field, height / field)
  }
}

function drawMoment(
  pen: CanvasRenderingContext2D,
  track: Float32Array,
  at: number,
  shown: number,
  across: number,
  down: number,
) {
  const moment = Math.floor(at * rate),
    share = at * rate - moment
  for (let i = 0; i < particles; i++) {
    const from = (moment * particles + i) * 4,
      to = from + particles * 4
    const value = (member: number) =>
      track[from + member]! * (1 - share) + (track[to + member] ?? track[from + member]!) * share
    pen.globalAlpha = Math.max(0, Math.min(1, value(3) * shown))
    pen.beginPath()
    pen.arc(value(0) * across, value(1) * down, Math.max(0.5, (value(2) * Math.max(across, down)) / 2), 0, Math.PI * 2)
    pen.fill()
  }
}
