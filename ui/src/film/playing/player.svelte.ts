// The playhead, and the connection to the drawing thread: seeking, playing, and the resulting frames.
import { untrack } from 'svelte'
import { call, closeChannel, host, on, openChannel } from '../../native/native'
import type { ViewerInfo } from '../../native/commands'
import { readHead, headSize, type FrameHead } from '../../native/frames'
import { refusal } from '../../native/errors'
import { film } from '../film.svelte'
import { endOf, type Layer } from '../document/document'
import { openedScene } from './opened'
import { boardTime, frameAt, frameOfBound, sceneAt, secondsOf } from '../document/time'

type ViewerEvent =
  | { kind: 'info'; info: ViewerInfo }
  | { kind: 'state'; playing: boolean; frame: number }
  | { kind: 'frame'; frame: number; seq: number }
  | { kind: 'error'; code: string; message: string; hint: string }

// Displays frames, unless the program itself shows them beneath the page.
export interface ViewerScreen {
  show(pixels: Blob | ImageData): Promise<void>
}

const config = {
  source: 'document',
  projectWidth: 1920,
  projectHeight: 1080,
  draftScale: 0.5,
  playFinal: false,
  freeRun: false,
  maxInflight: 2,
  jpegQuality: 88,
} as const

class Player {
  #frame = $state(0)
  // The current frame for panels with many values. During playback it only changes a few times a second.
  #calm = $state(0)
  #calmed = 0
  playing = $state(false)
  loop = $state(true)
  // The range that plays, in frames, excluding the end.
  bounds = $state.raw<[number, number] | null>(null)
  // The frame in the picture, and the revision that the drawing thread has.
  shown = $state(-1)
  shownRevision = $state(-1)
  drawnRevision = $state(-1) // the drawing thread's revision when the picture arrived
  failure = $state.raw<{ message: string; code: string } | null>(null)
  ready = $state(false)
  jumps = $state(0) // number of seeks
  screen: ViewerScreen | null = null
  picture: number | null = null // the channel of the picture beneath the page

  #seq = 0
  #answered = 0
  #fetching = false
  #waits = false
  #dropped = 0 // number of frames that were skipped, and their average per shown frame
  #lost = 0

  get frame() {
    return this.#frame
  }
  set frame(frame: number) {
    this.#frame = frame
    const now = performance.now()
    if (this.playing && now - this.#calmed < 150) return
    this.#calm = frame
    this.#calmed = now
  }

  readonly frames = $derived(Math.max(0, frameOfBound(endOf(film.project), film.project.fps)))
  readonly seconds = $derived(secondsOf(this.frame, film.project.fps))
  // The scene in the picture.
  readonly seenScene = $derived(
    sceneAt(film.project.scenes, this.frame, film.project.fps) ?? film.project.scenes.at(-1),
  )
  // The layers whose artboards are open, the outermost first, or the film's overlay. Another scene closes them.
  inside = $state.raw<readonly string[]>([])
  readonly #opened = $derived(
    this.seenScene && this.inside.length
      ? openedScene(this.seenScene, this.inside, film.project, film.length, id => film.layers.get(id))
      : null,
  )
  get isInside() {
    return this.#opened !== null
  }
  // The scene that is edited: as it is, or as if it showed the open artboard.
  readonly scene = $derived(this.#opened ?? this.seenScene)
  // The current time on the open artboard.
  readonly boardTime = $derived(this.scene ? boardTime(this.scene, this.seconds) : 0)
  readonly calmTime = $derived(this.scene ? boardTime(this.scene, secondsOf(this.#calm, film.project.fps)) : 0)
  // The current time in the time that the layer's range and keys use.
  timeOf = (layer: Layer): number => (film.overlay(layer) ? this.seconds : this.boardTime)
  calmTimeOf = (layer: Layer): number => (film.overlay(layer) ? secondsOf(this.#calm, film.project.fps) : this.calmTime)

  // `picture` has the channel of a picture beneath the page, if there is one.
  async attach(screen: ViewerScreen, picture: { channel: number } | null): Promise<() => void> {
    this.screen = screen
    this.picture = picture?.channel ?? null
    const events = openChannel((event: ViewerEvent) => this.#heard(event))
    const frames = picture ?? openChannel(() => {})
    try {
      const [, info] = await Promise.all([
        call('stage_configure', { config: { ...config, transport: picture ? 'channel' : 'jpeg' } }),
        call('stage_attach', { events, frames }),
      ])
      this.#told(info)
      if (this.shown >= 0) this.drawnRevision = this.shownRevision // the first picture may arrive before this
      this.ready = true
      if (this.frame) this.seek(this.frame)
    } catch (failure) {
      const why = refusal(failure)
      this.failure = { code: why.code, message: why.message }
    }
    return () => {
      closeChannel(events)
      closeChannel(frames)
      if (this.screen !== screen) return // another screen has been attached meanwhile
      this.screen = null
      if (this.playing) this.pause()
    }
  }

  #told(info: ViewerInfo) {
    this.shownRevision = info.revision ?? -1
  }
  #heard(event: ViewerEvent) {
    if (event.kind === 'info') this.#told(event.info)
    else if (event.kind === 'error') this.failure = event
    else if (event.kind === 'state') {
      this.playing = event.playing
      if (this.#answered >= this.#seq) this.frame = event.frame
      else this.frame = this.#frame
    } else this.#take()
  }
  // Fetches one frame at a time. If another one arrives meanwhile, it is fetched next.
  async #take() {
    if (this.#fetching) return void (this.#waits = true)
    this.#fetching = true
    do {
      this.#waits = false
      try {
        const packet = await call('stage_take_frame')
        const head = readHead(packet)
        if (head) {
          await this.screen?.show(new Blob([packet.slice(headSize)], { type: 'image/jpeg' }))
          this.framed(head)
        }
      } catch (failure) {
        this.failure = { code: 'viewer', message: refusal(failure).message }
      }
    } while (this.#waits)
    this.#fetching = false
  }
  // Called when a frame is visible.
  framed(head: FrameHead) {
    call('stage_ack').catch(() => {})
    this.failure = null
    this.shown = head.frame
    this.drawnRevision = this.shownRevision
    this.#answered = Math.max(this.#answered, head.seq)
    // Frames from before the last seek must not move the playhead back.
    if (!head.playing || head.seq < this.#seq) return
    this.#lost += (Math.max(0, head.dropped - this.#dropped) - this.#lost) / 20
    this.#dropped = head.dropped
    const last = this.bounds?.[1] ?? this.frames
    // On slow machines the picture matters more than the playheads in panels, which then move less often.
    if (this.#lost < 0.2 || performance.now() - this.#calmed >= 150 || head.frame >= last - 1) this.frame = head.frame
    if (!this.loop && head.frame >= last - 1) this.pause()
  }

  seek(frame: number, scrubbing = false) {
    this.frame = Math.max(0, Math.min(frame, this.frames - 1))
    this.jumps++
    call('stage_seek', { seconds: secondsOf(this.frame, film.project.fps), scrubbing, seq: ++this.#seq }).catch(
      () => {},
    )
  }
  // Stays within the film, which anybody can make shorter.
  fit = () => {
    const { frames, bounds } = this
    if (!frames) return
    if (bounds && bounds[1] > frames) this.bounds = bounds[0] < frames ? [bounds[0], frames] : null
    if (this.frame >= frames) untrack(() => this.seek(frames - 1))
  }
  // Returns to the start for another film.
  rewind() {
    if (this.playing) this.pause()
    this.bounds = null
    this.inside = []
    this.seek(0)
  }
  seekTo = (seconds: number, scrubbing = false) => this.seek(frameAt(seconds, film.project.fps), scrubbing)
  step = (by: number) => this.seek(this.frame + by)
  // Goes to the next of several times, which are relative to the same start as `at`, the current time.
  toNext(times: number[], at: number, by: 1 | -1) {
    const frame = secondsOf(1, film.project.fps)
    const [half, sorted] = [0.4 * frame, [...times].sort((a, b) => a - b)]
    const next = by > 0 ? sorted.find(time => time > at + half) : sorted.findLast(time => time < at - half)
    if (next !== undefined) this.seekTo(this.seconds + next - at + frame / 25)
  }

  #backwards = 0
  // Plays backwards. The program can't do that, so the page seeks at the film's speed until another seek ends it.
  playBack = () => {
    this.pause()
    const [from, began, first] = [this.frame, performance.now(), this.bounds?.[0] ?? 0]
    let mine = this.jumps
    const step = (now: number) => {
      if (this.playing || this.jumps !== mine) return (this.#backwards = 0)
      const frame = Math.max(first, from - frameAt(Math.max(0, now - began) / 1000, film.project.fps))
      if (frame !== this.frame) this.seek(frame, frame > first)
      mine = this.jumps
      this.#backwards = frame > first ? requestAnimationFrame(step) : 0
    }
    this.#backwards = requestAnimationFrame(step)
  }
  play() {
    if (!this.frames) return
    const last = this.bounds?.[1] ?? this.frames
    if (!this.loop && this.frame >= last - 1) this.seek(this.bounds?.[0] ?? 0)
    this.playing = true
    call('stage_play', { bounds: this.bounds }).catch(failure => {
      this.playing = false
      this.failure = { code: 'viewer', message: refusal(failure).message }
    })
  }
  pause() {
    cancelAnimationFrame(this.#backwards)
    this.#backwards = 0
    this.playing = false
    this.frame = this.#frame
    call('stage_pause').catch(() => {})
  }
  // Changes the start or end of the range that plays. If it covers the whole film, there is no range.
  mark(start: number | null, end: number | null) {
    const from = start ?? this.bounds?.[0] ?? 0
    const to = end ?? this.bounds?.[1] ?? this.frames
    if (from < to) this.bounds = from === 0 && to === this.frames ? null : [from, to]
    else this.bounds = start === null ? [Math.max(0, to - 1), to] : [from, this.frames]
    if (this.playing) this.play()
  }
  toggle = () => (this.playing || this.#backwards ? this.pause() : this.play())
}
export const player = new Player()
on('app://hidden', () => player.pause())
export const beneath = host.picture
