// The film's sound while it plays: half a second at a time, a little ahead of the picture.
import { call } from '../native/native'
import { film } from './film.svelte'
import { player } from './player.svelte'
import { Pref } from './prefs.svelte'
import { secondsOf } from './time'

const rate = 48000
const chunk = 0.5
const ahead = 1.1

// The next stretch to hear: up to half a second, cut at the end of what plays, then on from its start.
export function stretch(at: number, [from, to]: [number, number]): { start: number; length: number; next: number } {
  const start = at >= to - 1e-3 || at < from ? from : at
  const length = Math.min(chunk, to - start)
  return { start, length, next: start + length >= to - 1e-3 ? from : start + length }
}

class Sound {
  muted = new Pref('muted', false)
  levels = $state.raw<[number, number]>([0, 0])
  heard = $state(false)  // whether the film has any sound

  #context: AudioContext | null = null
  #out: GainNode | null = null
  #meters: AnalyserNode[] = []
  #run = 0
  #playing: { at: number; film: number; source: AudioBufferSourceNode }[] = []
  #late = 0  // by how much the picture is behind what is heard

  // Starts anew after a seek, an edit, and when what plays changes.
  follow = () => {
    void [film.revision, player.jumps, player.bounds, this.muted.value]
    const { playing } = player
    this.#stop()
    if (playing && !this.muted.value && player.frames) this.#start()
  }

  #open(): AudioContext {
    if (this.#context) return this.#context
    const context = new AudioContext({ sampleRate: rate, latencyHint: 'interactive' })
    this.#out = context.createGain()
    const sides = context.createChannelSplitter(2)
    this.#out.connect(context.destination)
    this.#out.connect(sides)
    this.#meters = [0, 1].map(side => {
      const meter = context.createAnalyser()
      meter.fftSize = 1024
      sides.connect(meter, side)
      return meter
    })
    return (this.#context = context)
  }

  #stop() {
    this.#run++
    for (const { source } of this.#playing) source.stop()
    this.#playing = []
    this.levels = [0, 0]
  }

  async #start() {
    const run = this.#run
    let context: AudioContext | null = null
    const { fps } = film.project
    const bounds: [number, number] = player.bounds ? [secondsOf(player.bounds[0], fps), secondsOf(player.bounds[1], fps)] : [0, secondsOf(player.frames, fps)]
    let position = player.seconds
    let at = 0
    this.#late = 0
    while (run === this.#run) {
      if (context && at - context.currentTime > ahead) {
        await new Promise(done => setTimeout(done, 100))
        continue
      }
      const { start, length, next } = stretch(position, bounds)
      const bytes = await call<ArrayBuffer>('stage_audio', { revision: film.revision, start: Math.round(start * rate) }).catch(() => null)
      if (run !== this.#run) return
      this.heard = !!bytes?.byteLength
      if (!bytes?.byteLength) return
      // A film without sound needs no sound card.
      if (!context) {
        context = this.#open()
        await context.resume()
        if (run !== this.#run) return
        this.#measure(run)
      }
      // The first one begins where the picture has got to meanwhile.
      const first = at === 0
      const skipped = first ? Math.max(0, Math.min(length - 0.01, player.seconds - start)) : 0
      if (first) at = context.currentTime + 0.02
      else if (Math.abs(this.#late) > 0.04) at = Math.max(context.currentTime, at + this.#late), (this.#late = 0)
      const source = context.createBufferSource()
      source.buffer = this.#buffer(context, bytes)
      source.connect(this.#out!)
      source.start(at, skipped, length - skipped)
      const { currentTime } = context
      this.#playing = [...this.#playing.filter(item => item.at > currentTime - 2), { at, film: start + skipped, source }]
      at += length - skipped
      position = next
    }
  }

  #buffer(context: AudioContext, bytes: ArrayBuffer): AudioBuffer {
    const samples = new Float32Array(bytes)
    const buffer = context.createBuffer(2, samples.length / 2, rate)
    const [left, right] = [buffer.getChannelData(0), buffer.getChannelData(1)]
    for (let index = 0; index < left.length; index++) {
      left[index] = samples[2 * index]!
      right[index] = samples[2 * index + 1]!
    }
    return buffer
  }

  // Levels, and how far sound and picture are apart.
  #measure(run: number) {
    if (run !== this.#run || !this.#context) return
    const now = this.#context.currentTime
    const current = this.#playing.findLast(item => item.at <= now)
    if (current) {
      const apart = current.film + now - current.at - secondsOf(player.shown, film.project.fps)
      // A loop's jump isn't a drift.
      if (Math.abs(apart) < 0.4) this.#late += (apart - this.#late) * 0.2
      const peak = (meter: AnalyserNode) => {
        const wave = new Float32Array(meter.fftSize)
        meter.getFloatTimeDomainData(wave)
        return wave.reduce((most, value) => Math.max(most, Math.abs(value)), 0)
      }
      // -48 dB is the meter's left end.
      const shown = (peak: number, old: number) => Math.max(peak > 0.004 ? 1 + (20 * Math.log10(peak)) / 48 : 0, old - 0.06)
      this.levels = [shown(peak(this.#meters[0]!), this.levels[0]), shown(peak(this.#meters[1]!), this.levels[1])]
    }
    setTimeout(() => this.#measure(run), 50)
  }
}
export const sound = new Sound()
