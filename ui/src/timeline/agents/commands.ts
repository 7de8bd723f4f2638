// Agents press the buttons of the editor, by name.
import { act, action, actions, type ActionId } from '../scene/actions'
import { pressed } from './change'

const isAction = (id: string): id is ActionId => Object.hasOwn(actions, id)
const isReady = (id: ActionId) => action(id).enabled?.() ?? true

export function runCommand({ command }: { command?: string }) {
  if (!command)
    return (Object.keys(actions) as ActionId[]).map(id => {
      const { name, keys, on } = action(id)
      return { command: id, name, ...(keys && { keys }), enabled: isReady(id), ...(on && { on: on() }) }
    })
  if (!isAction(command)) throw new Error(`없는 명령이에요: ${command}. command 없이 부르면 목록이 나와요`)
  if (!isReady(command)) throw new Error(`지금은 할 수 없는 명령이에요: ${action(command).name}`)
  const { changed } = pressed(() => act(command))
  const { name, on } = action(command)
  return { ok: true, command, name, ...(on && { on: on() }), changed }
}
