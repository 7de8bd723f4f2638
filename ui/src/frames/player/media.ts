// Films and pictures of the project. While a picture is wanted, films show the exact one, which the media server makes;
// while the scene plays, they play themselves.
import type { Clip, MediaParams } from '../../timeline/scene/scene'
import { realNow, wait } from '../inside'
import type { Media } from './protocol'
import { sourceTime } from './source'

const fill = 'position: absolute; inset: 0; width: 100%; height: 100%;'
const late = 0.25 // seconds that a playing film may be behind before it jumps
const early = 0.08 // and ahead, before it waits
const near = 1 // and what its first picture may be behind, for one that decodes slowly is never quite there

// The same mapping of time is one stream of the media server.
function hash(text: string): number {
  let sum = 0
  for (const letter of text) sum = (Math.imul(sum, 31) + letter.codePointAt(0)!) >>> 0
  return sum
}

export class MediaPicture {
  #still = document.createElement('img')
  #film: HTMLVideoElement | undefined
  #wanted = ''
  #coming: Promise<void> = Promise.resolve() // the wanted picture
  #failed = false // it didn't come

  constructor(
    readonly layer: HTMLElement,
    readonly media: Media,
  ) {
    this.#still.style.cssText = `${fill} visibility: hidden` // without a picture views draw its edge
    this.#still.alt = ''
    layer.append(this.#still)
  }

  // `at`: frames since the clip began, `size`: pixels of the display for one of the scene.
  async show(clip: Clip, at: number, scene: { fps: number; height: number }, speed: number, size: number) {
    const { fit = 'contain', reverse, freeze } = clip.params as MediaParams,
      time = sourceTime(clip, at / scene.fps, 1 / scene.fps)
    this.#still.style.objectFit = fit
    if (this.media.kind === 'image') return this.#load(this.media.url, speed === 0).then(() => this.#swap(this.#still))
    if (speed > 0 && !reverse && freeze === undefined) return this.#play(clip, time, at, scene.fps, speed, fit)
    this.#film?.pause()
    if (speed > 0 && this.#loading) return // pictures that nobody waits for come one after the other
    const height = fit === 'cover' ? 2160 : Math.ceil((scene.height * size) / 60) * 60
    this.#loading = true
    const shown = this.#load(this.#address(clip, time, at, scene.fps, height), speed === 0).then(
      () => this.#swap(this.#still),
      fault => {
        if (speed === 0) throw fault // else it is told when the scene stands
      },
    )
    void shown.finally(() => (this.#loading = false)).catch(() => {})
    if (speed === 0) return shown
  }
  #loading = false

  #address({ params, source_offset = 0, source_span }: Clip, time: number, at: number, fps: number, height: number) {
    const { speed = 1, ramp, reverse, freeze } = params as MediaParams,
      how = `fps=${fps}&h=${Math.min(2160, height)}`,
      url = this.media.url.replace('/efile/', '/eframe/')
    if (!ramp && !reverse && freeze === undefined && at >= 0 && Number.isInteger(at))
      return `${url}?f=${at}&${how}&sp=${speed}&ss=${source_offset}`
    const mapping = hash(JSON.stringify([source_offset, source_span, ramp, reverse, freeze, speed]))
    return `${url}?t=${time.toFixed(6)}&${how}&k=${mapping}${reverse ? '&rev=1' : ''}`
  }

  // The picture before stays until the new one is there. `again`: one that didn't come is asked for once more.
  #load(address: string, again: boolean): Promise<void> {
    if (this.#wanted !== address || (again && this.#failed)) {
      this.#wanted = address
      this.#failed = false
      this.#coming = this.#fetch(address)
    }
    return this.#coming
  }
  async #fetch(address: string) {
    const next = new Image()
    next.src = address
    try {
      await next.decode()
    } catch {
      if (this.#wanted === address) this.#failed = true
      throw new Error('미디어를 읽을 수 없습니다')
    }
    if (this.#wanted !== address) return
    next.alt = ''
    next.style.cssText = this.#still.style.cssText
    this.#still.replaceWith(next)
    if (this.#seen === this.#still) this.#seen = next
    this.#still = next
  }

  #play(clip: Clip, time: number, at: number, fps: number, speed: number, fit: string) {
    const film = (this.#film ??= this.#open(time))
    film.style.objectFit = fit
    this.#wanted = '' // the still is of another time
    const rate = (sourceTime(clip, (at + 1) / fps, 1 / fps) - time) * fps * speed
    const kept = Math.min(16, Math.max(0.0625, rate))
    if (Math.abs(film.playbackRate - kept) > 0.01) film.playbackRate = kept
    this.#keepUp(film, time, kept)
    if (this.#seen === film) return
    const behind = time - this.#painted
    if (behind > -late && behind < near + this.#jump / 4) {
      this.#painted = NaN // nobody follows it from here
      this.#swap(film)
    } else this.#watch(film)
  }

  // Beginning and jumping take a while, on a busy machine seconds. So a film jumps to where the scene will be by then, and
  // waits there: else it would always come too late, and jump again.
  #jump = 0.1 // seconds that it may take
  #keepUp(film: HTMLVideoElement, time: number, rate: number) {
    if (film.seeking) return
    const ahead = (film.currentTime - time) / Math.max(1, rate)
    if (ahead < -late - this.#jump / 4 || ahead > late + 2 * this.#jump) {
      const begun = realNow()
      const took = () => (this.#jump = Math.min(4, Math.max((1.5 * (realNow() - begun)) / 1000, this.#jump / 2)))
      film.addEventListener('seeked', took, { once: true })
      film.currentTime = time + rate * this.#jump
    } else if (ahead > early) film.pause()
    else if (film.paused && !film.ended) void film.play().catch(() => {})
  }

  // Before it jumps, a film shows its beginning, or where it stood when the scene last played. What is seen stays until then.
  #painted = NaN // seconds into the source of the film's newest picture, as long as that isn't seen
  #watching = false
  #watch(film: HTMLVideoElement) {
    if (this.#watching) return
    this.#watching = true
    film.requestVideoFrameCallback((_, { mediaTime }) => {
      this.#watching = false
      if (this.#film !== film) return
      this.#painted = mediaTime
      if (this.#seen !== film) this.#watch(film)
    })
  }
  #open(time: number): HTMLVideoElement {
    const film = document.createElement('video')
    Object.assign(film, { muted: true, playsInline: true, preload: 'auto', src: this.media.url, currentTime: time })
    film.style.cssText = `${fill} visibility: hidden`
    this.layer.append(film)
    this.#painted = NaN
    this.#watching = false
    this.#watch(film)
    return film
  }

  // Before the cut to it comes while playing.
  prepare(clip: Clip, fps: number) {
    if (this.media.kind === 'video') this.#film ??= this.#open(sourceTime(clip, 0, 1 / fps))
  }

  #seen: HTMLElement | undefined
  #swap(to: HTMLElement) {
    this.#seen = to
    for (const one of [this.#still, this.#film]) if (one) one.style.visibility = one === to ? '' : 'hidden'
  }

  get prepared() {
    return this.media.kind === 'image' || !!this.#film
  }
  // Something of its own can be seen.
  get ready() {
    return !!this.#seen?.isConnected
  }

  dispose() {
    if (!this.#film) return
    this.#film.pause()
    this.#film.removeAttribute('src')
    this.#film.load()
    this.#film.remove()
    this.#film = undefined
  }
}

export const patient = (work: Promise<unknown>, ms: number) =>
  Promise.race([work, new Promise<void>(done => wait(done, ms))])
