// The part of the film's time that the lanes show, which is all of it or a range that the user has zoomed to.
import { untrack } from 'svelte'
import { brought, held, scrolledSpan, toX, wheeled, zoomed, type Span } from '../../kit/timeline/scale'
import { playhead } from './playhead.svelte'
import { reel } from './reel.svelte'
import { counting } from './time'

class SeenTime {
  width = $state(600) // in pixels
  #near = $state.raw<Span | null>(null)

  // Leaves some room after the end, where clips can be dropped. It doesn't grow during a drag.
  readonly whole: Span = $derived({ from: 0, to: reel.still.total_frames * 1.04 + reel.still.fps })
  // Clips can be dragged on beyond it.
  readonly #reach = $derived(reel.shown === reel.still ? this.whole : { from: 0, to: Infinity })
  readonly span: Span = $derived(
    this.#near
      ? held(this.#near, this.#reach, Math.min(this.#near.to - this.#near.from, this.whole.to - this.whole.from))
      : this.whole,
  )
  readonly counting = $derived(counting(reel.shown.fps))
  readonly x = $derived(toX(playhead.frame, this.span, this.width)) // the position of the playhead

  show(next: Span) {
    this.#near = next.from <= 0 && next.to >= this.whole.to - 1e-6 ? null : next
  }
  fit = () => (this.#near = null)
  // Keeps the same part visible when the frame rate changes.
  stretch(by: number) {
    if (this.#near) this.#near = { from: this.#near.from * by, to: this.#near.to * by }
  }
  zoom = (by: number, at = playhead.frame) => this.show(zoomed(this.span, this.whole, by, at, this.counting))
  scroll = (pixels: number) => this.show(scrolledSpan(this.span, this.#reach, pixels, this.width))
  wheel(event: WheelEvent, x: number): number {
    const { span, down } = wheeled(event, x, this.span, this.whole, this.width, this.counting)
    if (span) this.show(span)
    return down
  }

  // The zoom from 0 for the whole film to 1 for the closest view, on a logarithmic scale.
  readonly #nearest = $derived(Math.log(Math.max(2, (this.whole.to - this.whole.from) / 30)))
  readonly level = $derived(
    Math.min(1, Math.log((this.whole.to - this.whole.from) / (this.span.to - this.span.from)) / this.#nearest),
  )
  setLevel = (level: number) => this.zoom(Math.exp((level - this.level) * this.#nearest))

  // Keeps the playhead visible: during playback the view moves on by a whole page, otherwise just far enough.
  follow = () => {
    const { frame, playing } = playhead
    void playhead.jumps
    untrack(() => {
      const { span, whole } = this
      if (this.#near && (this.x < 0 || this.x > this.width))
        this.show(playing ? held({ from: frame, to: 0 }, whole, span.to - span.from) : brought(span, whole, frame))
    })
  }
}
export const seen = new SeenTime()
