// The steps of an open design, shared by users and agents.
import type { Changes, Edit } from './edit'
import { childrenOf, type Design, type Node } from './schema'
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

// Revisions start with the current time, so that one from an earlier opening never matches.
export const opened = (design: Design): History => ({ design, revision: Date.now(), past: [], future: [] })

// Adds an edit to the history, unless it changed nothing.
export function done(history: History, { design, ...step }: Edit): History {
  if (design === history.design) return history
  return {
    design,
    revision: history.revision + 1,
    past: [...history.past.slice(1 - max_steps), { ...step, before: history.design, after: design }],
    future: [],
  }
}

// Keeps the counter for new IDs, since an ID must never be reused, not even after an undo.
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
// Returns the changes that an undo of these changes makes.
export const reverse = ({ created, changed, removed }: Changes): Changes => ({
  created: removed,
  changed,
  removed: created,
})

// Returns the pictures of all steps, each with a node that shows it.
export function assetsIn({ design, past, future }: History): Map<string, Node> {
  const used = new Map<string, Node>()
  const seen = new Set<Node>() // because versions share most of their nodes
  const look = (from: Design | Node) => {
    for (const node of childrenOf(from)) {
      if (seen.has(node)) continue
      seen.add(node)
      if (node.kind !== 'group')
        for (const paint of [...(node.fills ?? []), ...(node.strokes ?? [])])
          if (paint.kind === 'image' && !used.has(paint.asset)) used.set(paint.asset, node)
      look(node)
    }
  }
  for (const version of [design, ...[...past, ...future].flatMap(step => [step.before, step.after])]) look(version)
  return used
}

// Used to mark unsaved changes.
export const isSameContent = (a: Design, b: Design) => a.nodes === b.nodes && a.p3 === b.p3
