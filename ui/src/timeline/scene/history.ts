// The steps that can be undone. Each keeps a whole scene, which shares all unchanged parts with the others.
import { mapClips } from './clips'
import { settled } from './edits/length'
import { withinFile } from './edits/media'
import { hasSource, type LengthOf } from './edits/source'
import { merged, same } from './merge'
import type { TimelineModule } from './modules'
import type { Clip, Scene } from './scene'

export interface Step {
  label: string
  time: number // ms
  ai: boolean // made by an agent or a model, not by the user
  scene: Scene
  modules?: readonly Replaced[] // modules of the user whose code it replaced
  undone?: readonly Step[] // the steps of an AI that it took back
}
export interface Replaced {
  before: TimelineModule
  after: TimelineModule
}
export interface History {
  steps: readonly Step[] // the first is the scene as it was opened
  at: number // the step that is shown
}

const most = 300

export const begun = (scene: Scene, time: number): History => ({
  steps: [{ label: '열기', time, ai: false, scene }],
  at: 0,
})
export const shownIn = ({ steps, at }: History): Scene => steps[at]!.scene

// Drops the inner steps of an agent's long work before those of the user, since that work is usually undone as a whole.
function shortened(steps: Step[]): Step[] {
  const isInner = (step: Step, at: number) => at > 0 && step.ai && !step.modules && steps[at + 1]?.ai
  return steps.filter((_, at) => at !== Math.max(0, steps.findIndex(isInner)))
}
export function stepped({ steps, at }: History, step: Step): History {
  const all = [...steps.slice(0, at + 1), step]
  const kept = all.length > most ? shortened(all) : all
  return { steps: kept, at: kept.length - 1 }
}
export const moved = ({ steps, at }: History, by: number): History => ({
  steps,
  at: Math.max(0, Math.min(steps.length - 1, at + by)),
})

// ---- Modules

const codeOf = ({ updated_at: _, reuse_count: __, ...module }: TimelineModule & { reuse_count?: number }) => module

// Finds the user's modules that somebody has replaced between two lists.
export function replacedIn(before: readonly TimelineModule[], after: readonly TimelineModule[]): Replaced[] {
  const known = new Map(before.map(module => [module.id, module]))
  return after.flatMap(module => {
    const was = known.get(module.id)
    return !was || was.is_builtin || same(codeOf(was), codeOf(module)) ? [] : { before: was, after: module }
  })
}
// Whether a module still has the code that is about to be replaced. Otherwise somebody has changed or deleted it since.
export const isStill = ({ before }: Replaced, modules: readonly TimelineModule[]) =>
  modules.some(module => module.id === before.id && same(codeOf(module), codeOf(before)))

const takenBack = (steps: readonly Step[]): Replaced[] =>
  steps.flatMap(({ modules = [] }) => modules.map(({ before, after }) => ({ before: after, after: before }))).reverse()
// Replaces each module only once, and none with code from before a change by the user.
function joined(modules: readonly Replaced[]): Replaced[] {
  const all = new Map<string, Replaced>()
  for (const { before, after } of modules) {
    const last = all.get(after.id)
    if (!last) all.set(after.id, { before, after })
    else if (same(codeOf(last.after), codeOf(before))) all.set(after.id, { before: last.before, after })
  }
  return [...all.values()]
}
// Returns the modules that have other code at another step.
export const modulesAt = ({ steps, at }: History, to: number): Replaced[] =>
  joined(
    to < at ? takenBack(steps.slice(to + 1, at + 1)) : steps.slice(at + 1, to + 1).flatMap(step => step.modules ?? []),
  )

// ---- The work of an AI

// Longer pauses between its steps mean that an agent has begun another work: the first if the user has changed something
// meanwhile, the second if not, since agents may think for a while. If in doubt, less is undone, and the rest by asking again.
const [withUser, alone] = [20_000, 180_000] // ms

function lastWork(steps: readonly Step[]): Step[] {
  const undone = new Set(steps.flatMap(step => step.undone ?? []))
  const left = steps.filter((step, at) => at > 0 && step.ai && !undone.has(step))
  const begins = left.findLastIndex((step, at) => {
    const before = left[at - 1]
    return !before || step.time - before.time > (steps[steps.indexOf(step) - 1] === before ? alone : withUser)
  })
  return left.slice(Math.max(0, begins))
}

// A piece that the user has cut off a clip goes with it.
function pieces({ tracks }: Scene, base: Scene, next: Scene): Set<Clip> {
  const [here, before] = [new Set(tracks.map(({ id }) => id)), new Set(base.tracks.map(({ id }) => id))]
  const shortened = base.tracks.filter(clip => !here.has(clip.id) && !next.tracks.includes(clip))
  const isPart = (clip: Clip) => (whole: Clip) =>
    clip.layer === whole.layer &&
    clip.start_frame >= whole.start_frame &&
    clip.end_frame <= whole.end_frame &&
    clip.module_id === whole.module_id &&
    same(clip.params, whole.params)
  return new Set(next.tracks.filter(clip => !before.has(clip.id) && shortened.some(isPart(clip))))
}

// Undoes the last work of an AI, however many steps it took and whatever the user did in between: the user's own
// changes are made again on the scene from before that work.
export function withoutAi(
  { steps, at }: History,
  lengthOf: LengthOf,
): Pick<Step, 'scene' | 'modules' | 'undone'> | null {
  const past = steps.slice(0, at + 1)
  const undone = lastWork(past)
  if (!undone.length) return null
  const first = past.indexOf(undone[0]!)
  const before = past[first - 1]!.scene
  const scene = past.slice(first).reduce((mine, step, index) => {
    if (step.ai || step.undone) return mine
    const base = past[first + index - 1]!.scene
    const cut = pieces(mine, base, step.scene)
    const theirs = cut.size ? { ...step.scene, tracks: step.scene.tracks.filter(clip => !cut.has(clip)) } : step.scene
    return merged({ mine, base, theirs })
  }, before)

  // The user may have trimmed clips when they played a longer file, or another part of it.
  const known = new Set([...before.tracks, ...past.at(-1)!.scene.tracks])
  const whole = mapClips(scene, clip => {
    const length = !known.has(clip) && hasSource(clip) && lengthOf(clip)
    return length ? withinFile(clip, length, scene.fps) : clip
  })
  const modules = joined(takenBack(undone))
  return { scene: settled(before, whole), undone, ...(modules.length && { modules }) }
}
