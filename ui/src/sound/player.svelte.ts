// The player that all sound pages share. It continues while pages change.
import { Pref } from '../kit/prefs.svelte'
import { refusal } from '../native/errors'
import { call, on } from '../native/native'
import type { Sound } from './sounds'
import { audioType, withoutTail } from './wave'
import { waves } from './waves.svelte'

class Player {
  sound = $state.raw<Sound | null>(null)
  playing = $state(false)
  loading = $state(false)
  at = $state(0) // position in seconds
  length = $state(0)
  fault = $state.raw<{ key: string; text: string } | null>(null)
  #volume = new Pref('sound-volume', 0.7)
  #repeat = new Pref('sound-repeat', false)
  #audio: HTMLAudioElement | null = null // a new one for each sound, so that late events of earlier ones are ignored
  #frame = 0
  #address = ''

  // The web view refuses about one in five large files, but plays them when asked again.
  #open(bytes: ArrayBuffer, tries = 5) {
    const audio = new Audio()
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
      if (Number.isFinite(audio.duration) && audio.duration > 0) this.length = audio.duration
    }
    audio.onerror = () => {
      const wanted = !audio.paused
      this.#close() // so that the next click tries again
      if (tries === 1) return this.#fail('이 소리를 틀 수 없습니다')
      this.#open(bytes, tries - 1)
      if (wanted) this.#start()
    }
    this.#address = audio.src = URL.createObjectURL(new Blob([withoutTail(bytes)], { type: audioType(bytes) }))
    this.#audio = audio
  }
  #close() {
    const audio = this.#audio
    this.#audio = null
    this.playing = false
    cancelAnimationFrame(this.#frame)
    if (!audio) return
    audio.onplay = audio.onpause = audio.onended = audio.onseeked = audio.onloadedmetadata = audio.onerror = null
    audio.pause()
    audio.removeAttribute('src')
    audio.load() // releases the sound device
    URL.revokeObjectURL(this.#address)
  }
  get volume() {
    return this.#volume.value
  }
  set volume(value: number) {
    this.#volume.value = Math.min(1, Math.max(0, value))
    if (this.#audio) this.#audio.volume = this.#volume.value
  }
  get repeat() {
    return this.#repeat.value
  }
  set repeat(value: boolean) {
    this.#repeat.value = value
    if (this.#audio) this.#audio.loop = value
  }

  async play(sound: Sound) {
    this.fault = null
    if (this.sound?.key === sound.key && this.#audio) return this.#start()
    this.#close()
    this.sound = sound
    this.at = 0
    this.length = sound.seconds
    const slow = setTimeout(() => (this.loading = this.sound === sound), 300)
    try {
      const bytes = (await call('sound_bytes', { key: sound.key })) as ArrayBuffer
      if (this.sound !== sound) return
      this.#close() // there may have been a second click meanwhile
      this.#open(bytes)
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
    this.#audio?.pause()
  }
  toggle(sound = this.sound) {
    if (!sound) return
    if (this.playing && this.sound?.key === sound.key) this.pause()
    else this.play(sound)
  }
  seek(seconds: number) {
    if (!this.#audio) return
    this.#audio.currentTime = this.at = Math.min(this.length, Math.max(0, seconds))
  }
  // Call it after the sound was deleted.
  forget(key: string) {
    if (this.sound?.key !== key) return
    this.sound = null
    this.#close()
  }

  // If playing fails, the element's own error event reports it.
  #start = () => this.#audio?.play().catch(() => {})
  #fail(text: string) {
    this.playing = false
    this.fault = { key: this.sound!.key, text }
  }
  #follow = () => {
    cancelAnimationFrame(this.#frame)
    this.at = this.#audio?.currentTime ?? 0
    this.length = Math.max(this.length, this.at) // some files don't contain their length
    if (this.playing) this.#frame = requestAnimationFrame(this.#follow)
  }
}
export const player = new Player()
on('app://hidden', () => player.pause())
