// Where the film stands, in frames, and playing it.
import { soon } from '../../kit/picture/canvas'
import { endOf } from './edits/length'
import { reel } from './reel.svelte'
import { sound } from './sound.svelte'

class Playhead {
  #frame = $state(0)
  playing = $state(false)
  speed = $state(1) // 1, or as fast as J and L ask for; below 0 backwards
  loop = $state(false)
  jumps = $state(0) // how often a seek took it elsewhere

  readonly frame = $derived(Math.max(0, Math.min(this.#frame, reel.shown.total_frames - 1)))
  readonly seconds = $derived(this.frame / reel.shown.fps)
  // What is played: the chosen range, or all.
  readonly range = $derived.by((): [number, number] => {
    const { range, total_frames } = reel.shown
    return range ? [range[0], Math.min(range[1], total_frames)] : [0, total_frames]
  })

  // Between frames, for whoever draws while it plays: what is to be seen so many ms later.
  #exact = 0
  moment = (later = 0) => {
    if (!this.playing) return { frame: this.frame, speed: 0 }
    const [from, to] = this.range
    const at = this.#exact + (later / 1000) * reel.shown.fps * this.speed
    const frame = this.loop && at >= to ? at - (to - from) : at
    return { frame: Math.max(from, Math.min(frame, to - 1e-3)), speed: this.speed }
  }

  seek = (frame: number) => {
    this.#frame = this.#exact = Math.max(0, Math.min(Math.round(frame), reel.shown.total_frames - 1))
    this.jumps++
    if (this.playing) this.#begin()
  }
  step = (by: number) => {
    this.pause()
    this.seek(this.frame + by)
  }
  play(speed = 1) {
    const [from, to] = this.range
    if (speed > 0 ? this.frame >= to - 1 : this.frame <= from) this.#frame = speed > 0 ? from : to - 1
    this.speed = speed
    this.playing = true
    this.#begin()
  }
  pause = () => {
    if (!this.playing) return
    this.playing = false
    this.#frame = Math.floor(this.#exact)
    sound.stop(this.seconds)
  }
  toggle = () => (this.playing ? this.pause() : this.play())

  #start = { time: 0, frame: 0 }
  #begin() {
    const { fps } = reel.shown
    this.#start = { time: performance.now(), frame: (this.#exact = this.frame) }
    sound.play({
      at: this.frame / fps,
      rate: this.speed,
      from: this.range[0] / fps,
      to: this.range[1] / fps,
      looped: this.loop,
    })
  }
  // While the page is open: the sound leads, and without one the page's own clock.
  follow = () => {
    if (!this.playing) return
    let stop = () => {}
    const step = () => {
      const { fps } = reel.shown
      const [from, to] = this.range
      const heard = sound.position()
      const at =
        heard === null
          ? this.#start.frame + ((performance.now() - this.#start.time) / 1000) * fps * this.speed
          : heard * fps
      if (heard === null && (at >= to || at < from)) {
        if (!this.loop) {
          this.#exact = at >= to ? to - 1 : from
          return this.pause()
        }
        this.#exact = this.#frame = at >= to ? from : to - 1
        this.#begin()
      } else {
        this.#exact = Math.max(from, Math.min(at, to - 1e-3))
        this.#frame = Math.floor(this.#exact)
        if (heard !== null && sound.ended) return this.pause()
      }
      stop = soon(step)
    }
    stop = soon(step)
    return () => stop()
  }
}
export const playhead = new Playhead()

// Another film begins at its start; the same one stands where it was left.
export function openFilm(id: string): Promise<void> {
  if (reel.id !== id) playhead.seek(0)
  return reel.open(id)
}

// Where new clips go: where it stands, but on the last picture behind that.
export function here(): number {
  const end = endOf(reel.scene)
  return end && playhead.frame === end - 1 ? end : playhead.frame
}
