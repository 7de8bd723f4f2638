// The available voices, and which voice read which text. Only pages remember the latter.
import { Pref } from '../kit/prefs.svelte'
import type { SoundVoice } from '../native/commands'
import { refusal } from '../native/errors'
import { call } from '../native/native'
import { speaks, voicesOf } from './voicelist'

const most = 500 // readings whose voice is remembered

class Voices {
  // If the service doesn't answer, the last list is used.
  #rows = new Pref<SoundVoice[]>('sound-voices', [])
  #chosen = new Pref('sound-voice', '')
  #readers = new Pref<[key: string, name: string][]>('sound-readers', [])
  lang = new Pref('sound-language', 'ko')
  fault = $state('')
  known = $state(false)

  list = $derived(voicesOf(this.#rows.value))
  shown = $derived(this.list.filter(voice => speaks(voice, this.lang.value)))
  chosen = $derived(this.shown.find(({ id }) => id === this.#chosen.value) ?? this.shown[0])
  choose = (id: string) => (this.#chosen.value = id)

  read = () =>
    call('sound_voices')
      .then(
        rows => {
          this.#rows.value = rows
          this.fault = ''
        },
        failure => {
          this.fault = refusal(failure).message
        },
      )
      .finally(() => (this.known = true))

  #names = $derived(new Map(this.#readers.value))
  readerOf = (key: string) => this.#names.get(key)
  note(key: string, name: string) {
    this.#readers.value = [
      [key, name] as [string, string],
      ...this.#readers.value.filter(other => other[0] !== key),
    ].slice(0, most)
  }
}
export const voices = new Voices()
