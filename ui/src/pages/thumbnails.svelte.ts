// Small pictures of the designs in the gallery, in the aspect ratios that they have there.
import { files, type DesignFile } from '../design/files'

interface Thumbnail {
  url: string
  shape: number
}
const at_once = 4

export class Thumbnails {
  #all = $state.raw<ReadonlyMap<string, Thumbnail>>(new Map())
  readonly #made = new Map<string, number>() // when the designs were saved whose pictures are loaded or loading
  #closed = false

  of = (name: string) => this.#all.get(name)

  // Loads the top ones first. Changed designs get new pictures.
  async read(designs: readonly DesignFile[]) {
    const wanted = designs.filter(file => file.hasThumbnail && this.#made.get(file.name) !== file.modifiedMs)
    const next = async (): Promise<void> => {
      const file = this.#closed ? undefined : wanted.shift()
      if (!file) return
      this.#made.set(file.name, file.modifiedMs)
      await this.#show(file)
      return next()
    }
    await Promise.all(Array.from({ length: at_once }, next))
  }
  async #show({ name, modifiedMs }: DesignFile) {
    const picture = await files.thumbnail(name).catch(() => null)
    const bitmap = picture && (await createImageBitmap(picture).catch(() => null)) // the picture may be damaged
    if (!bitmap) return
    const shape = Math.max(0.62, Math.min(2.4, bitmap.width / bitmap.height))
    bitmap.close()
    // Meanwhile the page may have been closed or the design saved again.
    if (this.#closed || this.#made.get(name) !== modifiedMs) return
    const old = this.of(name)
    this.#all = new Map(this.#all).set(name, { url: URL.createObjectURL(picture), shape })
    if (old) URL.revokeObjectURL(old.url)
  }
  close() {
    this.#closed = true
    this.#all.forEach(({ url }) => URL.revokeObjectURL(url))
  }
}
