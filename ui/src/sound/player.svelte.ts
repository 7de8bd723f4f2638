// The one player of all sound pages: it plays on while they change.
import { Pref } from '../kit/prefs.svelte'
import { refusal } from '../native/errors'
import { call } from '../native/native'
import type { Sound } from './sounds'
import { audioType } from './wave'
import { waves } from './waves.svelte'

class Player {
  sound = $state.raw<Sound | null>(null)
  playing = $state(false)
  loading = $state(false)
  at = $state(0) // seconds
  length = $state(0)
  fault = $state.raw<{ key: string; text: string } | null>(null)
  #volume = new Pref('sound-volume', 0.7)
  #repeat = new Pref('sound-repeat', false)
  #audio = new Audio()
  #frame = 0
  #address = ''

  constructor() {
    const audio = this.#audio
    audio.volume = this.#volume.value
    audio.loop = this.#repeat.value
    audio.onplay = () => {
      this.playing = true
      this.#follow()
    }
    audio.onpause = () => {
      this.playing = false
      this.#follow()
    }
    audio.onended = () => {
      this.playing = false
      audio.currentTime = 0
    }
    audio.onseeked = () => (this.at = audio.currentTime)
    audio.onloadedmetadata = () => {
      if (Number.isFinite(audio.duration)) this.length = audio.duration
    }
    audio.onerror = () => {
      if (this.sound) this.#fail('이 소리를 틀 수 없습니다')
    }
  }
  get volume() {
    return this.#volume.value
  }
  set volume(value: number) {
    this.#volume.value = this.#audio.volume = Math.min(1, Math.max(0, value))
  }
  get repeat() {
    return this.#repeat.value
  }
  set repeat(value: boolean) {
    this.#repeat.value = this.#audio.loop = value
  }

  async play(sound: Sound) {
    this.fault = null
    if (this.sound?.key === sound.key && this.#audio.src) {
      return this.#start()
    }
    this.#audio.pause()
    this.#audio.removeAttribute('src')
    this.sound = sound
    this.at = 0
    this.length = sound.seconds
    const slow = setTimeout(() => (this.loading = this.sound === sound), 300)
    try {
      const bytes = (await call('sound_bytes', { key: sound.key })) as ArrayBuffer
      if (this.sound !== sound) return
      URL.revokeObjectURL(this.#address)
      this.#address = this.#audio.src = URL.createObjectURL(new Blob([bytes], { type: audioType(bytes) }))
      this.#start()
      waves.learn(sound, bytes)
    } catch (failure) {
      if (this.sound === sound) this.#fail(refusal(failure).message)
    } finally {
      clearTimeout(slow)
      if (this.sound === sound) this.loading = false
    }
  }
  pause() {
    this.#audio.pause()
  }
  toggle(sound = this.sound) {
    if (!sound) return
    if (this.playing && this.sound?.key === sound.key) this.pause()
    else this.play(sound)
  }
  seek(seconds: number) {
    if (!this.#audio.src) return
    this.#audio.currentTime = this.at = Math.min(this.length, Math.max(0, seconds))
  }
  // It has been deleted.
  forget(key: string) {
    if (this.sound?.key !== key) return
    this.sound = null
    this.#audio.pause()
    this.#audio.removeAttribute('src')
  }

  // Why it can't be played is told by the element itself.
  #start = () => this.#audio.play().catch(() => {})
  #fail(text: string) {
    this.playing = false
    this.fault = { key: this.sound!.key, text }
  }
  #follow = () => {
    cancelAnimationFrame(this.#frame)
    this.at = this.#audio.currentTime
    if (this.playing) this.#frame = requestAnimationFrame(this.#follow)
  }
}
export const player = new Player()
