// The transcripts of the project's files. The program stores them and transcribes each file only once.
import { refusal } from '../../native/errors'
import { call } from '../../native/native'
import type { EditorMediaEntry, SpeechTranscript } from '../../native/commands'
import { Pref } from '../../kit/prefs.svelte'

const most = 500 // how many transcribed files are remembered
const nameOf = ({ id, path }: EditorMediaEntry) => `${id} ${path}`

class Speech {
  #known = $state.raw<ReadonlyMap<string, SpeechTranscript>>(new Map())
  #before = new Pref<string[]>('cut-heard', [])
  working = $state.raw<readonly string[]>([])
  fault = $state('')

  #silent = new Set<string>() // files of which only the pauses are known

  of = (media: EditorMediaEntry) => this.#known.get(nameOf(media))
  hasWords = (media: EditorMediaEntry) => !!this.of(media) && !this.#silent.has(nameOf(media))
  isWorking = (media: EditorMediaEntry) => this.working.includes(nameOf(media))

  // Without `words`, only pauses are found, which needs no speech model.
  async hear(media: EditorMediaEntry, words = true) {
    const name = nameOf(media)
    if (this.working.includes(name)) return
    this.working = [...this.working, name]
    this.fault = ''
    try {
      const heard = (await call('editor_speech', { id: media.id, hearWords: words })) as SpeechTranscript
      if (words) this.#silent.delete(name)
      else this.#silent.add(name)
      this.#known = new Map(this.#known).set(name, heard)
      if (words) this.#before.value = [name, ...this.#before.value.filter(other => other !== name)].slice(0, most)
    } catch (failure) {
      this.fault = `${media.name}: ${refusal(failure).message}`
      this.#before.value = this.#before.value.filter(other => !other.endsWith(` ${media.path}`)) // or `recall` would try forever
    }
    this.working = this.working.filter(other => other !== name)
  }
  // Loads transcripts that were made in an earlier session, or in a project of which this one is a copy.
  recall(all: readonly EditorMediaEntry[]) {
    const wasHeard = ({ path }: EditorMediaEntry) => this.#before.value.some(name => name.endsWith(` ${path}`))
    for (const media of all)
      if (!this.hasWords(media) && !this.isWorking(media) && wasHeard(media)) void this.hear(media)
  }
}
export const speech = new Speech()
