// Waveforms of the visible sounds. They are calculated from the files and stored for the next run.
import { SvelteMap } from 'svelte/reactivity'
import { store } from '../kit/prefs.svelte'
import { call } from '../native/native'
import type { Sound } from './sounds'
import { bars, packed, peaks, wavPeaks, withoutTail } from './wave'

const most = 600 // about 400 bytes each
const largest = 40 << 20 // bytes of a compressed file, about an hour of music
const flat = packed(new Float32Array(bars)) // of silence, and of files that can't be read
const longest = 1200 // seconds; fetching a whole film for a small picture would take too long

// If the sound of a key was replaced, it needs a new waveform.
const idOf = (sound: Sound) => `${sound.key} ${sound.made}`

async function outline(bytes: ArrayBuffer): Promise<Float32Array> {
  const plain = wavPeaks(bytes)
  if (plain || bytes.byteLength > largest) return plain ?? new Float32Array(bars)
  const audio = await new OfflineAudioContext(1, 1, 8000).decodeAudioData(withoutTail(bytes).slice(0))
  return peaks(audio.getChannelData(0))
}

class Waves {
  #known = new SvelteMap<string, string>()
  #waiting: Sound[] = []
  #busy = 0
  #saving = 0

  constructor() {
    try {
      const kept: [string, string][] = JSON.parse(localStorage.getItem('sound-waves') ?? '[]')
      for (const [id, wave] of kept) if (wave !== flat) this.#known.set(id, wave)
    } catch {
      /* they are calculated again */
    }
  }
  of = (sound: Sound): string | undefined => this.#known.get(idOf(sound))

  // Called when a row becomes visible. The returned function must be called when it disappears.
  want(sound: Sound): (() => void) | undefined {
    if (this.#known.has(idOf(sound)) || sound.seconds > longest) return
    this.#waiting.push(sound)
    this.#next()
    return () => (this.#waiting = this.#waiting.filter(other => other !== sound))
  }
  async learn(sound: Sound, bytes: ArrayBuffer) {
    if (this.#known.has(idOf(sound))) return
    this.#known.set(idOf(sound), await outline(bytes).then(packed, () => flat))
    clearTimeout(this.#saving)
    this.#saving = window.setTimeout(() => store('sound-waves', JSON.stringify([...this.#known].slice(-most))), 500)
  }

  async #next() {
    if (this.#busy === 3) return
    this.#busy++
    for (let sound; (sound = this.#waiting.shift());) {
      await call('sound_bytes', { key: sound.key }).then(
        bytes => this.learn(sound!, bytes as ArrayBuffer),
        () => {},
      )
    }
    this.#busy--
  }
}
export const waves = new Waves()
