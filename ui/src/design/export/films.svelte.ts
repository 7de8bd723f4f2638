// Exports films, and continues when the dialog is closed.
import { floating } from '../../kit/floating/floating.svelte'
import { quoted } from '../../kit/korean'
import { refusal } from '../../native/errors'
import type { Design } from '../document/schema'
import { exportFilm, type Film } from './mp4'

class Films {
  now = $state.raw<{ name: string; progress: number } | null>(null)
  #stop = new AbortController()

  async start(design: Design, id: string, film: Omit<Film, 'progress' | 'signal'>) {
    const name = film.path.slice(film.path.lastIndexOf('/') + 1)
    this.#stop = new AbortController()
    this.now = { name, progress: 0 }
    try {
      await exportFilm(design, id, {
        ...film,
        signal: this.#stop.signal,
        progress: progress => {
          this.now = { name, progress }
        },
      })
      floating.say(`${quoted(name)} 저장했습니다`)
    } catch (failure) {
      if (!this.#stop.signal.aborted) floating.complain(`${name}: ${refusal(failure).message}`)
    } finally {
      this.now = null
    }
  }
  cancel = () => this.#stop.abort()
}
export const films = new Films()
