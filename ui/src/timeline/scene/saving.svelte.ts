// Saves a scene 2 seconds after its first unsaved change, even if changes continue, and at once when it is closed.
import { Turns } from './turns'
import type { Scene } from './scene'

const patience = 2000 // ms

export class Saving {
  fault = $state<string | null>(null) // why the last attempt failed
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
  get newest() {
    return this.#newest
  }

  // Starts with a scene that is saved already.
  begin(scene: Scene) {
    clearTimeout(this.#timer)
    this.#timer = undefined
    this.#saved = this.#newest = scene
    this.fault = null
  }
  // Called when somebody else has saved the scene. From then on even the scene that was saved here last counts as a
  // change.
  passed() {
    this.#saved = null
  }
  changed(scene: Scene) {
    this.#newest = scene
    this.#timer ??= setTimeout(() => this.now().catch(() => {}), patience)
  }
  // With `manual`, the user asked for it and the scene is also kept as a version.
  async now(manual = false) {
    clearTimeout(this.#timer)
    this.#timer = undefined
    if (!this.#newest || (!manual && !this.dirty)) return
    try {
      await this.#turns.put({ scene: this.#newest, manual })
    } catch (failure) {
      // Tries again later, after a longer pause.
      if (this.dirty) this.#timer ??= setTimeout(() => this.now().catch(() => {}), 5 * patience)
      throw failure
    }
  }
}
