// What floats above the page: a menu, a tooltip, and toasts.

export interface MenuItem {
  name: string
  run: () => void
  icon?: string
  keys?: string
  note?: string // a short remark about its state
  group?: string // a heading is shown where a new group begins
  also?: string // other names that the search finds
  font?: string // the font in which the name is shown
  checked?: boolean
  disabled?: boolean
  tip?: string
  danger?: boolean
}
export type MenuEntry = MenuItem | 'line'

export interface Toast {
  id: number
  text: string
  bad: boolean
  stays: boolean // until it is closed
  action?: { name: string; run: () => void }
}

export interface Box {
  left: number
  top: number
  right: number
  bottom: number
}
const atPoint = (x: number, y: number): Box => ({ left: x, top: y, right: x, bottom: y })

class Floating {
  menu = $state.raw<{ entries: MenuEntry[]; at: Box; width: number; from: Element | null } | null>(null)
  tip = $state.raw<{ text: string; keys: string; at: Box } | null>(null)
  toasts = $state.raw<Toast[]>([])
  dialogs = $state.raw<HTMLElement[]>([]) // open dialogs, the topmost last
  #next = 0

  // Opens below an element or at the pointer.
  openMenu(at: Element | MouseEvent, entries: MenuEntry[]) {
    const element = at instanceof Element
    if (!element) at.preventDefault()
    this.tip = null
    this.menu = {
      entries,
      at: element ? at.getBoundingClientRect() : atPoint(at.clientX, at.clientY),
      width: element ? at.getBoundingClientRect().width : 0,
      // After a click, the keys keep working on the page.
      from: document.activeElement?.matches(':focus-visible') ? document.activeElement : null,
    }
  }
  closeMenu() {
    const from = this.menu?.from
    this.menu = null
    if (from instanceof HTMLElement && from.isConnected) from.focus({ preventScroll: true })
  }

  // Errors stay, and what must not be missed. Others, such as offers to undo something, go after 6 seconds.
  say(text: string, action?: Toast['action'], stays = false): number {
    this.#add({ id: ++this.#next, text, bad: false, stays, action })
    return this.#next
  }
  complain(text: string, action?: Toast['action']) {
    if (this.toasts.some(toast => toast.bad && toast.text === text)) return
    this.#add({ id: ++this.#next, text, bad: true, stays: true, action })
  }
  drop(id: number) {
    this.toasts = this.toasts.filter(toast => toast.id !== id)
  }
  // Closes dialogs like Escape does, because they are about something that is no longer open.
  leaveDialogs() {
    for (const dialog of this.dialogs.toReversed()) dialog.dispatchEvent(new Event('cancel', { cancelable: true }))
  }
  #add(toast: Toast) {
    this.toasts = [...this.toasts.slice(-3), toast]
    if (!toast.stays) setTimeout(() => this.drop(toast.id), 6000)
  }
}
export const floating = new Floating()
