// A component's clock. It advances only when a picture is requested, and doesn't depend on how long drawing takes.
//
// Scripts use it through the standard functions. Animation frames come 60 times a second. Callbacks with a parameter
// for the time are also called at moments in between, so that what they draw gets motion blur.

const refresh = 1000 / 60
const close = 1e-6 // ms; allows for rounding errors

interface Timer {
  at: number
  every: number | null
  run: () => void
}

export class Clock {
  now = 0
  // `moved` is called after every step, before the timers and frames that are due.
  constructor(readonly moved = () => {}) {}
  #timers = new Map<number, Timer>()
  #frames = new Map<number, FrameRequestCallback>()
  #ticks = 0 // how many have passed
  #last = 0

  after(run: () => void, wait: number, again: boolean): number {
    const every = Math.max(1, Number(wait) || 0)
    this.#timers.set(++this.#last, { at: this.now + every, every: again ? every : null, run })
    return this.#last
  }
  frame(run: FrameRequestCallback): number {
    this.#frames.set(++this.#last, run)
    return this.#last
  }
  cancel(id: number) {
    this.#timers.delete(id)
    this.#frames.delete(id)
  }

  // `settle` is called after each callback. It lets pending promises continue.
  async advance(to: number, settle: () => Promise<void>) {
    for (;;) {
      const [id, timer] = this.#next()
      const tick = this.#frames.size ? this.#ticks * refresh : Infinity
      if (Math.min(timer?.at ?? Infinity, tick) > to + close) break
      if (timer && timer.at <= tick) {
        this.#pass(timer.at)
        if (timer.every === null) this.#timers.delete(id!)
        else timer.at += timer.every
        timer.run()
      } else {
        this.#pass(tick)
        this.#ticks++
        this.#draw(() => true)
      }
      await settle()
    }
    const between = to - this.now > close
    this.#pass(to)
    this.#ticks = Math.max(this.#ticks, Math.floor((to + close) / refresh) + 1)
    if (!between || !this.#draw(run => run.length > 0)) return
    await settle()
  }

  #pass(to: number) {
    if (to <= this.now) return
    this.now = to
    this.moved()
  }
  #next(): [number, Timer] | [] {
    let found: [number, Timer] | [] = []
    for (const each of this.#timers) if (!found[1] || each[1].at < found[1].at) found = each
    return found
  }
  #draw(wanted: (run: FrameRequestCallback) => boolean): boolean {
    const due = [...this.#frames].filter(([, run]) => wanted(run))
    for (const [id] of due) this.#frames.delete(id)
    for (const [, run] of due) run(this.now)
    return due.length > 0
  }
}
