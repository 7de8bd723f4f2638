// Small pictures of scenes. Old ones stay until the new ones are ready.
import { call } from '../../native/native'
import type { Artboard, Scene } from '../document/document'
import { frameOfBound } from '../document/time'
import { film } from '../film.svelte'

// Everything that a scene's picture depends on. If all objects are the same, so is the picture.
function shownBy(scene: Scene): unknown[] {
  const boards = new Set<Artboard>()
  const add = (id: string | null | undefined) => {
    const board = id ? film.boards.get(id) : undefined
    if (!board || boards.has(board)) return
    boards.add(board)
    for (const layer of board.layers) add(layer.kind.artboard)
  }
  add(scene.artboard)
  add(film.project.overlay)
  const { width, height, background, optics, fonts } = film.project
  return [film.first, width, height, background, optics, fonts, ...boards]
}

const middleOf = ({ range }: Scene) => {
  const { fps } = film.project
  return Math.floor((frameOfBound(range.start, fps) + frameOfBound(range.end, fps)) / 2)
}

// The first page shows the largest ones, as wide as the scene's strip there.
const side = () => Math.min(960, Math.ceil(480 * devicePixelRatio))

class Thumbs {
  // Each scene's picture and the first revision of its film, since scenes of other films can have the same id.
  #pictures = $state.raw(new Map<string, { url: string; film: number }>())
  #made = new Map<string, unknown[]>() // what each picture depended on
  #queue: string[] = []
  #busy = false

  want(scene: Scene) {
    const [made, now] = [this.#made.get(scene.id), shownBy(scene)]
    if (
      (made?.length === now.length && made.every((part, index) => part === now[index])) ||
      this.#queue.includes(scene.id)
    )
      return
    this.#queue.push(scene.id)
    if (!this.#busy) this.#work()
  }
  url(id: string) {
    const picture = this.#pictures.get(id)
    return picture?.film === film.first ? picture.url : undefined
  }

  async #work() {
    this.#busy = true
    // Edits often come in quick succession, so this waits until the film rests.
    for (let id; (id = this.#queue.shift());) {
      let revision = -1
      while (revision !== film.revision) {
        revision = film.revision
        await new Promise(done => setTimeout(done, this.#made.has(id) ? 900 : 60))
      }
      // The scene may have moved meanwhile, or the frames may have other lengths.
      const scene = film.project.scenes.find(scene => scene.id === id)
      if (!scene) continue
      const frame = middleOf(scene)
      const bytes = await call('stage_scene_thumbnail', { revision, frame, side: side() }).catch(() => null)
      this.#made.set(id, shownBy(scene))
      if (bytes?.byteLength) this.#keep(id, URL.createObjectURL(new Blob([bytes], { type: 'image/png' })))
    }
    this.#busy = false
  }
  // Also removes the pictures of scenes that no longer exist.
  #keep(scene: string, url: string) {
    const there = new Set(film.project.scenes.map(({ id }) => id))
    const old = [...this.#pictures]
    this.#pictures = new Map([...old.filter(([id]) => there.has(id)), [scene, { url, film: film.first }]])
    for (const [id, { url }] of old) if (this.#pictures.get(id)?.url !== url) URL.revokeObjectURL(url)
    for (const id of this.#made.keys()) if (!there.has(id)) this.#made.delete(id)
  }
}
export const thumbs = new Thumbs()
