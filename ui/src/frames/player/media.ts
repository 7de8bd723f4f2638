// Shows images, and single pictures of films, which come from the media server. During playback, films.ts plays films if
// possible.
import type { Clip, MediaParams } from '../../timeline/scene/scene'
import { wait } from '../inside'
import type { Area } from './places'
import type { Media } from './protocol'
import { sourceTime } from './source'
import { hasPictures } from './takes'

// The media server keeps one stream per time mapping, which this number identifies.
function hash(text: string): number {
  let sum = 0
  for (const letter of text) sum = (Math.imul(sum, 31) + letter.codePointAt(0)!) >>> 0
  return sum
}

export class StillPicture {
  #image = document.createElement('img')
  #at = NaN // the clip's frame that is shown
  #wanted = ''
  #coming: Promise<void> = Promise.resolve()
  #loading = false
  #failed = false // the wanted picture couldn't be loaded

  constructor(
    readonly layer: HTMLElement,
    readonly media: Media,
  ) {
    this.#image.style.cssText = 'position: absolute; inset: 0; width: 100%; height: 100%; visibility: hidden' // without a picture, web views draw its border
    this.#image.alt = ''
    layer.append(this.#image)
  }

  // `at` is the number of frames since the clip began, `size` the number of display pixels per pixel of the scene. During
  // playback, pictures that are late are skipped, and errors are only reported once it has stopped.
  async show(clip: Clip, at: number, scene: { fps: number; height: number }, plays: boolean, size: number) {
    const { fit = 'contain' } = clip.params as MediaParams,
      height = fit === 'cover' ? 2160 : Math.ceil((scene.height * size) / 60) * 60
    this.#image.style.objectFit = fit
    if (plays && (this.#loading || !hasPictures(this.media))) return
    const address = this.media.kind === 'image' ? this.media.url : this.#address(clip, at, scene.fps, height)
    const coming = this.#load(address, at, !plays)
    return plays ? coming.catch(() => {}) : coming
  }

  #address(clip: Clip, at: number, fps: number, height: number) {
    const { source_offset = 0, source_span } = clip,
      { speed = 1, ramp, reverse, freeze } = clip.params as MediaParams,
      how = `fps=${fps}&h=${Math.min(2160, height)}`,
      url = this.media.url.replace('/efile/', '/eframe/')
    if (!ramp && !reverse && freeze === undefined && at >= 0 && Number.isInteger(at))
      return `${url}?f=${at}&${how}&sp=${speed}&ss=${source_offset}`
    const mapping = hash(JSON.stringify([source_offset, source_span, ramp, reverse, freeze, speed]))
    return `${url}?t=${sourceTime(clip, at / fps, 1 / fps).toFixed(6)}&${how}&k=${mapping}${reverse ? '&rev=1' : ''}`
  }

  // The previous picture stays until the new one is loaded. `again` retries a picture that failed.
  #load(address: string, at: number, again: boolean): Promise<void> {
    if (this.#wanted !== address || (again && this.#failed)) {
      this.#wanted = address
      this.#coming = this.#fetch(address, at)
    }
    return this.#coming
  }
  async #fetch(address: string, at: number) {
    this.#loading = true
    this.#failed = false
    const next = new Image()
    next.src = address
    try {
      await next.decode()
    } catch {
      if (this.#wanted === address) this.#failed = true
      throw new Error(`미디어를 읽을 수 없습니다: ${this.media.name}`)
    } finally {
      this.#loading = this.#wanted !== address
    }
    if (this.#wanted !== address) return
    next.alt = ''
    next.decoding = 'sync'
    next.style.cssText = this.#image.style.cssText
    next.style.visibility = ''
    this.#image.replaceWith(next)
    this.#image = next
    this.#at = at
  }

  // Returns the part of a box of this size that the picture covers.
  areaIn(width: number, height: number): Area {
    const { naturalWidth, naturalHeight, style } = this.#image,
      part = Math.min(width / naturalWidth, height / naturalHeight),
      [x, y] =
        naturalWidth && style.objectFit === 'contain'
          ? [(width - naturalWidth * part) / 2, (height - naturalHeight * part) / 2]
          : [0, 0]
    return { left: x, top: y, right: width - x, bottom: height - y }
  }

  // Whether the loaded picture is close enough to this frame of the clip, or no better one will come.
  isNear(at: number, fps: number) {
    const away = this.media.kind === 'image' ? 0 : Math.abs(at - this.#at)
    return this.#failed || (!Number.isNaN(this.#at) && away < fps / 2)
  }
}

export const patient = (work: Promise<unknown>, ms: number) =>
  Promise.race([work, new Promise<void>(done => wait(done, ms))])
