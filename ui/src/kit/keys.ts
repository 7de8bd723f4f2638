// Shortcuts as people read them ("Ctrl+Shift+Z", "←") and as the keyboard sends them. Letters go by their place
// on the keyboard, so they also work while Korean is typed.

const codes: Record<string, string> = {
  '←': 'ArrowLeft',
  '→': 'ArrowRight',
  '↑': 'ArrowUp',
  '↓': 'ArrowDown',
  '[': 'BracketLeft',
  ']': 'BracketRight',
  ',': 'Comma',
  '.': 'Period',
  '+': 'Equal',
  '−': 'Minus',
  Esc: 'Escape',
}
const codeOf = (key: string) =>
  codes[key] ?? (/^[A-Z]$/.test(key) ? `Key${key}` : /^\d$/.test(key) ? `Digit${key}` : key)

export interface Stroke {
  code: string
  key?: string
  ctrlKey: boolean
  metaKey: boolean
  shiftKey: boolean
  altKey: boolean
}

export function pressed(keys: string, event: Stroke): boolean {
  const parts = keys.split('+').map(part => part || '+')
  const key = parts.pop()!
  const has = (name: string) => parts.includes(name)
  return (
    event.code === codeOf(key) &&
    (event.ctrlKey || event.metaKey) === has('Ctrl') &&
    event.altKey === has('Alt') &&
    // A plus needs Shift on many keyboards.
    (key === '+' || event.shiftKey === has('Shift'))
  )
}

// Text fields keep what is theirs. Steps back are theirs once something was typed.
const ownKeys = /^(KeyC|KeyX|KeyV|KeyA)$/
const stepKeys = /^(KeyZ|KeyY)$/
const takesText = (target: EventTarget | null) =>
  target instanceof HTMLInputElement ||
  target instanceof HTMLTextAreaElement ||
  !!(target as HTMLElement | null)?.isContentEditable
export const isTyping = () => takesText(document.activeElement)

const textOf = (field: EventTarget | null) =>
  (field as HTMLInputElement | null)?.value ?? (field as HTMLElement | null)?.textContent
// What each field held when it was entered.
const before = new WeakMap<EventTarget, string | null | undefined>()
globalThis.addEventListener?.('focusin', ({ target }) => target && before.set(target, textOf(target)), true)

export function belongsToText(event: KeyboardEvent): boolean {
  if (!takesText(event.target)) return false
  if (!(event.ctrlKey || event.metaKey) || ownKeys.test(event.code)) return true
  return stepKeys.test(event.code) && textOf(event.target) !== before.get(event.target!)
}
