// Lets agents run the editor's commands by name.
import type { Action } from '../../kit/action'
import { floating } from '../../kit/floating/floating.svelte'
import { actions } from '../scene/actions'
import { paste } from '../scene/copy'
import { playhead } from '../scene/playhead.svelte'
import { reel } from '../scene/reel.svelte'
import { selection } from '../scene/selection.svelte'
import { knownClips, pressed } from './change'
import { controls } from './controls'

interface Args {
  command?: string
  query?: string
  track_ids?: string[]
  frame?: number
  times?: number
}

const all = (): Record<string, Action> => ({ ...actions, ...controls() })
const isReady = ({ enabled }: Action) => enabled?.() ?? true

// All words of the query must occur, in any order.
function list(query: string) {
  const words = query.toLowerCase().split(/\s+/)
  return Object.entries(all()).flatMap(([command, action]) => {
    const { name, keys, on } = action
    const text = `${command} ${name}`.toLowerCase()
    if (!words.every(word => text.includes(word))) return []
    return { command, name, ...(keys && { keys }), enabled: isReady(action), ...(on && { on: on() }) }
  })
}

// These go on after the press, and agents are told what came of it.
const longer: Record<string, () => Promise<unknown>> = { paste }

const mostTimes = 100
export async function runCommand({ command, query = '', track_ids, frame, times = 1 }: Args) {
  if (!command) return list(query)
  if (track_ids) selection.all(knownClips(track_ids))
  if (frame !== undefined) playhead.seek(frame)
  const known = () => (Object.hasOwn(all(), command) ? all()[command] : undefined)
  const asked = known()
  if (!asked) throw new Error(`없는 명령이에요: ${command}. command 없이 부르면 목록이 나와요`)
  if (!isReady(asked)) throw new Error(`지금은 할 수 없는 명령이에요: ${asked.name}`)
  const before = reel.scene
  const shown = new Set(floating.toasts.map(({ id }) => id))
  for (let left = Math.min(times, mostTimes); left > 0; --left) {
    const now = known()
    if (!now || !isReady(now)) break
    let going: unknown
    pressed(() => (going = (longer[command] ?? now.run)()))
    await going
  }
  // Obstacles are shown to whoever presses a button. This one was pressed by the agent.
  const obstacle = floating.toasts.find(({ id, bad }) => bad && !shown.has(id))
  if (obstacle && reel.scene === before) {
    floating.drop(obstacle.id)
    throw new Error(obstacle.text)
  }
  const { name, on } = known() ?? asked
  return { ok: true, command, name, ...(on && { on: on() }), changed: reel.scene !== before }
}
