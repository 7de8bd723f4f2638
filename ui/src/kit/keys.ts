// Shortcuts as people read them ("Ctrl+Shift+Z", "←") and as the keyboard sends them. Letters are recognized by their
// position on the keyboard, so that they also work while the user types Korean.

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
    // Many keyboards need Shift for a plus.
    (key === '+' || event.shiftKey === has('Shift'))
  )
}

// Keys that text fields handle themselves. They also handle undo, but only after the user has typed something.
const ownKeys = /^(Key[CXVA]|(Control|Meta|Shift|Alt)(Left|Right))$/ // browsers report Ctrl as held when it is pressed
export const isStep = (event: Stroke) => (event.ctrlKey || event.metaKey) && /^(KeyZ|KeyY)$/.test(event.code)
const takesText = (target: EventTarget | null) =>
  target instanceof HTMLInputElement ||
  target instanceof HTMLTextAreaElement ||
  !!(target as HTMLElement | null)?.isContentEditable
export const isTyping = () => takesText(document.activeElement)

const textOf = (field: EventTarget | null) =>
  (field as HTMLInputElement | null)?.value ?? (field as HTMLElement | null)?.textContent
// Each field's text when it got the focus, its text after the last typing or undo, until Enter applies it, and the text
// that was typed last.
const before = new WeakMap<EventTarget, string | null | undefined>()
const typed = new WeakMap<EventTarget, string | null | undefined>()
const last = new WeakMap<EventTarget, string | null | undefined>()
let tookBack: EventTarget | null = null // the field in which text was last undone or redone, if nothing was typed since
let isStepping = false // while a field takes something back, or brings it back
export const isTakenBack = (field: EventTarget) => tookBack === field

export function belongsToText(event: KeyboardEvent): boolean {
  const { target } = event
  if (!target || !takesText(target)) return false
  if (!(event.ctrlKey || event.metaKey) || ownKeys.test(event.code)) return true
  const text = textOf(target)
  return (
    isStep(event) &&
    text === typed.get(target) &&
    // Emptied again, a field still gives back what was typed.
    (text !== before.get(target) || isRedo(event) === (tookBack === target))
  )
}
const isRedo = (event: KeyboardEvent) => event.shiftKey || event.code === 'KeyY'

// The web view forgets what was typed as soon as any frame of the page is closed. Then the whole text goes back, or
// comes back.
function step(field: EventTarget, command: 'undo' | 'redo') {
  isStepping = true
  if (!document.execCommand(command)) {
    const text = (command === 'undo' ? before : last).get(field)
    if (text !== textOf(field)) {
      document.execCommand('selectAll')
      document.execCommand(text ? 'insertText' : 'delete', false, text ?? undefined)
    }
    tookBack = field
  }
  isStepping = false
}

if (globalThis.document) {
  addEventListener(
    'focusin',
    ({ target }) => {
      before.set(target!, textOf(target))
      last.set(target!, textOf(target))
      typed.delete(target!)
    },
    true,
  )
  addEventListener(
    'input',
    event => {
      const { target, inputType } = event as InputEvent
      typed.set(target!, textOf(target))
      tookBack = isStepping || inputType?.startsWith('history') ? target : null
      if (!tookBack) last.set(target!, textOf(target))
    },
    true,
  )
  addEventListener(
    'keyup',
    ({ key, target }) => key === 'Enter' && target instanceof HTMLInputElement && typed.delete(target),
    true,
  )
  // The program's web view doesn't undo by itself. Code fields do, and their lines would be lost here.
  const isCode = (target: EventTarget | null) => target instanceof Element && !!target.closest('.cm-editor')
  addEventListener(
    'keydown',
    event => {
      if (event.isComposing || !isStep(event) || !belongsToText(event) || isCode(event.target)) return
      event.preventDefault()
      event.stopImmediatePropagation()
      step(event.target!, isRedo(event) ? 'redo' : 'undo')
    },
    true,
  )
}
