// The chat about everything that the library has learned. A question continues if the page is closed. If it fails, it
// returns to the text field.
import { floating } from '../../kit/floating/floating.svelte'
import { Pref, Written } from '../../kit/prefs.svelte'
import type { ChatReply } from '../../native/commands'
import { refusal } from '../../native/errors'
import { call, on } from '../../native/native'
import { servers } from '../servers/servers.svelte'
import { extraOf, profileOf, readMessage, saidIn, type Asker, type Message } from './messages'
import { near } from './near.svelte'
import { complain } from '../faults'

const room = 'video-brain'

interface Asking {
  question: string
  talk: number
  steps: { text: string; at: number }[]
  text: string // the answer so far
}

class Chat {
  messages = $state.raw<Message[] | null>(null)
  talk = $state<number | null>(null) // null: none yet
  asking = $state<Asking | null>(null)
  #written = new Written('question')
  fault = $state('')
  server = $state('') // whose knowledge answers; empty: all videos
  asker = new Pref<Asker>('video-asker', { height: null, size: '', body: '' })
  drawing = $state<Record<string, boolean>>({}) // by message and outfit
  left = $state<number | null>(null) // how many more pictures can be drawn, if the server says so

  get draft() {
    return this.#written.value
  }
  set draft(text: string) {
    this.#written.value = text
  }

  shown = $derived((this.messages ?? []).filter(({ talk }) => talk === this.talk))

  read = async () => {
    if (this.messages) return
    try {
      this.messages = (await call('video_chat_history', { room })).map(readMessage)
      this.talk = this.messages.at(-1)?.talk ?? null
    } catch (failure) {
      this.fault = refusal(failure).message
    }
  }
  begin = () => this.open(null)
  open = (talk: number | null) => {
    this.talk = talk
    this.fault = ''
  }

  ask = async (text: string) => {
    const question = text.trim()
    if (!question || this.asking) return
    const at = Date.now()
    const talk = this.talk ?? at
    const stream = `video-${at}`
    const history = this.shown.map(({ role, text }) => ({ role, text }))
    const asking: Asking = (this.asking = { question, talk, steps: [], text: '' })
    const mine = this.asking // the reactive version that the page observes
    this.talk = talk
    this.fault = ''
    if (text === this.draft) this.draft = '' // a suggested question leaves the typed one alone
    near.words = '' // those of an earlier search
    near.find(question)
    const offs = [
      on('video-chat-step', ({ id, text }: { id: string; text: string }) => {
        if (id === stream) mine.steps.push({ text, at: Date.now() })
      }),
      on('video-chat-delta', ({ id, text }: { id: string; text: string }) => {
        if (id === stream) mine.text = text
      }),
    ]
    const server = servers.asked.some(({ id }) => id === this.server) ? this.server : '' // it may have been deleted
    try {
      const profile = profileOf(this.asker.value)
      const reply = await call('video_chat', {
        question,
        history,
        mcp: server || null,
        stream,
        profile: profile || null,
      })
      if (!reply?.answer?.trim()) throw refusal('답을 받지 못했습니다')
      await this.#log({ role: 'user', text: question, at, talk, server, said: saidIn({}), pictures: {} })
      await this.#log(this.#answer(reply, talk, server))
    } catch (failure) {
      this.#fail(refusal(failure).message, asking)
    }
    offs.forEach(off => off())
    this.asking = null
  }
  // Returns the question to the text field, unless the user has continued with another conversation.
  #fail(fault: string, { question, talk }: Asking) {
    const back = () => {
      const began = this.messages?.some(message => message.talk === talk)
      this.talk = began ? talk : null
      this.draft = question
    }
    if (this.talk !== talk || this.draft.trim()) return floating.complain(fault, { name: '다시 묻기', run: back })
    this.fault = fault
    back()
  }
  // The answer may come from another service, which provides fewer details.
  #answer = (reply: Partial<ChatReply>, talk: number, server: string): Omit<Message, 'id'> => ({
    ...{ role: 'agent', text: reply.answer ?? '', at: Date.now() },
    ...{ talk, server, said: saidIn(reply), pictures: {} },
  })
  // If a message can't be stored, it is still shown.
  async #log(message: Omit<Message, 'id'>) {
    const whole = { ...message, id: -Date.now() - Math.random() }
    const { role, text: body, at: createdAt, server: mcp } = message
    await call('video_chat_log', { room, role, body, tools: [], mcp, createdAt, extra: extraOf(whole) }).then(
      id => (whole.id = id),
      complain,
    )
    this.messages = [...(this.messages ?? []), whole]
  }

  draw = async (message: Message, at: number) => {
    const outfit = message.said.outfits[at]
    const key = `${message.id} ${at}`
    if (!outfit || this.drawing[key]) return
    this.drawing[key] = true
    try {
      const { height, size, body } = this.asker.value
      const model = { ...(body && { body }), ...(height && { height }), ...(size && { size }) }
      const { path, left } = await call('video_outfit_image', { ...outfit, model })
      if (typeof left === 'number') this.left = left
      const change = (each: Message) =>
        each.id === message.id ? { ...each, pictures: { ...each.pictures, [at]: path } } : each
      this.messages = (this.messages ?? []).map(change)
      const now = this.messages.find(({ id }) => id === message.id)
      if (now && now.id > 0) await call('video_chat_set_extra', { id: now.id, extra: extraOf(now) })
    } catch (failure) {
      complain(failure)
    }
    delete this.drawing[key]
  }
}
export const chat = new Chat()
