// Keeps a scene saved: 2 s after the first change that isn't, also while changes go on, and at once when it is left.
import { Turns } from './turns'
import type { Scene } from './scene'

const patience = 2000 // ms

export class Saving {
  fault = $state<string | null>(null) // why the last one failed
  #saved = $state.raw<Scene | null>(null)
  #newest = $state.raw<Scene | null>(null)
  #timer: ReturnType<typeof setTimeout> | undefined
  #turns: Turns<{ scene: Scene; manual: boolean }>

  constructor(send: (scene: Scene, manual: boolean) => Promise<unknown>) {
    this.#turns = new Turns(async ({ scene, manual }) => {
      try {
        await send(scene, manual)
        this.#saved = scene
        this.fault = null
      } catch (failure) {
        this.fault = (failure as Error).message
        throw failure
      }
    })
  }
  get dirty() {
    return this.#saved !== this.#newest
  }

  // What the program has already.
  begin(scene: Scene) {
    clearTimeout(this.#timer)
    this.#timer = undefined
    this.#saved = this.#newest = scene
    this.fault = null
  }
  // Somebody else has saved: also the way back to what was saved here is a change.
  passed() {
    this.#saved = null
  }
  changed(scene: Scene) {
    this.#newest = scene
    this.#timer ??= setTimeout(() => this.now().catch(() => {}), patience)
  }
  // `manual`: the user asked for it, and it becomes a version.
  async now(manual = false) {
    clearTimeout(this.#timer)
    this.#timer = undefined
    if (!this.#newest || (!manual && !this.dirty)) return
    try {
      await this.#turns.put({ scene: this.#newest, manual })
    } catch (failure) {
      // Nothing is given up: it is tried again, if later each time.
      if (this.dirty) this.#timer ??= setTimeout(() => this.now().catch(() => {}), 5 * patience)
      throw failure
    }
  }
}
