// Changes to the film that the user asks for in words. A model takes minutes to answer. The user can go on working in
// the meantime, and those changes are kept.
import { refusal } from '../../native/errors'
import { call } from '../../native/native'
import { floating } from '../../kit/floating/floating.svelte'
import { Written } from '../../kit/prefs.svelte'
import { quoted } from '../../kit/korean'
import { offer } from '../../kit/floating/offer.svelte'
import { placeModuleHere } from '../library/place'
import { merged } from '../scene/merge'
import { builtinCatalog, described, type TimelineModule } from '../scene/modules'
import { takenIn } from '../scene/opening'
import { reel } from '../scene/reel.svelte'
import type { Clip, Scene } from '../scene/scene'

export class Wish {
  busy = $state(false)
  fault = $state('') // why the last request failed
  lines = 0 // how many text fields show it now

  #written: Written
  constructor(
    key: string,
    private fulfil: (text: string) => Promise<void>,
  ) {
    this.#written = new Written(`wish ${key}`)
  }
  get text() {
    return this.#written.value
  }
  set text(text: string) {
    this.#written.value = text
  }
  async ask() {
    const text = this.text.trim()
    if (!text || this.busy) return
    this.busy = true
    this.fault = ''
    try {
      await this.fulfil(text)
      if (this.text.trim() === text) this.text = ''
    } catch (failure) {
      this.fault = refusal(failure).message
      if (!this.lines) floating.complain(this.fault)
    }
    this.busy = false
  }
}
// Requests are kept when their panels are closed.
const wishes = new Map<string, Wish>()
function wish(key: string, fulfil: (text: string) => Promise<void>): Wish {
  const kept = wishes.get(key) ?? new Wish(key, fulfil)
  wishes.set(key, kept)
  return kept
}

function tell(changed: boolean, summary: string) {
  if (changed) offer(summary || '말한 대로 바꿨습니다', () => reel.scene, reel.undo)
  else floating.say(summary || '바뀐 것이 없습니다')
}
const elsewhere = '그동안 다른 영상을 열어서 바꾸지 않았습니다'

// ---- The film

interface ScenePatch {
  summary: string
  composition: Scene
  skipped_modules: { id: string; title: string; reason: string }[]
}
export const filmWish = (project: string) =>
  wish(`film ${project}`, async instruction => {
    await reel.saving.now() // so that the program can keep a version of it
    const base = reel.scene
    const patch = (await call('foundry_ai_patch_scene', {
      jobId: project,
      scene: base,
      builtinCatalog: await builtinCatalog(),
      instruction,
    })) as ScenePatch
    if (reel.id !== project) return // the result was stored with its own project
    await reel.readModules()
    const theirs = { ...takenIn(patch.composition, base), updated_at: base.updated_at }
    tell(
      reel.change('말로 영상 바꾸기', mine => merged({ mine, base, theirs }), true),
      patch.summary,
    )
    for (const { id, title, reason } of patch.skipped_modules)
      floating.complain(`새 모듈 ${quoted(title || id)} 쓰지 못했습니다. ${reason}`)
  })

// ---- A clip

export const clipWish = (project: string, id: string) =>
  wish(`clip ${project} ${id}`, async instruction => {
    const base = reel.scene
    const { width, height, fps, total_frames, aspect_ratio } = base
    const clip = base.tracks.find(clip => clip.id === id)!
    const module = reel.moduleOf(clip)
    const { patched_node, summary } = (await call('foundry_ai_patch_node', {
      jobId: project,
      node: clip,
      moduleMeta: module ? described(module) : { id: clip.module_id },
      builtinCatalog: await builtinCatalog(),
      canvasMeta: { width, height, fps, total_frames, aspect_ratio },
      instruction,
    })) as { patched_node: Clip; summary: string }
    if (reel.id !== project) throw new Error(elsewhere)
    await reel.readModules()
    const theirs = { ...base, tracks: base.tracks.map(one => (one === clip ? patched_node : one)) }
    const isFree = (scene: Scene) => !scene.tracks.some(clip => clip.id === id && clip.locked)
    tell(
      reel.change('말로 클립 바꾸기', mine => (isFree(mine) ? merged({ mine, base, theirs }) : mine), true),
      summary,
    )
  })

// ---- A new module

// If the shelf shows only one kind of module, the new one is of that kind too.
const kindOf = (shelf: readonly TimelineModule[]) =>
  shelf[0] && shelf.every(({ kind }) => kind === shelf[0]!.kind) ? shelf[0].kind : 'ui-component'

let shelf: readonly TimelineModule[] = []
export function moduleWish(shown: readonly TimelineModule[]) {
  shelf = shown
  return wish('module', async promptText => {
    const made = (await call('foundry_synthesize_module', { promptText, kind: kindOf(shelf), jobId: reel.id })) as {
      id: string
      check_notes?: string[]
    }
    await reel.readModules()
    const module = reel.modules.find(({ id }) => id === made.id)
    if (!module) return
    const text = [`모듈 ${quoted(module.title)} 만들었습니다`, ...(made.check_notes ?? [])].join('. ')
    floating.say(text, { name: '놓기', run: () => placeModuleHere(module) })
  })
}
