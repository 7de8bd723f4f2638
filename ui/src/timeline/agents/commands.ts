// Agents press the buttons of the editor, by name.
import { act, action, actions, type ActionId } from '../scene/actions'
import { playhead } from '../scene/playhead.svelte'
import { selection } from '../scene/selection.svelte'
import { knownClips, pressed } from './change'

interface Args {
  command?: string
  query?: string
  track_ids?: string[]
  frame?: number
  times?: number
}

const isAction = (id: string): id is ActionId => Object.hasOwn(actions, id)
const isReady = (id: ActionId) => action(id).enabled?.() ?? true

function list(query: string) {
  const isMeant = (id: ActionId) => `${id} ${action(id).name}`.toLowerCase().includes(query.trim().toLowerCase())
  return (Object.keys(actions) as ActionId[]).filter(isMeant).map(id => {
    const { name, keys, on } = action(id)
    return { command: id, name, ...(keys && { keys }), enabled: isReady(id), ...(on && { on: on() }) }
  })
}

const mostTimes = 100
export function runCommand({ command, query = '', track_ids, frame, times = 1 }: Args) {
  if (!command) return list(query)
  if (!isAction(command)) throw new Error(`없는 명령이에요: ${command}. command 없이 부르면 목록이 나와요`)
  if (track_ids) selection.all(knownClips(track_ids))
  if (frame !== undefined) playhead.seek(frame)
  if (!isReady(command)) throw new Error(`지금은 할 수 없는 명령이에요: ${action(command).name}`)
  const { changed } = pressed(() => {
    for (let left = Math.min(times, mostTimes); left > 0 && isReady(command); --left) act(command)
  })
  const { name, on } = action(command)
  return { ok: true, command, name, ...(on && { on: on() }), changed }
}
