// A field enters its text when it is left. Before the page ends, another one is shown or a shortcut changes something,
// the field is left for the user, so that nothing is lost that is already typed.
import { isTyping } from '../keys'

// With `stays`, the user can go on typing. Text that isn't in an ordinary field takes care of that itself.
export function enterTyped(stays = false) {
  const field = document.activeElement as HTMLElement
  if (!isTyping() || (stays && field.isContentEditable)) return
  field.blur()
  if (stays && field.isConnected) field.focus({ preventScroll: true })
}
