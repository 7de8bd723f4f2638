// Plays the film's sound in pieces of half a second, a little ahead of the picture.
import { untrack } from 'svelte'
import { call } from '../../native/native'
import { film } from '../film.svelte'
import { player } from './player.svelte'
import { Pref } from '../../kit/prefs.svelte'
import { secondsOf } from '../document/time'

const rate = 48000
const chunk = 0.5
const ahead = 1.1
// The web view doesn't report the delay of its sound output. This was measured against the picture in the window.
const onItsWay = 0.08

// Returns the next piece to play: up to half a second, cut at the end of the range. Then it continues from the start.
export function stretch(at: number, [from, to]: [number, number]): { start: number; length: number; next: number } {
  const start = at >= to - 1e-3 || at < from ? from : at
  const length = Math.min(chunk, to - start)
  return { start, length, next: start + length >= to - 1e-3 ? from : start + length }
}

// The clock of a new context first runs fast to fill its buffers, and then stops for a moment. Sound that starts before
// it is steady would be at the wrong time.
async function steady(context: AudioContext) {
  await context.resume()
  for (let tries = 0; tries < 40; tries++) {
    const [clock, heard] = [performance.now(), context.currentTime]
    await new Promise(done => setTimeout(done, 100))
    const passed = (performance.now() - clock) / 1000
    if (Math.abs(context.currentTime - heard - passed) < 0.03) return
  }
}

// Returns the shortest difference between two times in a loop.
export const around = (apart: number, period: number): number => apart - Math.round(apart / period) * period

class Sound {
  muted = new Pref('muted', false)
  levels = $state.raw<[number, number]>([0, 0])
  // The only layer that is heard, as long as it exists.
  #alone = $state<string | null>(null)
  readonly alone = $derived(this.#alone ? (film.layer(this.#alone) ?? null) : null)
  listen = (layer: string | null) => void (this.#alone = layer)
  heard = $state(false) // whether the film has any sound

  #context: AudioContext | null = null
  #opening: Promise<AudioContext | null> | null = null
  #steady: Promise<void> | null = null
  #out: GainNode | null = null
  #meters: AnalyserNode[] = []
  #run = 0
  #playing: { end: number; source: AudioBufferSourceNode }[] = []
  // Differences between the film's time in the picture and the context's clock, measured over the last two seconds.
  // Their median is used, because some pictures are late.
  #leads: number[] = []

  // Starts again after a seek or an edit, and when the range or layer changes.
  follow = () => {
    void [film.revision, player.jumps, player.bounds, this.muted.value, this.alone?.id]
    const { playing } = player
    // Reads the playhead only once, because the sound must not start again with every frame.
    untrack(() => {
      this.#stop()
      if (playing && !this.muted.value && player.frames) this.#start()
      // Opening the sound output takes a second, so it is done before the user starts playing.
      else if (navigator.userActivation?.hasBeenActive && film.project.media?.some(({ kind }) => kind !== 'image'))
        this.#open()
    })
  }

  // Returns nothing if the sound server doesn't answer: the page would stand still until it does.
  #open = () => (this.#opening ??= this.#create())
  async #create(): Promise<AudioContext | null> {
    if (!(await call('sound_output_answers'))) {
      this.#opening = null
      return null
    }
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
    this.#steady = steady(context)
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
    const { fps } = film.project
    const bounds: [number, number] = player.bounds
      ? [secondsOf(player.bounds[0], fps), secondsOf(player.bounds[1], fps)]
      : [0, secondsOf(player.frames, fps)]
    const period = bounds[1] - bounds[0]
    const read = async (start: number) => {
      const bytes = await call('stage_audio', {
        revision: film.revision,
        start: Math.round(start * rate),
        solo: this.alone?.id ?? null,
      }).catch(() => null)
      return run === this.#run && bytes?.byteLength ? bytes : null
    }
    const still = player.shown
    // Films without sound don't open the sound output.
    this.heard = !!(await read(player.seconds))
    if (!this.heard) return
    const context = await this.#open()
    if (!context) return
    await Promise.all([context.resume(), this.#steady])
    // The picture's time is only known once it moves.
    for (let tries = 0; tries < 30 && player.shown === still; tries++) await new Promise(done => setTimeout(done, 10))
    if (run !== this.#run) return
    this.#leads = []
    this.#measure(run, period)

    let position = player.seconds
    let at: number | null = null
    for (;;) {
      while (at !== null && at - context.currentTime > ahead && run === this.#run)
        await new Promise(done => setTimeout(done, 100))
      const { start, length, next } = stretch(position, bounds)
      const bytes = await read(start)
      if (!bytes) return
      // Each piece follows the previous one, unless the picture has drifted away. Late pieces are cut.
      const due = start - this.#lead() - onItsWay
      if (at === null) at = due
      else if (Math.abs(around(due - at, period)) > 0.012) at += around(due - at, period)
      const late = Math.max(0, context.currentTime + 0.01 - at)
      if (late < length) this.#play(context, bytes, at + late, late, length - late)
      at += length
      position = next
    }
  }

  #play(context: AudioContext, bytes: ArrayBuffer, at: number, from: number, length: number) {
    const source = context.createBufferSource()
    source.buffer = this.#buffer(context, bytes)
    source.connect(this.#out!)
    source.start(at, from, length)
    this.#playing = [...this.#playing.filter(item => item.end > context.currentTime), { end: at + length, source }]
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

  #lead = () => this.#leads.toSorted((a, b) => a - b)[this.#leads.length >> 1]!

  // Updates the level meters, and measures the picture's time against the context's clock.
  #measure(run: number, period: number) {
    if (run !== this.#run || !this.#context) return
    const now = this.#context.currentTime
    const { fps } = film.project
    const lead = secondsOf(player.shown + 0.5, fps) - now
    const [first = lead] = this.#leads
    this.#leads = [...this.#leads.slice(-39), first + around(lead - first, period)]
    const peak = (meter: AnalyserNode) => {
      const wave = new Float32Array(meter.fftSize)
      meter.getFloatTimeDomainData(wave)
      return wave.reduce((most, value) => Math.max(most, Math.abs(value)), 0)
    }
    // The left end of the meter is -48 dB.
    const level = (peak: number, old: number) =>
      Math.max(peak > 0.004 ? 1 + (20 * Math.log10(peak)) / 48 : 0, old - 0.06)
    this.levels = [level(peak(this.#meters[0]!), this.levels[0]), level(peak(this.#meters[1]!), this.levels[1])]
    setTimeout(() => this.#measure(run, period), 50)
  }
}
export const sound = new Sound()
