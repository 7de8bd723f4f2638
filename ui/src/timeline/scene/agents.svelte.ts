// Tells agents about the open scene and takes over their changes.
import { call, on } from '../../native/native'
import { isTyping } from '../../kit/keys'
import { answer } from '../../native/requests'
import { retimed } from './edits/retimed'
import { lengthOf } from './media'
import { merged } from './merge'
import { tellModules } from './modules'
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
  push: number // the number of the scene that the agent's change is based on
  changed: string[] // which of the five values above the agent changed. The others may be outdated
  selects: boolean // the agent was asked to select a clip
}

const state = () => ({
  active_job_id: reel.id!,
  selected_track_id: selection.clip?.id ?? null,
  active_screen_id: ui.screen,
  current_frame: playhead.frame,
  playing: playhead.playing,
  view_mode: ui.view,
})

const keptPushes = 8 // never more are in use at a time

class Agents {
  #sent: Scene | null = null // the scene that the program knows
  // An agent's change is compared with the scene that it is based on, which may be older than the present one.
  #pushes = new Map<number, Scene>()
  #last = Date.now() // starts at the time, so that its numbers differ from those of earlier pages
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
  // Runs while the page is open. During playback only the start and the end are reported.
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
    reel.change(pushed.reason, mine => merged({ mine, base, theirs: retimed(base, theirs, lengthOf) }), true)
    this.#show(pushed)
  }
  #show(pushed: Pushed) {
    const { selected_track_id: clip, selects, view_mode: view } = pushed
    const changes = (name: keyof Pushed) => pushed.changed.includes(name)
    // Keeps the selection while somebody types, since the text belongs to the selected clip.
    if (selects && !isTyping()) selection.all(clip ? [clip] : [])
    else if (clip && changes('selected_track_id') && !isTyping()) selection.lead(clip)
    if (changes('active_screen_id')) ui.screen = pushed.active_screen_id
    if (changes('view_mode') && ['render', 'blueprint', 'wireframe', 'storyboard'].includes(view))
      ui.view = view as View
    if (pushed.seek) playhead.seek(pushed.current_frame)
    if (changes('playing') && pushed.playing !== playhead.playing) playhead.toggle()
  }

  follow() {
    this.#sent = null
    tellModules().catch(() => {})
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
