// What bars show of their media: pictures of a film, the volume of a sound. Requested when a bar becomes visible.
import type { Layer } from '../../film/document/document'
import { film } from '../../film/film.svelte'
import { patiently } from '../../film/files/media.svelte'
import { sourceOf } from '../../film/document/source'
import type { Filling } from '../../kit/timeline/draw'
import { call } from '../../native/native'

const tiles = 60 // pictures per film
const most = 400 // number of bars and pictures that are kept

class Fillings {
  turn = $state(0) // changes when something has arrived
  #made = new Map<string, Uint8Array | ImageBitmap | number | null>() // null: on its way, or doesn't exist
  #names = new WeakMap<Layer, string>()
  #queue: { name: string; ask: () => Promise<void> }[] = []
  #busy = false

  of = (layer: Layer): Filling | undefined => {
    if (layer.kind.type !== 'media') return undefined
    const media = film.project.media?.find(item => item.id === layer.kind.media)
    if (!media) return undefined
    if (media.kind === 'audio') {
      // The name contains only what affects the sound, so that other changes don't request it again.
      let name = this.#names.get(layer)
      if (!name) {
        const heard = Object.entries({ ...layer.props, ...layer.channels }).filter(([prop]) =>
          /^(audio|media|time)\./.test(prop),
        )
        this.#names.set(
          layer,
          (name = `wave ${media.path} ${JSON.stringify([layer.range.end - layer.range.start, heard])}`),
        )
      }
      const peaks = this.#get(
        name,
        async () => new Uint8Array(await call('stage_waveform', { revision: film.revision, layer: layer.id })),
      )
      return peaks instanceof Uint8Array && peaks.length ? { peaks } : undefined
    }
    const length =
      media.kind === 'image'
        ? 0
        : this.#get(`length ${media.path}`, async () =>
            Number(((await call('stage_media_info', { media: media.id })) as { duration: number }).duration),
          )
    if (typeof length !== 'number') return undefined
    const tile = (seconds: number) => {
      const index = length ? Math.max(0, Math.min(tiles - 1, Math.floor((seconds / length) * tiles))) : 0
      const picture = this.#get(`tile ${media.path} ${index}`, async () =>
        createImageBitmap(new Blob([await call('stage_media_thumbnail', { media: media.id, tile: index })])),
      )
      return picture instanceof ImageBitmap ? picture : undefined
    }
    return { strip: { ...sourceOf(layer), tile } }
  }

  #get(name: string, make: () => Promise<Uint8Array | ImageBitmap | number>) {
    const known = this.#made.get(name)
    if (known !== undefined) return known
    this.#made.set(name, null)
    // Removes the oldest ones. If they are still visible, they are requested again.
    if (this.#made.size > most) this.#made.delete(this.#made.keys().next().value!)
    this.#queue.push({
      name,
      ask: async () => {
        const made = await patiently(make).catch(() => null)
        if (made === null) return
        this.#made.set(name, made)
        this.turn++
      },
    })
    // Drops the oldest requests, whose bars have probably been scrolled out of view.
    if (this.#queue.length > 90) this.#made.delete(this.#queue.shift()!.name)
    if (!this.#busy) this.#work()
    return null
  }
  async #work() {
    this.#busy = true
    for (let next; (next = this.#queue.shift());) await next.ask()
    this.#busy = false
  }
}
export const fillings = new Fillings()
