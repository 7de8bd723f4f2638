// Everything that users can do on a page: its buttons, menus and shortcuts share one list of these.
import { enterTyped } from './fields/typed'
import type { MenuItem } from './floating/floating.svelte'
import { belongsToText, pressed } from './keys'

export interface Action {
  name: string
  run: () => void
  icon?: string
  keys?: string
  more?: string // shown in its button's tooltip in addition to the name
  enabled?: () => boolean
  on?: () => boolean // for switches: whether it is on
}

export const itemOf = (
  { name, icon, keys, enabled }: Action,
  run: () => void,
  more: Partial<MenuItem> = {},
): MenuItem => ({ name, icon, keys, disabled: !(enabled?.() ?? true), run, ...more })

// If several actions share their keys, runs the first that is enabled.
export function runShortcut<Id extends string>(
  event: KeyboardEvent,
  actions: Readonly<Record<Id, Action>>,
  act: (id: Id) => void,
) {
  if (event.defaultPrevented || belongsToText(event)) return
  // Space and Enter press the element that has the keyboard focus.
  if (
    /^(Space|Enter)$/.test(event.code) &&
    event.target instanceof Element &&
    event.target.closest('button:not([data-keys]), a, [role=slider]')
  )
    return
  const all = (Object.keys(actions) as Id[]).filter(id => {
    const { keys } = actions[id]
    return keys && pressed(keys, event)
  })
  const found = all.find(id => actions[id].enabled?.() ?? true) ?? all[0]
  if (!found) return
  event.preventDefault()
  enterTyped(true)
  act(found)
}
// Takes the focus from a clicked button, so that the keys work on the picture again. Buttons in dialogs keep it, and so do
// files in lists (`data-keys`), which can be deleted, until a second click has placed them.
export function freeKeys(event: MouseEvent) {
  const button = document.activeElement
  if (event.detail === 1 && button?.matches('[data-keys]')) return
  // The click may have replaced the icon that it hit, which is no longer within the button then.
  const isClicked = !!event.detail && button instanceof HTMLButtonElement && event.composedPath().includes(button)
  if (isClicked && !button.closest('[role=dialog]')) button.blur()
}
