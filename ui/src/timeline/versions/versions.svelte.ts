// The earlier versions of the open project: their list, the one that the user looks at, and restoring one.
import type { EditorVersionInfo } from '../../native/commands'
import { refusal } from '../../native/errors'
import { call } from '../../native/native'
import { floating } from '../../kit/floating/floating.svelte'
import { opened } from '../scene/opening'
import { reel } from '../scene/reel.svelte'
import type { Scene } from '../scene/scene'
import { selection } from '../scene/selection.svelte'
import { ui } from '../scene/ui.svelte'
import { whenText } from './changes'

class Versions {
  list = $state.raw<readonly EditorVersionInfo[] | null>(null)
  fault = $state('')
  scene = $state.raw<Scene | null>(null) // the version that the user looks at
  comparing = $state(false) // whether the present film is shown instead, for comparison
  readonly looked = $derived(this.list?.find(({ id }) => id === ui.version))
  readonly when = $derived(this.looked ? whenText(this.looked.at) : '')

  read = async () => {
    const project = reel.id
    if (!project) return
    try {
      // Projects begin with an empty film, to which nobody returns.
      const list = (await call('editor_version_list', { id: project })).filter(({ clips }) => clips > 0)
      if (project !== reel.id) return
      ;[this.list, this.fault] = [list, '']
      const there = new Set(list.map(({ id }) => id))
      for (const id of this.#scenes.keys()) if (!there.has(id)) this.#scenes.delete(id)
    } catch (failure) {
      this.fault = refusal(failure).message
    }
  }

  // Versions never change, and their strips are shown repeatedly, so they are kept.
  #scenes = new Map<number, Promise<Scene>>()
  sceneOf(version: number): Promise<Scene> {
    let known = this.#scenes.get(version)
    if (!known) {
      known = call('editor_version_load', { version }).then(async stored => {
        const scene = opened(stored as Scene)
        await reel.learnFiles(scene)
        return scene
      })
      known.catch(() => this.#scenes.delete(version))
      this.#scenes.set(version, known)
    }
    return known
  }

  async look(version: number) {
    if (ui.version === version) return this.leave()
    const project = reel.id
    try {
      const scene = await this.sceneOf(version)
      if (project !== reel.id) return
      selection.clear()
      if (ui.view === 'storyboard') ui.view = 'render'
      ui.version = version
      this.comparing = false
      this.scene = reel.looked = scene
    } catch (failure) {
      floating.complain(refusal(failure).message)
    }
  }
  compare() {
    this.comparing = !this.comparing
    reel.looked = this.comparing ? reel.scene : this.scene
  }
  leave = () => {
    ui.version = null
    this.scene = reel.looked = null
    this.comparing = false
  }

  keep = async () => {
    try {
      await reel.saving.now(true)
      await this.read()
    } catch (failure) {
      floating.complain(refusal(failure).message)
    }
  }
  // Saves the present film as a version first, so that it isn't lost together with the undo steps.
  async restore() {
    const { scene, when } = this
    if (!scene || !reel.id) return
    const taken: Scene = { ...scene, job_id: reel.id }
    try {
      if (!reel.failure) await reel.saving.now(true)
      if (reel.id !== taken.job_id) return // another film was opened in the meantime
      this.leave()
      if (reel.failure) {
        reel.mend()
        reel.show(taken)
        await reel.saving.now(true)
      } else if (reel.change(`${when} 버전으로`, () => taken))
        floating.say(`${when} 버전으로 되돌렸습니다`, { name: '취소', run: reel.undoThis() })
      await this.read()
    } catch (failure) {
      floating.complain(refusal(failure).message)
    }
  }
}
export const versions = new Versions()
