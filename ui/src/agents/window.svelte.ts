// The conversation's own window. While it is open, only that window writes the chat. The main window tells it which
// chat to show and what its page contains, and is informed if another chat is opened there.
import { floating } from '../kit/floating/floating.svelte'
import { store } from '../kit/prefs.svelte'
import { router } from '../kit/router.svelte'
import { refusal } from '../native/errors'
import { call, host, on, shell } from '../native/native'
import type { Context } from './conversation.svelte'
import type { ChatSurface } from './guidance'

export interface Told {
  surface: ChatSurface
  chat: string | null
  live: boolean
  context: Context
}

const send = (window: string, event: string, payload: unknown) =>
  shell('emit_to', { window, event, payload }).catch(() => {})

const noted = (surface: ChatSurface) => `chat-${surface}`
export const lastChat = (surface: ChatSurface) => localStorage.getItem(noted(surface))
export const noteChat = (surface: ChatSurface, id: string | null) => store(noted(surface), id)

class AgentWindow {
  open = $state(false)
  #source: (() => Told) | null = null
  #waiting = 0

  constructor() {
    if (host.window !== 'main') return
    call('agent_window', { action: 'exists' }).then(
      open => (this.open = open),
      () => {},
    )
    on('agent:detached-closed', () => (this.open = false))
    on('agent:ready', () => this.#tell())
    on('agent:chat', ({ surface, chat }: Told) => noteChat(surface, chat))
    on('agent:go', (path: string) => router.go(path))
  }
  // Call it in an effect. Whenever the values that `source` reads change, they are sent again, at most a few times per
  // second.
  follow(source: () => Told) {
    this.#source = source
    if (!this.open) return
    source()
    this.#waiting ||= window.setTimeout(() => {
      this.#waiting = 0
      this.#tell()
    }, 250)
  }
  #tell() {
    if (this.#source) send('agent-chat', 'agent:context', this.#source())
  }
  async act(action: 'open' | 'close') {
    try {
      await call('agent_window', { action })
      this.open = action === 'open'
    } catch (failure) {
      floating.complain(refusal(failure).message)
    }
  }
}
export const agentWindow = new AgentWindow()

// Tells the main window that this one is ready.
export const ready = () => send('main', 'agent:ready', null)
export const tellChat = (surface: ChatSurface, chat: string | null) => send('main', 'agent:chat', { surface, chat })
export function openSettings() {
  if (host.window === 'main') return router.go('/settings')
  send('main', 'agent:go', '/settings')
  shell('focus_window', { window: 'main' }).catch(() => {})
}
