// What a person can ask of a page: its buttons, menus and shortcuts read one list of these.
import type { MenuItem } from './floating/floating.svelte'
import { belongsToText, pressed } from './keys'

export interface Action {
  name: string
  run: () => void
  icon?: string
  keys?: string
  more?: string // what its button's tooltip tells besides its name
  enabled?: () => boolean
  on?: () => boolean // a switch, and how it stands
}

export const itemOf = (
  { name, icon, keys, enabled }: Action,
  run: () => void,
  more: Partial<MenuItem> = {},
): MenuItem => ({ name, icon, keys, disabled: !(enabled?.() ?? true), run, ...more })

// Where two share their keys, the first that can be done now is meant.
export function runShortcut<Id extends string>(
  event: KeyboardEvent,
  actions: Readonly<Record<Id, Action>>,
  act: (id: Id) => void,
) {
  if (event.defaultPrevented || belongsToText(event)) return
  // What is focused by the keyboard is pressed by it.
  if (
    /^(Space|Enter)$/.test(event.code) &&
    event.target instanceof Element &&
    event.target.closest('button, a, [role=slider]')
  )
    return
  const all = (Object.keys(actions) as Id[]).filter(id => {
    const { keys } = actions[id]
    return keys && pressed(keys, event)
  })
  const found = all.find(id => actions[id].enabled?.() ?? true) ?? all[0]
  if (!found) return
  event.preventDefault()
  act(found)
}
// After a click the keys belong to the picture again, not to the button, unless that lies in a panel above it.
export function freeKeys(event: MouseEvent) {
  const button = event.target instanceof Element && event.target.closest('button')
  if (event.detail && button && button === document.activeElement && !button.closest('[role=dialog]')) button.blur()
}
