// The playhead of the open film: its position in frames, and playback.
import type { Start } from '../../frames/player/protocol'
import type { PlayedMoment } from '../../frames/scene'
import { soon } from '../../kit/picture/canvas'
import { on } from '../../native/native'
import { endOf } from './edits/length'
import { seenEnd } from './edits/story'
import { reel } from './reel.svelte'
import { sound } from './sound.svelte'

const pressed = ['keydown', 'pointerdown']
const longestStill = 300 // ms without a new picture, or behind the sound, after which the playhead moves alone

class Playhead {
  #frame = $state(0)
  playing = $state(false)
  speed = $state(1) // changed by J and L; negative if the film plays backwards
  loop = $state(false)
  jumps = $state(0) // number of seeks so far

  readonly frame = $derived(Math.max(0, Math.min(this.#frame, reel.shown.total_frames - 1)))
  readonly seconds = $derived(this.frame / reel.shown.fps)
  // The frames that are played: the chosen range, or the whole film.
  readonly range = $derived.by((): [number, number] => {
    const { range, total_frames } = reel.shown
    return range ? [range[0], Math.min(range[1], total_frames)] : [0, total_frames]
  })

  // Returns what the picture has to show in `later` ms. Frames may be fractions.
  moment = (later: number): PlayedMoment => {
    if (!this.playing) return { frame: this.frame, speed: 0 }
    if (this.#start.time === Infinity) return { frame: this.frame, speed: 0 } // until its films are ready
    const [from, to] = this.#way()
    const at = this.#at(later)
    const frame = this.loop && at >= to ? this.range[0] + at - to : at
    return {
      frame: Math.max(from, Math.min(frame, to - 1e-3)),
      speed: this.speed,
      ...(this.loop && { loop: this.range }),
    }
  }

  seek = (frame: number) => {
    this.#frame = Math.max(0, Math.min(Math.round(frame), reel.shown.total_frames - 1))
    this.jumps++
    this.#drawn = null
    if (this.playing) this.#begin()
    else this.#start.time = Infinity
  }
  step = (by: number) => {
    this.pause()
    this.seek(this.frame + by)
  }
  play(speed = 1) {
    this.#frame = this.#drawn ?? this.#frame
    const [from, to] = this.range
    const ends = speed > 0 ? [to - 1, reel.shown.total_frames - 1] : [from, 0]
    if (ends.includes(this.frame)) this.#frame = speed > 0 ? from : to - 1
    this.speed = speed
    this.playing = true
    this.#begin()
  }
  // Stops at the frame that was drawn last.
  pause = () => {
    if (!this.playing) return
    this.playing = false
    this.#frame = this.#drawn ?? this.#frame
    sound.stop(this.seconds)
  }
  toggle = () => (this.playing ? this.pause() : this.play())

  // If playback begins outside the chosen range, it continues into the range, or to the end of the film.
  #start = { time: Infinity, frame: 0 } // `time` is Infinity until the films are ready
  #way(): [number, number] {
    const { frame } = this.#start
    const [from, to] = this.range
    if (this.speed > 0) return frame < to ? [Math.min(from, frame), to] : [to, reel.shown.total_frames]
    return frame >= from ? [from, Math.max(to, frame + 1)] : [0, from]
  }
  // Set by the viewer. Resolves when the films are ready to play from there.
  ready = async (_: Start) => {}
  async #begin() {
    const { fps } = reel.shown
    const { frame } = this
    const start = (this.#start = { time: Infinity, frame })
    this.#drawn = null
    if (this.speed === 1) {
      sound.stop(this.seconds)
      await this.ready({ frame, ...(this.loop && { loop: this.range }) })
      if (start !== this.#start || !this.playing) return
    }
    start.time = performance.now() + sound.delay
    const [from, to] = this.#way()
    const looped = this.loop && from === this.range[0] && to === this.range[1]
    sound.play({ at: frame / fps, rate: this.speed, from: from / fps, to: to / fps, looped })
  }
  // Returns the position in `later` ms, according to the sound, or to the page's own clock if nothing is heard. The playhead
  // doesn't move before the sound does.
  #at(later: number): number {
    const { fps } = reel.shown
    const heard = sound.position(later)
    if (heard !== null) return heard * fps
    const { time, frame } = this.#start
    return frame + (Math.max(0, performance.now() + later - time) / 1000) * fps * this.speed
  }
  // During playback the page changes only together with the picture: without a graphics card, each refresh that shows
  // anything new costs as much as another picture of the film.
  #drawn: number | null = null // the frame whose picture was drawn last
  #moved = 0 // ms
  drawn = (frame: number) => {
    if (this.#start.time === Infinity) return // it was asked for before the playhead was moved
    const late = Math.abs(frame - this.#at(0)) / reel.shown.fps / Math.abs(this.speed)
    this.#drawn = late * 1000 < longestStill ? frame : null
    if (this.#drawn !== null) this.#move(frame)
  }
  #move(frame: number) {
    this.#frame = frame
    this.#moved = performance.now()
    sound.showLevels()
  }

  // Runs while the page is open.
  follow = () => {
    if (!this.playing) return
    let stop = () => {}
    const step = () => {
      const [from, to] = this.#way()
      const at = this.#at(0)
      if (at < to && at >= from && !sound.ended) {
        if (performance.now() - this.#moved > longestStill) {
          this.#drawn = null
          this.#move(Math.floor(at))
        }
      } else {
        const isForward = this.speed > 0
        this.#drawn = null
        this.#start.time = Infinity
        if (!this.loop) {
          this.#frame = isForward ? to - 1 : from
          return this.pause()
        }
        this.#frame = isForward ? this.range[0] : this.range[1] - 1
        this.#begin()
      }
      stop = soon(step)
    }
    stop = soon(step)
    // A press refers to the moment that is seen and heard, so the playhead moves there first.
    const catchUp = () => this.#move(Math.floor(this.#at(0)))
    for (const type of pressed) addEventListener(type, catchUp, true)
    return () => {
      stop()
      for (const type of pressed) removeEventListener(type, catchUp, true)
    }
  }
}
export const playhead = new Playhead()
on('app://hidden', playhead.pause)

// Opens a film. The playhead keeps its position if the film was already open.
export function openFilm(id: string): Promise<void> {
  if (reel.id !== id) playhead.seek(0)
  return reel.open(id)
}

// Returns where new clips are added: at the playhead, or after the last frame if the playhead is on it.
export function here(): number {
  const end = seenEnd(reel.scene) || endOf(reel.scene)
  return end && playhead.frame === end - 1 ? end : playhead.frame
}
// Returns where drags snap to the playhead. On the last frame of a clip that is the clip's end, not a frame before it.
export function lineHere(): number {
  const end = playhead.frame + 1
  return reel.scene.tracks.some(clip => clip.end_frame === end) ? end : playhead.frame
}
// Returns where music is added. After the last frame there would be nothing to accompany, so it starts with the film.
export function musicHere(): number {
  const at = here()
  return at === seenEnd(reel.scene) ? 0 : at
}
