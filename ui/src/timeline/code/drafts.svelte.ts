// Code that somebody is writing and hasn't saved. Each module has at most one draft, which is kept when the program
// ends. While its window is open, the viewer shows the last version of the draft that ran without errors.
import type { EditorState } from '@codemirror/state'
import type { Module, Problem, Warning } from '../../frames/player/protocol'
import { Pref } from '../../kit/prefs.svelte'
import { call } from '../../native/native'
import type { TimelineModule } from '../scene/modules'
import { reel } from '../scene/reel.svelte'
import type { Clip, Scene } from '../scene/scene'
import { selection } from '../scene/selection.svelte'
import { ui } from '../scene/ui.svelte'
import { codeOf, sameSources, sourcesOf, withSources, type Sources } from './panes'

export interface Trial {
  sources: Sources // the code that was run
  problems: Problem[]
  warnings: Warning[]
  checked_frames: number[]
}

interface Kept {
  sources: Sources
  track: string | null
  runs?: boolean // its code was running when this was written
}
const kept = new Pref<Record<string, Kept>>('cut-drafts', {})

export class Draft {
  sources = $state.raw<Sources>({})
  // The clip that the draft is written for. The trial uses its values, and if the module is built in, only this clip
  // gets the copy.
  track = $state.raw<string | null>(null)
  trial = $state.raw<Trial | null>(null)
  running = $state.raw<Promise<void> | null>(null)
  good = $state.raw<Sources | null>(null) // the last code that ran without errors
  ai = $state.raw<{ before: Sources; summary: string } | null>(null) // the last change by AI

  constructor(
    readonly id: string,
    sources: Sources,
    track: string | null,
    ended = false, // whether the page ended while the code ran, which counts as a trial
  ) {
    this.sources = sources
    this.track = track
    const message = '이 코드를 시험 실행하다가 편집기가 멈췄습니다'
    const problem: Problem = { pane: sources.html ? 'html' : 'js', phase: 'mount', line: null, message }
    if (ended) this.trial = { sources, problems: [problem], warnings: [], checked_frames: [] }
  }
  readonly module = $derived(reel.modules.find(({ id }) => id === this.id))
  readonly clip = $derived.by(() => clipOf(this.id, this.track))
  readonly tried = $derived(!!this.trial && sameSources(this.trial.sources, this.sources))
  readonly sound = $derived(this.tried && !this.trial!.problems.length)
}

// Returns the clip with this id, or else the selected clip, or else the first one that uses the module.
function clipOf(module: string, track: string | null): Clip | undefined {
  const clips = reel.scene.tracks.filter(({ module_id }) => module_id === module)
  return (
    clips.find(({ id }) => id === track) ??
    clips.find(({ id }) => id === selection.clip?.id) ??
    (track ? undefined : clips[0])
  )
}

class Drafts {
  #all = $state.raw<ReadonlyMap<string, Draft>>(
    new Map(
      Object.entries(kept.value).map(([id, { sources, track, runs }]) => [id, new Draft(id, sources, track, runs)]),
    ),
  )
  of = (id: string | null): Draft | undefined => this.#all.get(id ?? '')

  // The undo steps of a module's panes.
  #states = new Map<string, Map<string, EditorState>>()
  states(id: string) {
    const known = this.#states.get(id) ?? new Map<string, EditorState>()
    this.#states.set(id, known)
    return known
  }

  // The code that an agent has replaced, by pane. The field's own undo steps lead there if they are there.
  async former(id: string | null): Promise<Sources | null> {
    const code = id && ((await call('foundry_former_code', { id }).catch(() => null)) as Module | null)
    return code ? codeOf({ ...code, ...(code.html && { format: 'html' as const }) }) : null
  }

  // Writing the same code as before doesn't start a draft.
  write(module: TimelineModule, sources: Sources, track: string | null = null): Draft | undefined {
    const known = this.of(module.id)
    const next = { ...(known?.sources ?? sourcesOf(module)), ...sources }
    if (known) Object.assign(known, { sources: next, track: track ?? known.track })
    else if (sameSources(next, sourcesOf(module))) return undefined
    else this.put(new Draft(module.id, next, track ?? clipOf(module.id, null)?.id ?? null))
    this.keep()
    return this.of(module.id)
  }
  put(draft: Draft) {
    this.#all = new Map(this.#all).set(draft.id, draft)
    this.keep()
  }
  drop(id: string) {
    this.#all = new Map([...this.#all].filter(([known]) => known !== id))
    this.keep()
  }
  keep() {
    const stored = ({ sources, track, running }: Draft): Kept => ({ sources, track, ...(running && { runs: true }) })
    kept.value = Object.fromEntries([...this.#all].map(([id, draft]) => [id, stored(draft)]))
  }

  readonly open = $derived(ui.left === 'code' ? this.of(ui.code) : undefined)
  readonly seen = $derived(!!this.open?.good && !!(this.open.clip || !this.open.module?.is_builtin))
}
export const drafts = new Drafts()

// ---- What the viewer shows of a draft

const copies = new WeakMap<Clip, Clip>() // so that only changed clips are drawn again
const trialId = (id: string) => `${id} draft`

// The copy of a built-in module is used by one clip only. All others keep the original.
export function draftIn<T extends { scene: Scene; modules: readonly TimelineModule[] }>(
  shown: T,
  draft = drafts.open,
): T {
  const { good, module, clip } = draft ?? {}
  if (!good || !module) return shown
  const tried = tryable(module, good)
  if (!module.is_builtin)
    return { ...shown, modules: shown.modules.map(known => (known.id === module.id ? tried : known)) }
  const tracks = shown.scene.tracks.map(one => {
    if (one.id !== clip?.id) return one
    const copy = copies.get(one) ?? { ...one, module_id: trialId(module.id) }
    copies.set(one, copy)
    return copy
  })
  return { ...shown, scene: { ...shown.scene, tracks }, modules: [...shown.modules, tried] }
}

// Returns the same object as long as the code is unchanged, since the viewer rebuilds a module whenever the object is
// another one.
let last: { module: TimelineModule; good: Sources; tried: TimelineModule } | undefined
function tryable(module: TimelineModule, good: Sources): TimelineModule {
  if (last?.module !== module || last.good !== good) {
    const id = module.is_builtin ? trialId(module.id) : module.id
    last = { module, good, tried: { ...withSources(module, good), id } }
  }
  return last.tried
}
