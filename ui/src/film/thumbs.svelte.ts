// Small pictures of frames. Those of an older revision stay until newer ones are there.
import { call } from '../native/native'
import { film } from './film.svelte'

class Thumbs {
  #urls = $state.raw(new Map<string, string>())
  #made = new Map<string, number>()  // the revision that a picture shows
  #queue: { id: string; frame: number }[] = []
  #busy = false

  // `id`: what the picture is for; a new one replaces it.
  want(id: string, frame: number) {
    if (this.#made.get(id) === film.revision || this.#queue.some(item => item.id === id)) return
    this.#queue.push({ id, frame })
    if (!this.#busy) this.#work()
  }
  url = (id: string) => this.#urls.get(id)

  async #work() {
    this.#busy = true
    // Edits come in rows: wait until the film rests.
    for (let item; (item = this.#queue.shift()); ) {
      let revision = -1
      while (revision !== film.revision) {
        revision = film.revision
        await new Promise(done => setTimeout(done, this.#made.has(item.id) ? 900 : 60))
      }
      const bytes = await call<ArrayBuffer>('stage_scene_thumbnail', { revision, frame: item.frame }).catch(() => null)
      this.#made.set(item.id, revision)
      if (!bytes?.byteLength) continue
      const old = this.#urls.get(item.id)
      this.#urls = new Map(this.#urls).set(item.id, URL.createObjectURL(new Blob([bytes], { type: 'image/png' })))
      if (old) URL.revokeObjectURL(old)
    }
    this.#busy = false
  }
}
export const thumbs = new Thumbs()
