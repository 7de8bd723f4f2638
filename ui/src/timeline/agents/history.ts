// Lets agents undo, redo and restore versions like the user.
import { reel } from '../scene/reel.svelte'
import { ui } from '../scene/ui.svelte'
import { versions } from '../versions/versions.svelte'
import { actionOf } from './actions'

interface Asked {
  action?: string
  steps?: number
  step?: number
  version_id?: number
}

async function list() {
  await versions.read()
  if (versions.fault) throw new Error(versions.fault)
  return {
    current_step: reel.at,
    steps: reel.steps.map(({ label, time, ai }, step) => ({ step, label, time, ai })),
    versions: versions.list ?? [],
  }
}

function goTo(step: number) {
  if (!reel.steps[step]) throw new Error(`없는 단계예요: ${step}. action='list' 의 step 을 적으세요`)
  reel.jump(step)
}
// What undo_ai took back comes again. It was a step of its own, and nothing follows it yet.
function redo(steps: number) {
  const isLast = reel.at === reel.steps.length - 1
  reel.jump(reel.at + (isLast && reel.steps[reel.at]!.undone ? -1 : Math.max(1, steps)))
}
function undoAi() {
  if (!reel.undoAi()) throw new Error('되돌릴 AI 작업이 없어요')
}
async function restore(version: number) {
  const { versions: known } = await list()
  if (!known.some(({ id }) => id === version))
    throw new Error(`없는 버전이에요: ${version}. action='list' 의 versions[].id 를 적으세요`)
  await versions.look(version)
  if (ui.version === version) await versions.restore()
  else throw new Error('버전을 읽지 못했어요')
  if (ui.version === null) return
  versions.leave()
  throw new Error('지금 영상을 버전으로 저장하지 못해서 되돌리지 않았어요')
}

const does: Record<string, (asked: Asked) => unknown> = {
  list,
  undo: ({ steps = 1 }) => reel.jump(reel.at - Math.max(1, steps)),
  redo: ({ steps = 1 }) => redo(steps),
  goto: ({ step = -1 }) => goTo(step),
  undo_ai: undoAi,
  restore_version: ({ version_id = -1 }) => restore(version_id),
}
export async function editHistory({ action = 'list', ...asked }: Asked) {
  const run = actionOf(does, action)
  if (action === 'list') return run(asked)
  versions.leave() // otherwise the change would be hidden behind an earlier version
  const from = reel.at
  const before = reel.steps[from]
  await run(asked)
  const now = reel.steps[reel.at]!
  // `undo_ai` makes a step that names what it took back. The others go back over steps, which stay in the list.
  const undone = action === 'undo_ai' ? (now.undone ?? []) : reel.steps.slice(reel.at + 1, from + 1)
  return {
    ...{ changed: now !== before, current_step: reel.at, label: now.label },
    ...(undone.length && { undone: undone.map(({ label }) => label) }),
  }
}
