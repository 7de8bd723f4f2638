// Sizes, lengths and small pictures of the film's media.
import { call } from '../../native/native'
import type { Media } from '../document/document'
import type { Facts } from '../edits/place'

interface Known {
  facts: Facts | null
  url: string | null
  missing: boolean
}

// Tries again after failures, because media can be missing for a moment while an import is combined into one step.
export async function patiently<T>(ask: () => Promise<T>): Promise<T> {
  for (let tries = 3; ; tries--) {
    try {
      return await ask()
    } catch (failure) {
      if (!tries) throw failure
      await new Promise(done => setTimeout(done, 400))
    }
  }
}

class MediaFacts {
  #known = $state.raw(new Map<string, Known>())
  #asked = new Map<string, Promise<Facts>>()

  // Returns what is known about a medium. If another file gets the same id, it counts as a new one.
  of = (media: Media): Known | undefined => this.#known.get(this.#key(media))
  #key = ({ id, path }: Media) => `${id} ${path}`

  ask(media: Media): Promise<Facts> {
    const key = this.#key(media)
    let asked = this.#asked.get(key)
    if (!asked) {
      asked = this.#read(media, key)
      this.#asked.set(key, asked)
      // Tries again later, because the file may come back.
      asked.catch(() => setTimeout(() => this.#asked.delete(key), 5000))
    }
    return asked
  }
  async #read(media: Media, key: string): Promise<Facts> {
    const note = (known: Known) => (this.#known = new Map(this.#known).set(key, known))
    try {
      const facts = (await patiently(() => call('stage_media_info', { media: media.id }))) as Facts
      note({ facts, url: null, missing: false })
      if (media.kind !== 'audio') {
        patiently(() => call('stage_media_thumbnail', { media: media.id, tile: media.kind === 'video' ? 10 : 0 })).then(
          bytes => note({ facts, url: URL.createObjectURL(new Blob([bytes], { type: 'image/png' })), missing: false }),
          () => {},
        )
      }
      return facts
    } catch (failure) {
      note({ facts: null, url: null, missing: true })
      throw failure
    }
  }
}
export const mediaFacts = new MediaFacts()
