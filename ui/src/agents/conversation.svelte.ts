// The open conversation of a surface. It is saved before a run starts and after it has ended. Meanwhile the program
// stores the events.
import { soon } from '../kit/picture/canvas'
import { Written } from '../kit/prefs.svelte'
import type { AgentSession, ChatRow } from '../native/commands'
import { refusal } from '../native/errors'
import { call, on } from '../native/native'
import { beforeQuitting } from '../native/requests'
import { accounts } from './accounts/accounts.svelte'
import { guidance, type ChatSurface } from './guidance'
import {
  historyOf,
  titleOf,
  withoutOldPictures,
  type Answer,
  type Attachment,
  type ChatDocument,
  type Message,
  type Question,
} from './messages'
import { smaller } from './pictures'
import { ended, grouped, take, type ChatEvent, type Part } from './transcript'

// Information that the page adds to a message: what is open, and what "this" means.
export interface Context {
  prompt: string
  node: string | null
  designFile?: string | null
}

const newId = () =>
  Array.from(crypto.getRandomValues(new Uint8Array(12)), byte => byte.toString(16).padStart(2, '0')).join('')

// Agents get frames in full size, while the panel only needs small ones.
async function withSmallPictures(parts: Part[]): Promise<Part[]> {
  const shown = new Set(grouped(parts).flatMap(group => (group.type === 'tools' && group.image ? [group.image] : [])))
  return Promise.all(
    parts.map(async part => {
      if (part.type !== 'tool' || !part.images.length) return part
      const images = await Promise.all(
        part.images.filter(image => shown.has(image)).map(image => smaller(image, 560).catch(() => '')),
      )
      return { ...part, images: images.filter(Boolean) }
    }),
  )
}

export class Conversation {
  id = $state<string | null>(null)
  messages = $state.raw<Message[]>([])
  loading = $state(false)
  fault = $state('') // why a message couldn't be sent or a chat opened
  unsaved = $state(false) // new messages will be lost when the page closes
  readOnly = $state(false)
  live = $state(false) // the agent draws with a cursor, if the page allows it
  #written: Written
  #attached: Written
  // Not a $derived, because that would end with the panel that first asked for the conversation.
  get last() {
    return this.messages.at(-1)
  }
  get running() {
    return this.last?.role === 'assistant' && this.last.status === 'running'
  }
  get title() {
    return titleOf(this.messages)
  }

  #session: AgentSession | null = null
  #designFile: string | null = null
  #answer: Answer | null = null // updated by each event; `messages` gets a copy once per frame
  #seq = 0 // the number of the last event in it
  #waiting: ChatEvent[] | null = null // events that arrived while the chat is loading
  #turn = 0 // increases with each chat, so that results for an earlier one are ignored
  #saving: Promise<unknown> = Promise.resolve()
  #drawing = false
  #takes = 0 // ms needed to draw the answer
  #removed = new Set<string>() // chats that are about to be deleted

  get draft() {
    return this.#written.value
  }
  set draft(text: string) {
    this.#written.value = text
  }
  // Of the unfinished message.
  get pictures(): Attachment[] {
    return JSON.parse(this.#attached.value || '[]')
  }
  set pictures(pictures: Attachment[]) {
    this.#attached.value = pictures.length ? JSON.stringify(pictures) : ''
  }

  constructor(readonly surface: ChatSurface) {
    this.#written = new Written(`message ${surface}`).follow()
    this.#attached = new Written(`pictures ${surface}`).follow()
    on('agent-chat://event', (event: ChatEvent) =>
      this.#waiting ? void this.#waiting.push(event) : this.#hear(event, Date.now()),
    )
  }
  // The conversation about an HTML component ends with its page.
  get #isKept() {
    return this.surface !== 'html'
  }

  // ---- Chats

  list = async (): Promise<ChatRow[]> =>
    (await call('agent_chat_list', { surface: this.surface })).filter(({ id }) => !this.#removed.has(id))

  clear() {
    this.#turn++
    this.#waiting = this.#answer = this.#session = this.#designFile = null
    this.id = null
    this.messages = []
    this.fault = ''
    this.loading = this.unsaved = false
  }
  async open(id: string) {
    this.clear()
    const turn = this.#turn
    this.loading = true
    this.#waiting = []
    try {
      const chat = (await call('agent_chat_load', { id })) as
        (ChatDocument & { active?: boolean; events?: ChatEvent[] }) | null
      if (turn !== this.#turn) return
      if (!chat) throw '대화를 찾을 수 없습니다'
      this.id = id
      this.messages = Array.isArray(chat.messages) ? chat.messages : []
      this.#session = chat.session
      this.#designFile = chat.designFile
      this.#replay(chat.events ?? [], chat.active ?? false)
    } catch (failure) {
      if (turn !== this.#turn) return
      this.clear()
      this.fault = refusal(failure).message
    }
    this.loading = false
  }
  // The run continued without this page, or ended with the program.
  #replay(events: ChatEvent[], active: boolean) {
    const heard = this.#waiting ?? []
    this.#waiting = null
    if (!this.running) return
    this.#answer = { ...(this.last as Answer), parts: [] }
    this.#seq = 0
    events.forEach(event => this.#hear(event))
    heard.forEach(event => this.#hear(event, Date.now()))
    if (!active && this.#answer) this.#finish({ stopped: true, error: null })
    this.#draw()
  }
  // Deletes the chat after a moment. Until then, the returned function restores it.
  remove(id: string, failed: (reason: string) => void): () => void {
    const isOpen = id === this.id
    if (isOpen) {
      this.stop()
      this.clear()
    }
    this.#removed.add(id)
    const stay = () => {
      clearTimeout(timer)
      off()
      this.#removed.delete(id)
    }
    const finish = () =>
      call('agent_chat_delete', { id })
        .catch(failure => failed(refusal(failure).message))
        .finally(stay)
    const timer = setTimeout(finish, 6000)
    const off = beforeQuitting(finish)
    return () => {
      stay()
      if (isOpen) this.open(id)
    }
  }

  #save() {
    if (!this.#isKept) return Promise.resolve()
    const [id, title] = [this.id!, this.title]
    const body: ChatDocument = {
      surface: this.surface,
      designFile: this.#designFile,
      session: this.#session,
      messages: this.messages,
    }
    return (this.#saving = this.#saving.catch(() => {}).then(() => call('agent_chat_save', { id, title, body })))
  }

  // ---- Turns

  // Returns false if the message wasn't sent; `fault` has the reason.
  async send(text: string, images: Attachment[], context: Context, live = false): Promise<boolean> {
    if (this.running || this.loading) return false
    const [before, turn, isLive] = [this.messages, this.#turn, this.live && live && !this.readOnly]
    const prompt = context.prompt ? `<지금_화면>\n${context.prompt}\n</지금_화면>\n\n${text}` : text
    const selection = accounts.reply?.selection ?? null
    const question: Question = { id: newId(), role: 'user', text, images, node: context.node, prompt, at: Date.now() }
    const answer: Answer = {
      id: newId(),
      role: 'assistant',
      parts: [],
      at: Date.now(),
      status: 'running',
      error: null,
      model: '',
      liveCursor: isLive,
      review: this.readOnly,
      requested: selection,
      usage: null,
    }
    this.id ??= newId()
    this.#designFile = context.designFile ?? null
    this.#answer = { ...answer, parts: [] }
    this.#seq = 0
    this.fault = ''
    this.messages = withoutOldPictures([...before, question, answer])
    try {
      await this.#save()
      await call('agent_chat_send', {
        req: {
          chat_id: this.#isKept ? this.id : null,
          run_id: answer.id,
          prompt,
          session: this.#session,
          selection,
          images: images.map(({ path }) => path),
          live_cursor: isLive,
          history: historyOf(before),
          read_only: this.readOnly,
          system: guidance(this.surface, this.readOnly, isLive),
          surface: this.surface,
        },
      })
      return true
    } catch (failure) {
      if (turn !== this.#turn) return false
      this.fault = refusal(failure).message
      this.#answer = null
      this.messages = before
      if (before.length) this.#save().catch(() => {})
      else if (this.#isKept) (call('agent_chat_delete', { id: this.id! }).catch(() => {}), (this.id = null))
      return false
    }
  }
  stop() {
    if (this.running)
      call('agent_chat_stop', { runId: this.last!.id }).catch(failure => (this.fault = refusal(failure).message))
  }

  #hear(event: ChatEvent, now?: number) {
    const answer = this.#answer
    if (!answer || event.run_id !== answer.id || (event.seq !== undefined && event.seq <= this.#seq)) return
    this.#seq = event.seq ?? this.#seq
    if (event.storage_error) this.unsaved = true
    if (event.kind === 'done') return this.#finish(event, now)
    if (event.kind === 'session') this.#session = event.session as AgentSession
    if (event.kind === 'usage') answer.usage = event.usage
    if (event.kind === 'start') answer.model = event.model
    take(answer.parts, event, now)
    this.#draw()
  }
  #draw() {
    if (this.#drawing) return
    this.#drawing = true
    const draw = () => {
      const begun = performance.now()
      this.#drawing = false
      if (!this.#answer) return
      this.messages = [...this.messages.slice(0, -1), { ...this.#answer, parts: [...this.#answer.parts] }]
      soon(() => (this.#takes = performance.now() - begun))
    }
    // However long the answer gets, most of the page's time is left for the user.
    if (this.#takes < 50) soon(draw)
    else setTimeout(draw, 4 * this.#takes)
  }
  async #finish({ stopped, error }: { stopped: boolean; error: string | null }, now?: number) {
    const answer: Answer = {
      ...this.#answer!,
      parts: ended(this.#answer!.parts, now),
      status: stopped ? 'stopped' : error ? 'error' : 'done',
      error,
    }
    const [turn, others] = [this.#turn, this.messages.slice(0, -1)]
    this.#answer = null
    this.messages = [...others, answer]
    const parts = await withSmallPictures(answer.parts)
    if (turn !== this.#turn) return
    this.messages = withoutOldPictures(
      this.messages.map(message => (message.id === answer.id ? { ...answer, parts } : message)),
    )
    // If saving fails, the program keeps the events, and the next save may succeed.
    this.#save().then(
      () => (this.unsaved = false),
      () => (this.unsaved = true),
    )
  }
}

const conversations = new Map<ChatSurface, Conversation>()
export function conversationOf(surface: ChatSurface): Conversation {
  const made = conversations.get(surface) ?? new Conversation(surface)
  conversations.set(surface, made)
  return made
}
