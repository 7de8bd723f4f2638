// The steps that can be undone. Each keeps the whole scene that it left; what it didn't touch is shared with the others.
import { merged } from './merge'
import type { Scene } from './scene'

export interface Step {
  label: string
  time: number // ms
  ai: boolean // an agent or a model made it, not the user
  scene: Scene
}
export interface History {
  steps: readonly Step[] // the first is the scene as it was opened
  at: number // the one that is shown
}

const most = 300

export const begun = (scene: Scene, time: number): History => ({
  steps: [{ label: '열기', time, ai: false, scene }],
  at: 0,
})
export const shownIn = ({ steps, at }: History): Scene => steps[at]!.scene

// An agent's long work is taken back as a whole: its inner steps go before those of the user.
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

// The scene without the last piece of an AI's work, however many steps it took. What the user did since stays.
export function withoutAi({ steps, at }: History): Scene | null {
  let last = at
  while (last > 0 && !steps[last]!.ai) last--
  let first = last
  while (first > 0 && steps[first]!.ai) first--
  if (first === last) return null
  return merged({ mine: steps[at]!.scene, base: steps[last]!.scene, theirs: steps[first]!.scene })
}
