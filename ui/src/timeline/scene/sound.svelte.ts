// The sound of the open film. The program plays it. The page decides what and where, and follows the program's clock.
import { Pref } from '../../kit/prefs.svelte'
import { call, closeChannel, openChannel } from '../../native/native'
import { reel } from './reel.svelte'
import { soundPlan, type Plan } from './soundplan'
import { Turns } from './turns'

interface Tick {
  epoch: number
  played: number // seconds since the transport began
  rate: number // 0 while nothing moves
  at: number // when that is heard, in ms of the engine's clock
  now: number
  ended: boolean
  peak: [number | null, number | null]
  pending: number
  native: boolean
}
interface Transport {
  at: number
  rate: number
  from: number
  to: number
  looped: boolean
}

const latest = 80 // ms; the same limit as in the engine

class Sound {
  muted = new Pref('cut-muted', false)
  levels = $state.raw<[number, number]>([0, 0])
  pending = $state(0) // sounds that are still being read
  failed = $state(0) // sounds that can't be read
  fault = $state<string | null>(null)
  ended = false

  #channel: { channel: number } | null = null
  #native = false // whether the program has a working sound device
  #tick: Tick | null = null
  #apart = Infinity // difference between the page's clock and the engine's
  #reported = -Infinity
  #transport: Transport | null = null
  #asked = 0 // when playback was requested
  #takes = 40 // ms from the request until the first sound is heard
  // Numbers start at the current time, so that a reloaded page has higher ones than before.
  #epoch = Date.now()
  #serial = Date.now()

  async open() {
    if (this.#channel) closeChannel(this.#channel)
    this.#channel = openChannel((tick: Tick | string) =>
      this.#heard(typeof tick === 'string' ? (JSON.parse(tick) as Tick) : tick),
    )
    try {
      const { native, reason } = await call('editor_audio_open', { onTick: this.#channel })
      this.#native = native
      this.fault = native ? null : reason
      await call('editor_audio_volume', { volume: this.muted.value ? 0 : 1 })
    } catch (failure) {
      this.#native = false
      this.fault = (failure as Error).message
    }
  }
  close = () => {
    if (this.#channel) closeChannel(this.#channel)
    this.#channel = null
    this.#native = false
    call('editor_audio_close').catch(() => {})
  }

  #heard(tick: Tick) {
    const now = performance.now()
    this.#apart = Math.min(this.#apart, now - tick.now)
    if (tick.rate && now - this.#reported > 5000) this.#report(now - tick.now - this.#apart)
    this.#tick = tick
    this.#native = tick.native
    this.ended = tick.epoch === this.#epoch && tick.ended
    if (this.#asked && tick.epoch === this.#epoch && tick.at) {
      this.#takes = tick.at + this.#apart - tick.played * 1000 - this.#asked
      this.#asked = 0
    }
    // The left end of the meter is -48 dB.
    const level = (peak: number | null) => (peak && peak > 0.004 ? Math.min(1, 1 + (20 * Math.log10(peak)) / 48) : 0)
    this.#heardLevels = [level(tick.peak[0]), level(tick.peak[1])]
    if (!tick.rate) this.showLevels()
    if (this.pending && !tick.pending) void this.#count()
    this.pending = tick.pending
  }

  // During playback the meter changes together with the playhead.
  #heardLevels: [number, number] = [0, 0]
  showLevels() {
    if (this.#heardLevels.join() !== this.levels.join()) this.levels = this.#heardLevels
  }

  // Adds the delay to the engine's statistics, to help find out why pictures and sound don't match.
  #report(late: number) {
    this.#reported = performance.now()
    call('editor_audio_report', { report: { tick_late_ms: Math.round(late * 10) / 10 } }).catch(() => {})
  }
  async #count() {
    const { failed_sounds = 0 } = (await call('editor_audio_stats').catch(() => ({}))) as { failed_sounds?: number }
    this.failed = failed_sounds
  }

  // ---- What plays

  #send = new Turns((transport: Transport & { epoch: number; playing: boolean }) =>
    call('editor_audio_transport', { transport }),
  )
  // Milliseconds until playback that starts now is heard. The playhead doesn't wait any longer: late sound joins in where
  // the playhead is by then.
  get delay() {
    return this.#native ? Math.max(0, Math.min(this.#takes, latest)) : 0
  }
  play(transport: Transport) {
    this.#transport = transport
    this.#asked = performance.now()
    this.ended = false
    const go = () => void this.#send.put({ ...transport, epoch: ++this.#epoch, playing: true }).catch(() => {})
    if (this.#native) return go()
    // The device may be available again.
    if (this.#channel) void this.open().then(() => this.#native && this.#transport === transport && go())
  }
  stop(at: number) {
    const last = this.#transport
    this.#transport = null
    this.ended = false
    if (last && this.#native) void this.#send.put({ ...last, at, epoch: ++this.#epoch, playing: false }).catch(() => {})
  }
  // Returns the second of the film that is heard in `later` ms, or null if nothing moves yet.
  position(later: number): number | null {
    const [tick, transport] = [this.#tick, this.#transport]
    if (!this.#native || !tick || !transport || tick.epoch !== this.#epoch || !tick.at) return null
    const { at, from, to, looped } = transport
    const since = tick.rate ? (performance.now() + later - this.#apart - tick.at) / 1000 : 0
    const gone = tick.played + tick.rate * since
    const now = at + (tick.rate < 0 ? Math.min(0, gone) : Math.max(0, gone)) // doesn't move before the first sound
    const length = to - from
    return looped && length > 0 ? from + ((((now - from) % length) + length) % length) : now
  }

  // ---- The sounds of the film

  #known = new Set<string>() // keys of the sounds with changed speeds that the engine already has
  #plan = new Turns(async ({ voices, warps }: Plan) => {
    const some = (names: string[]) => Object.fromEntries(names.map(name => [name, warps[name]!]))
    const send = (names: string[]) =>
      call('editor_audio_plan', { plan: { serial: ++this.#serial, voices, warps: some(names) } })
    const names = Object.keys(warps)
    const { missing } = await send(names.filter(name => !this.#known.has(name)))
    if (missing.length) await send([...new Set<string>(missing)].filter(name => name in warps))
    names.forEach(name => this.#known.add(name))
  })
  // Runs while the page is open. Sends changes after a short delay.
  follow = () => {
    const [scene, media] = [reel.shown, reel.known]
    if (!media.size) return
    const timer = setTimeout(() => {
      void this.#plan.put(soundPlan(scene, reel.mediaOf)).catch(failure => (this.fault = (failure as Error).message))
    }, 50)
    return () => clearTimeout(timer)
  }
  loudness = () => {
    call('editor_audio_volume', { volume: this.muted.value ? 0 : 1 }).catch(() => {})
  }
}
export const sound = new Sound()
