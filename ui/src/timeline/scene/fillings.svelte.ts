// Pictures and waveforms for the clips in the lanes. They are loaded when a clip becomes visible.
import { sourceTime } from '../../frames/player/source'
import type { EditorMediaEntry } from '../../native/commands'
import { call, on } from '../../native/native'
import { reel } from './reel.svelte'
import type { Clip } from './scene'

const tiles = 60 // pictures per film
const perSecond = 100 // loudness values per second of sound

class Fillings {
  turn = $state(0) // changes when something has loaded
  #strips = new Map<string, ImageBitmap[] | null>() // null while it is loading, or if there is none
  #peaks = new Map<string, Uint8Array | null>()
  #heard = new WeakMap<Clip, { of: Uint8Array; peaks: Uint8Array }>()
  #project: string | null = null // the project that the files belong to
  #wait: ReturnType<typeof setTimeout> | undefined

  #get<T>(known: Map<string, T | null>, name: string, make: () => Promise<T>): T | null {
    if (reel.id !== this.#project) {
      this.#project = reel.id
      for (const known of [this.#strips, this.#peaks]) known.clear()
    }
    const found = known.get(name)
    if (found !== undefined) return found
    known.set(name, null)
    make().then(
      made => {
        known.set(name, made)
        // Hundreds of files may load one after another, and each turn draws all lanes again.
        this.#wait ??= setTimeout(() => {
          this.#wait = undefined
          this.turn++
        }, 200)
      },
      () => {},
    )
    return null
  }

  // Returns the picture at a second of the source.
  tile(media: EditorMediaEntry, seconds: number): ImageBitmap | undefined {
    if (media.missing || !media.strip_url) return undefined
    const strip = this.#get(this.#strips, `${media.strip_url} ${media.path}`, () => readStrip(media))
    if (!strip?.length) return undefined
    const at = media.duration ? Math.floor((seconds / media.duration) * strip.length) : 0
    return strip[Math.max(0, Math.min(strip.length - 1, at))]
  }

  // Returns the loudness of the clip as it is played, from its start to its end.
  peaks(clip: Clip, media: EditorMediaEntry, fps: number): Uint8Array | undefined {
    if (media.missing || !media.has_audio) return undefined
    const all = this.#get(
      this.#peaks,
      `${media.id} ${media.path}`,
      async () => new Uint8Array(await call('editor_media_peaks', { id: media.id })),
    )
    if (!all?.length) return undefined
    const known = this.#heard.get(clip)
    if (known?.of === all) return known.peaks
    const seconds = (clip.end_frame - clip.start_frame) / fps
    const count = Math.max(1, Math.min(20000, Math.round(seconds * perSecond)))
    const at = (index: number) => Math.round(sourceTime(clip, (index / count) * seconds, 0) * perSecond)
    const peaks = new Uint8Array(count)
    for (let index = 0, from = at(0); index < count; index++) {
      const to = at(index + 1)
      // For fast playback, the loudest value of each step is used.
      for (let place = Math.min(from, to); place < Math.max(from, to, Math.min(from, to) + 1); place++)
        peaks[index] = Math.max(peaks[index]!, all[place] ?? 0)
      from = to
    }
    this.#heard.set(clip, { of: all, peaks })
    return peaks
  }

  // Runs while the page is open. Files that couldn't be loaded before may be available now.
  follow = () =>
    on('editor-media://ready', () => {
      for (const known of [this.#strips, this.#peaks]) for (const [name, made] of known) if (!made) known.delete(name)
      this.turn++
    })
}

// Web views open only six connections to the media server. Making a strip can take many seconds, and the film's own picture
// mustn't wait until all strips are made.
let last: Promise<unknown> = Promise.resolve()

async function readStrip({ strip_url, kind }: EditorMediaEntry): Promise<ImageBitmap[]> {
  const image = new Image()
  image.crossOrigin = 'anonymous' // otherwise the pixels couldn't be read
  const read = last.then(() => {
    image.src = strip_url
    return image.decode()
  })
  last = read.catch(() => {})
  await read
  if (kind === 'image') return [await createImageBitmap(image)]
  const width = image.naturalWidth / tiles
  return Promise.all(
    Array.from({ length: tiles }, (_, at) => createImageBitmap(image, at * width, 0, width, image.naturalHeight)),
  )
}
export const fillings = new Fillings()
