// Shows images and the pictures of films. Single pictures of films come from the media server. During playback they are painted
// from those that films.ts plays, if possible.
import type { Clip, MediaParams, Scene } from '../../timeline/scene/scene'
import { wait } from '../inside'
import { halvingsFor, zoomOf } from './halves'
import type { Media } from './protocol'
import { sourceTime } from './source'
import { hasPictures } from './takes'

// The media server keeps one stream per time mapping, which this number identifies.
function hash(text: string): number {
  let sum = 0
  for (const letter of text) sum = (Math.imul(sum, 31) + letter.codePointAt(0)!) >>> 0
  return sum
}

// Web views finish loading pictures that nobody needs any more. The media server stops working on those of earlier turns.
const page = Math.random().toString(36).slice(2)
let turn = 0

export interface Area {
  left: number
  top: number
  right: number
  bottom: number
}

export class MediaPicture {
  #shown: HTMLImageElement | HTMLCanvasElement = document.createElement('img')
  #loaded: { picture: HTMLImageElement | HTMLCanvasElement; at: number } | undefined // the newest one, and its frame
  #canvas: HTMLCanvasElement | undefined // for the pictures of a film that plays
  #wanted = ''
  #coming: Promise<void> = Promise.resolve()
  #loading = false
  #failed = false // the wanted picture couldn't be loaded

  constructor(
    readonly layer: HTMLElement,
    readonly media: Media,
  ) {
    this.#shown.style.cssText = 'position: absolute; inset: 0; width: 100%; height: 100%; visibility: hidden' // without a picture, web views draw its border
    layer.append(this.#shown)
  }

  // Shows the newest picture. If the clip has just become visible, the picture must be near this frame, since it could be
  // from an earlier time.
  show({ params }: Clip, at: number, fps: number) {
    const before = this.#shown,
      { picture, at: loaded } = this.#loaded ?? {},
      isNear = this.media.kind === 'image' || Math.abs(at - loaded!) < fps / 4
    if (picture && (isNear || !before.style.visibility)) {
      if (picture !== before) {
        picture.style.cssText = before.style.cssText
        before.replaceWith(picture)
        this.#shown = picture
      }
      picture.style.visibility = ''
    }
    const { fit = 'contain', paper = '' } = params as MediaParams
    this.#shown.style.objectFit = fit
    this.#shown.style.backgroundColor = paper
  }
  hide() {
    this.#shown.style.visibility = 'hidden'
    // A canvas keeps its memory, and a film may have hundreds of clips.
    if (!this.#canvas?.width) return
    this.#canvas.width = 0
    if (this.#loaded?.picture === this.#canvas) this.#loaded = undefined
  }

  // Shows the current picture of a film that plays. `width` and `height` are the clip's size on the display.
  paint(video: HTMLVideoElement, clip: Clip, at: number, width: number, height: number) {
    const { videoWidth, videoHeight } = video,
      fitting = (clip.params as MediaParams).fit === 'cover' ? Math.max : Math.min,
      needed = fitting(width / videoWidth, height / videoHeight),
      // Only halving it takes all pixels into account. The rest is left to the web view.
      scale = needed > 0.5 ? Math.min(1, needed) : 0.5 ** Math.floor(-Math.log2(needed)),
      size = { width: Math.round(videoWidth * scale), height: Math.round(videoHeight * scale) }
    if (!size.width || !size.height) return
    const canvas = (this.#canvas ??= document.createElement('canvas')),
      // Drawn by the processor: a canvas on the graphics card is a separate layer, which is slow without a real one.
      pen = canvas.getContext('2d', { willReadFrequently: true })!
    if (canvas.width !== size.width || canvas.height !== size.height) Object.assign(canvas, size)
    pen.globalCompositeOperation = 'copy' // films may be transparent
    pen.drawImage(video, 0, 0, size.width, size.height)
    this.#loaded = { picture: canvas, at }
    this.#wanted = '' // whatever is still loading comes too late
    this.#loading = false
  }

  // Loads the picture for a frame, counted from the clip's start. `size` is the number of display pixels per pixel of the
  // scene. During playback, pictures that are late are skipped, and errors are only reported once it has stopped.
  async load(clip: Clip, at: number, scene: Scene, plays: boolean, size: number) {
    if (plays && (this.#loading || !hasPictures(this.media))) return
    const isCover = (clip.params as MediaParams).fit === 'cover',
      height = isCover ? 2160 : Math.ceil((scene.height * size * zoomOf(clip)) / 60) * 60,
      address =
        this.media.kind === 'image' ? this.#still(clip, scene, size) : this.#address(clip, at, scene.fps, height)
    if (this.#wanted !== address || (!plays && this.#failed)) {
      this.#wanted = address
      this.#coming = this.#fetch(address, at)
    } else if (this.#loaded && !this.#loading) this.#loaded.at = at
    return plays ? this.#coming.catch(() => {}) : this.#coming
  }
  // Forgets the picture that is being loaded.
  drop() {
    if (!this.#loading) return
    this.#loading = false
    this.#wanted = ''
    turn++
  }
  async #fetch(address: string, at: number) {
    this.#loading = true
    this.#failed = false
    const picture = new Image()
    picture.src = address.includes('/eframe/') ? `${address}&page=${page}&turn=${turn}` : address
    try {
      await picture.decode()
    } catch {
      if (this.#wanted === address) this.#failed = true
      throw new Error(`미디어를 읽을 수 없습니다: ${this.media.name}`)
    } finally {
      if (this.#wanted === address) this.#loading = false
    }
    if (this.#wanted !== address) return
    picture.alt = ''
    picture.decoding = 'sync'
    this.#loaded = { picture, at }
  }

  #still(clip: Clip, scene: Scene, size: number): string {
    const { url, ratio } = this.media,
      fitting = (clip.params as MediaParams).fit === 'cover' ? Math.max : Math.min,
      shown = ratio ? fitting(scene.height, scene.width / ratio) * size * zoomOf(clip) : 0,
      halvings = halvingsFor(this.media, shown, scene)
    return halvings ? `${url}?half=${halvings}` : url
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

  // Returns the part of a box of this size that the picture covers.
  areaIn(width: number, height: number): Area {
    const shown = this.#shown,
      [across, down] =
        'naturalWidth' in shown ? [shown.naturalWidth, shown.naturalHeight] : [shown.width, shown.height],
      part = Math.min(width / across, height / down),
      [x, y] =
        across && shown.style.objectFit === 'contain'
          ? [(width - across * part) / 2, (height - down * part) / 2]
          : [0, 0]
    return { left: x, top: y, right: width - x, bottom: height - y }
  }
}

export const patient = (work: Promise<unknown>, ms: number) =>
  Promise.race([work, new Promise<void>(done => wait(done, ms))])
