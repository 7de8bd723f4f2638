// The key for menus, and Shift+F10. The web view has no such key, so this sends what a right click on the focused element
// would. In editors nothing has the focus while something is selected on a canvas: the button with the selection's menu is
// pressed then.
import { isTyping } from '../keys'

export function openMenusByKey() {
  addEventListener('keydown', event => {
    if (event.code !== 'ContextMenu' && !(event.code === 'F10' && event.shiftKey)) return
    if (event.defaultPrevented || isTyping()) return
    event.preventDefault()
    const focused = document.activeElement
    if (!focused || focused === document.body)
      return document.querySelector<HTMLElement>('[aria-keyshortcuts="ContextMenu"]')?.click()
    const { left, bottom } = focused.getBoundingClientRect()
    const at = { clientX: left, clientY: bottom, button: 2 }
    focused.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true, ...at }))
  })
}
