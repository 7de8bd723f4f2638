// The steps of an open design, which people and agents share.
import type { Changes, Edit } from './edit'
import type { Design } from './schema'
import { nextPlaces } from './tree'

interface Step extends Changes {
  label: string
  before: Design
  after: Design
}
export interface History {
  readonly design: Design
  readonly revision: number
  readonly past: readonly Step[]
  readonly future: readonly Step[]
}

const max_steps = 200

// A revision from an earlier opening never fits: they begin with the clock.
export const opened = (design: Design): History => ({ design, revision: Date.now(), past: [], future: [] })

// An edit that changed nothing leaves no step.
export function done(history: History, { design, ...step }: Edit): History {
  if (design === history.design) return history
  return {
    design,
    revision: history.revision + 1,
    past: [...history.past.slice(1 - max_steps), { ...step, before: history.design, after: design }],
    future: [],
  }
}

// Ids that were given once are never given again, not even after an undo.
function numbered(design: Design, { next }: Design): Design {
  if (next === design.next) return design
  const later = { ...design, next }
  nextPlaces(design).keepFor(later)
  return later
}

export function undone(history: History): History {
  const step = history.past.at(-1)
  if (!step) return history
  return {
    design: numbered(step.before, history.design),
    revision: history.revision + 1,
    past: history.past.slice(0, -1),
    future: [...history.future, step],
  }
}
export function redone(history: History): History {
  const step = history.future.at(-1)
  if (!step) return history
  return {
    design: numbered(step.after, history.design),
    revision: history.revision + 1,
    past: [...history.past, step],
    future: history.future.slice(0, -1),
  }
}
// What an undo did.
export const reverse = ({ created, changed, removed }: Changes): Changes => ({
  created: removed,
  changed,
  removed: created,
})

// For the mark of unsaved work.
export const isSameContent = (a: Design, b: Design) => a.nodes === b.nodes && a.p3 === b.p3
