// The time at which a frame's motion is shown.
import { soon } from '../kit/picture/canvas'
import { desk, topFrame } from './desk.svelte'
import { childrenOf, valueOf } from './document/schema'
import { ui } from './ui.svelte'

class Clock {
  ms = $state(0)
  playing = $state(false)
  loop = $state(true)
  #last: { turn: number; id?: string } = { turn: 0 } // the frame that was shown last, and in which design
  // The frame of the selection. If nothing in a frame is selected, it stays the same; at first it is the first one.
  readonly frame = $derived.by(() => {
    const { design, selection, turn } = desk
    const frame =
      topFrame(design, selection.at(-1)) ??
      topFrame(design, this.#last.turn === turn ? this.#last.id : undefined) ??
      childrenOf(design).find(node => node.kind === 'frame')
    this.#last = { turn, id: frame?.id }
    return frame
  })
  readonly length = $derived(this.frame ? valueOf(this.frame, 'duration') : 4000)
  readonly time = $derived(ui.motion ? Math.min(this.ms, this.length) : undefined) // undefined: without motion

  seek = (ms: number) => {
    this.ms = Math.round(Math.max(0, Math.min(ms, this.length)))
  }
  toggle = () => {
    this.playing = !this.playing
  }

  // Runs while the page is open.
  follow = () => {
    if (!this.playing) return
    if (this.ms >= this.length) this.ms = 0
    let last = performance.now()
    let stop = () => {}
    const step = () => {
      const now = performance.now()
      const next = this.ms + now - last
      last = now
      if (next < this.length) this.ms = next
      else if (this.loop) this.ms = next % this.length
      else return void ([this.ms, this.playing] = [this.length, false])
      stop = soon(step)
    }
    stop = soon(step)
    return () => stop()
  }
}
export const clock = new Clock()
