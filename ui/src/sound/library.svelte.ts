// The sound library, shared by its pages.
import { SvelteMap } from 'svelte/reactivity'
import { stemOf } from '../film/edits/place'
import { extensionsOf } from '../kit/files'
import { Pref } from '../kit/prefs.svelte'
import { floating } from '../kit/floating/floating.svelte'
import type { SoundList } from '../native/commands'
import { refusal } from '../native/errors'
import { call, on, shell } from '../native/native'
import { beforeQuitting } from '../native/requests'
import { allSounds, keptKey, withoutIntro, type Job, type Kind, type Sound } from './sounds'

const extensions = [...extensionsOf('audio'), ...extensionsOf('video')]

class Library {
  list = $state.raw<SoundList | null>(null)
  fault = $state('')
  words = $state('') // the search text
  current = $state('') // the key of the sound that was selected last
  jobs = $state.raw<Job[]>([])
  over = $state(false) // files are being dragged over the window
  #favourites = new Pref<string[]>('sound-favourites', [])
  #lengths = new Pref<string[]>('sound-lengths', []) // keys of music that the user keeps
  #names = new Pref<Record<string, string>>('sound-names', {}) // by these keys
  #kept = $derived(this.#lengths.value.map(keptKey))
  // deleted sounds that can still be restored, with the function for that
  #leaving = new SvelteMap<string, () => void>()
  #numbers = 0

  sounds = $derived.by((): Sound[] =>
    this.list ? allSounds(this.list, this.#kept, this.#names.value).filter(sound => !this.#leaving.has(sound.key)) : [],
  )
  chosen = $derived(this.sounds.find(sound => sound.key === this.current))

  read = () =>
    call('sound_list').then(
      list => {
        this.list = list
        this.fault = ''
      },
      failure => {
        this.fault = refusal(failure).message
      },
    )

  // Returns the program's own music for a film that starts with it: its key, and how many seconds of it to skip.
  async opening(key: string) {
    if (!this.list) await this.read()
    return withoutIntro(key, this.list?.moods ?? [])
  }

  isFavourite = (key: string) => this.#favourites.value.includes(key)
  favour(key: string, wanted = !this.isFavourite(key)) {
    const others = this.#favourites.value.filter(other => other !== key)
    this.#favourites.value = wanted ? [key, ...others] : others
  }
  keepLength(key: string) {
    this.current = keptKey(key)
    this.#lengths.value = [this.current, ...this.#kept.filter(other => other !== this.current)]
  }

  // ---- Adding sounds

  // Runs the task and shows a row for it. If it fails, the row remains and shows the reason.
  async work(about: Pick<Job, 'kind' | 'title' | 'about' | 'failed'>, run: () => Promise<unknown>): Promise<void> {
    const id = ++this.#numbers
    const change = (part: Partial<Job>) =>
      (this.jobs = this.jobs.map(job => (job.id === id ? { ...job, ...part } : job)))
    const again = async () => {
      change({ since: Date.now(), fault: null })
      try {
        await run()
        await this.read()
        this.drop(id)
      } catch (failure) {
        change({ fault: refusal(failure) })
      }
    }
    this.jobs = [{ ...about, id, since: Date.now(), fault: null, again }, ...this.jobs]
    await again()
  }
  drop(id: number) {
    this.jobs = this.jobs.filter(job => job.id !== id)
  }

  async choose(kind: Kind) {
    const filters = [{ name: '소리', extensions }]
    const asked = shell<string[]>('open_files', { title: '소리 가져오기', many: true, filters })
    const paths = await asked.catch(failure => void floating.complain(refusal(failure).message))
    if (paths) this.bring(kind, paths)
  }
  bring(kind: Kind, paths: readonly string[]) {
    let before: Promise<unknown> = Promise.resolve()
    for (const path of paths) {
      const turn = before
      before = this.work({ kind, title: stemOf(path), about: '가져오는 중', failed: '가져오지 못함' }, () =>
        turn.then(() => this.#import(path, kind)),
      )
    }
  }
  async #import(path: string, kind: Kind) {
    const [sound] = await call('sound_import', { paths: [path], kind }).catch(failure => {
      throw refusal(refusal(failure).message.replace(`${path}: `, ''))
    })
    this.#leaving.get(sound!.key)?.() // it was about to be deleted
    this.current = sound!.key
  }
  // Follows files that are dragged over the window.
  follow(dropped: (paths: string[], x: number, y: number) => void): () => void {
    return on('app://files', (event: { kind: 'move' | 'leave' | 'drop'; x: number; y: number; paths: string[] }) => {
      this.over = event.kind === 'move'
      if (event.kind === 'drop') dropped(event.paths, event.x, event.y)
    })
  }

  // ---- Changing sounds

  async rename(sound: Sound, title: string) {
    if (sound.kept) return void (this.#names.value = { ...this.#names.value, [sound.key]: title.trim() })
    await call('sound_rename', { key: sound.key, title })
    await this.read()
  }

  // Deletes the sound after a moment, unless this is undone.
  remove(sound: Sound) {
    if (sound.kept) {
      const before = this.#lengths.value
      this.#lengths.value = this.#kept.filter(key => key !== sound.key)
      return floating.say(`“${sound.title}” 지움`, { name: '되돌리기', run: () => (this.#lengths.value = before) })
    }
    const stay = () => {
      clearTimeout(timer)
      off()
      this.#leaving.delete(sound.key)
    }
    const finish = async () => {
      clearTimeout(timer)
      await call('sound_remove', { key: sound.key }).catch(failure => floating.complain(refusal(failure).message))
      await this.read()
      stay()
    }
    const timer = setTimeout(finish, 6000)
    const off = beforeQuitting(finish)
    this.#leaving.set(sound.key, stay)
    floating.say(`“${sound.title}” 지움`, { name: '되돌리기', run: stay })
  }
}
export const library = new Library()
