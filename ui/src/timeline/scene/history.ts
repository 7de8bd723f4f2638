// The steps that can be undone. Each keeps a whole scene, which shares all unchanged parts with the others.
import { merged } from './merge'
import type { Scene } from './scene'

export interface Step {
  label: string
  time: number // ms
  ai: boolean // made by an agent or a model, not by the user
  scene: Scene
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
  const inner = steps.findIndex((step, at) => at > 0 && step.ai && steps[at + 1]?.ai)
  return steps.filter((_, at) => at !== Math.max(0, inner))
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

// Undoes the last work of an AI, however many steps it took, and keeps what the user has changed since then.
export function withoutAi({ steps, at }: History): Scene | null {
  let last = at
  while (last > 0 && !steps[last]!.ai) last--
  let first = last
  while (first > 0 && steps[first]!.ai) first--
  if (first === last) return null
  return merged({ mine: steps[at]!.scene, base: steps[last]!.scene, theirs: steps[first]!.scene })
}
