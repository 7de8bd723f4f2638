// What agents see of the open scene, and what comes back from them.
import { call, on } from '../../native/native'
import { isTyping } from '../../kit/keys'
import { answer } from '../../native/requests'
import { merged } from './merge'
import { takenIn } from './opening'
import { playhead } from './playhead.svelte'
import { reel } from './reel.svelte'
import type { Scene } from './scene'
import { selection } from './selection.svelte'
import { Turns } from './turns'
import { ui, type View } from './ui.svelte'

interface Pushed {
  reason: string
  active_job_id: string
  composition: Scene
  selected_track_id: string | null
  active_screen_id: string | null
  current_frame: number
  seek: boolean
  playing: boolean
  view_mode: string
  push: number // of the scene that it was made out of
  changed: string[] // those of the five before that the agent changed: the others may be older than what is shown
  selects: boolean // it was asked to choose a clip
}

const state = () => ({
  active_job_id: reel.id!,
  selected_track_id: selection.clip?.id ?? null,
  active_screen_id: ui.screen,
  current_frame: playhead.frame,
  playing: playhead.playing,
  view_mode: ui.view,
})

const keptPushes = 8 // more are never under way

class Agents {
  #sent: Scene | null = null // the scene that the program has
  // What an agent changed is found by the scene that it began with, which may not be the newest.
  #pushes = new Map<number, Scene>()
  #last = Date.now() // so that no page before this one had the same numbers
  #turns = new Turns(async ({ scene, ...rest }: ReturnType<typeof state> & { scene: Scene }) => {
    if (scene === this.#sent) return call('editor_mcp_sync_state', { payload: rest })
    const push = ++this.#last
    this.#pushes.set(push, scene)
    if (this.#pushes.size > keptPushes) this.#pushes.delete(this.#pushes.keys().next().value!)
    await call('editor_mcp_sync_state', { payload: { ...rest, composition: scene, push } })
    if (this.#pushes.get(push) === scene) this.#sent = scene
  })
  push = async () => {
    if (reel.id && !reel.failure) await this.#turns.put({ ...state(), scene: reel.scene })
  }
  // While the page is open. A playing film is told of when it starts and stops.
  tell = () => {
    void [reel.id, reel.scene, selection.clip, ui.screen, ui.view, playhead.playing || playhead.frame]
    const timer = setTimeout(() => this.push().catch(() => {}), 100)
    return () => clearTimeout(timer)
  }

  #take = (pushed: Pushed) => {
    if (pushed.active_job_id !== reel.id) return
    const base = this.#pushes.get(pushed.push) ?? reel.scene
    const theirs = takenIn(pushed.composition, base)
    this.#pushes.set(pushed.push, theirs)
    this.#sent = null
    reel.change(pushed.reason, mine => merged({ mine, base, theirs }), true)
    this.#show(pushed)
  }
  #show(pushed: Pushed) {
    const { selected_track_id: clip, selects, view_mode: view } = pushed
    const changes = (name: keyof Pushed) => pushed.changed.includes(name)
    // What somebody is typing belongs to the clip that is selected.
    if (selects && !isTyping()) selection.all(clip ? [clip] : [])
    else if (clip && changes('selected_track_id') && !isTyping()) selection.lead(clip)
    if (changes('active_screen_id')) ui.screen = pushed.active_screen_id
    if (changes('view_mode') && ['render', 'blueprint', 'wireframe', 'storyboard'].includes(view))
      ui.view = view as View
    if (pushed.seek) playhead.seek(pushed.current_frame)
    if (changes('playing') && pushed.playing !== playhead.playing) playhead.toggle()
  }

  // Agents look for modules too.
  #listModules = async () => {
    const { modules } = await import('../../frames/modules')
    const built = modules.map(module => ({ ...module, is_builtin: true }))
    await call('editor_mcp_register_builtins', { modules: built })
  }

  follow() {
    this.#sent = null
    this.#listModules().catch(() => {})
    const hands = ['pointerdown', 'keydown'] as const
    for (const hand of hands) addEventListener(hand, selection.touch, true)
    const offs = [
      () => hands.forEach(hand => removeEventListener(hand, selection.touch, true)),
      on('editor-mcp://state-pushed', this.#take),
      answer('sync', async () => {
        await this.push()
        return {}
      }),
    ]
    return () => offs.forEach(off => off())
  }
}
export const agents = new Agents()
