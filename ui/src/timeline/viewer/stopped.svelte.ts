// Modules that are switched off in a film, because they ended the editor there. Only code of users and agents can do that:
// it runs in the page's process, and may take too much memory or time.
//
// What runs is noted until it has answered. If a page finds such a note when it starts, the previous page ended meanwhile.
// As that can have other reasons too, the noted modules stay off only until each has been tried alone (trying.ts).
import { Pref } from '../../kit/prefs.svelte'
import type { TimelineModule } from '../scene/modules'

export interface Run {
  film: string
  module: string
  title: string
  changed: number // when its code was last saved
  frame: number
  tried?: boolean // it had ended a page before, but not in its trial
}
const most = 100 // switched off modules to remember

class Stopped {
  #noted = new Pref<Run[]>('cut-runs', [])
  #off = new Pref<Run[]>('cut-off', [])
  doubted = $state.raw<readonly Run[]>([]) // to be tried

  constructor() {
    // Several pictures may have run the same module.
    const left = [...new Map(this.#noted.value.map(run => [`${run.film} ${run.module}`, run])).values()]
    this.#noted.value = []
    this.doubted = left.filter(({ tried }) => !tried)
    this.#add(left.filter(({ tried }) => tried))
  }
  #add(runs: Run[]) {
    if (runs.length) this.#off.value = [...this.#off.value, ...runs].slice(-most)
  }

  get some() {
    return this.#off.value.length > 0
  }
  in = (film: string | null) => this.#off.value.filter(run => run.film === film)
  // A module is on again once its code has been changed.
  has = (film: string | null, { id, updated_at = 0 }: Pick<TimelineModule, 'id' | 'updated_at'>) =>
    [...this.#off.value, ...this.doubted].some(
      run => run.film === film && run.module === id && run.changed === updated_at,
    )

  // Notes modules that are about to run. The returned function takes the note back.
  #running = new Set<Run>()
  #tried = new Set<string>()
  note(film: string, frame: number, modules: readonly TimelineModule[]): () => void {
    if (performance.now() < this.#leaves) return () => {}
    const runs = modules.map(({ id, title, updated_at: changed = 0 }): Run => {
      const run = { film, module: id, title, changed, frame }
      return this.#tried.has(id) ? { ...run, tried: true } : run
    })
    const write = () => runs.length && (this.#noted.value = [...this.#running])
    runs.forEach(run => this.#running.add(run))
    write()
    return () => {
      runs.forEach(run => this.#running.delete(run))
      write()
    }
  }
  // The page or the program is about to end on purpose, which may still be called off.
  #leaves = 0
  leave = () => {
    this.#leaves = performance.now() + 5000
    this.#running.clear()
    this.#noted.value = []
  }
  judge(run: Run, isFaulty: boolean) {
    if (!this.doubted.includes(run)) return // the user has switched it on meanwhile
    if (isFaulty) this.#add([run])
    else this.#tried.add(run.module)
    this.doubted = this.doubted.filter(other => other !== run)
  }

  // Switches modules on again, by default all of the film.
  allow(film: string | null, module?: string) {
    const stays = (run: Run) => run.film !== film || (module !== undefined && run.module !== module)
    this.#off.value = this.#off.value.filter(stays)
    this.doubted = this.doubted.filter(stays)
  }
  forgetChanged = (modules: readonly Pick<TimelineModule, 'id' | 'updated_at'>[]) => {
    const now = new Map(modules.map(({ id, updated_at }) => [id, updated_at]))
    this.#off.value = this.#off.value.filter(({ module, changed }) => now.get(module) === changed)
  }
}
export const stopped = new Stopped()
