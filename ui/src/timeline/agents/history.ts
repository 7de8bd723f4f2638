// Agents go through the steps and versions of the film, as the user does.
import { reel } from '../scene/reel.svelte'
import { ui } from '../scene/ui.svelte'
import { versions } from '../versions/versions.svelte'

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

export async function editHistory({ action = 'list', steps = 1, step = -1, version_id = -1 }: Asked) {
  if (action === 'list') return list()
  versions.leave() // nobody sees the film change behind an earlier version
  const before = reel.at
  if (action === 'undo') reel.jump(before - Math.max(1, steps))
  else if (action === 'redo') reel.jump(before + Math.max(1, steps))
  else if (action === 'goto') goTo(step)
  else if (action === 'undo_ai') undoAi()
  else if (action === 'restore_version') await restore(version_id)
  else throw new Error(`모르는 action 이에요: ${action}`)
  return { changed: reel.at !== before, current_step: reel.at, label: reel.steps[reel.at]!.label }
}
