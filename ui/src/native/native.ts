// Connects pages to the program as described in bridge.md: commands are sent by POST, while events and channels arrive
// as lists in `hear`.
import type { Commands } from './commands'
import { refusal } from './errors'

interface PageHost {
  key: string
  window: string
  picture: boolean
  back?: boolean // the page's process ended because something used too much memory or time
  abandoned?: boolean // it ended so often that this is the first page instead of the one that was open
}
type Heard =
  ['event', string, unknown] | ['channel', number, unknown] | ['bytes', number, string] | ['fetch', number, string]
declare global {
  interface Window {
    pageHost?: PageHost
    hear?: (list: Heard[]) => void
  }
}

export const host: PageHost = window.pageHost ?? { key: '', window: 'main', picture: false }
delete window.pageHost

// Requests without an answer yet.
const sent = new Set<Promise<unknown>>()
function post(path: string, body: BodyInit, headers: Record<string, string> = {}): Promise<unknown> {
  const answer = ask(path, body, headers)
  sent.add(answer)
  const forget = () => void sent.delete(answer)
  answer.then(forget, forget)
  return answer
}
// Resolves when everything that `begin` asks of the program is answered. An answer may lead to another request.
export async function answered(begin: () => void) {
  const others = new Set(sent)
  begin()
  for (let turn = 0; turn < 3; turn++) {
    await new Promise(done => setTimeout(done))
    await Promise.allSettled([...sent].filter(request => !others.has(request)))
  }
}

async function ask(path: string, body: BodyInit, headers: Record<string, string>): Promise<unknown> {
  let answer: Response
  try {
    answer = await fetch(path, { method: 'POST', headers: { 'x-key': host.key, ...headers }, body })
  } catch {
    throw refusal('프로그램이 답하지 않습니다')
  }
  const json = answer.headers.get('content-type')?.startsWith('application/json')
  if (answer.ok) return json ? answer.json() : answer.arrayBuffer()
  throw refusal(json ? await answer.json() : await answer.text())
}

const json = { 'content-type': 'application/json' }

// These commands return whatever their tool does.
type Free = 'stage_document' | 'stage_sample' | 'stage_output' | 'stage_export'

// `picture` is the number of a picture that gets the answer's pixels.
export function call<Name extends Exclude<keyof Commands, Free>>(
  name: Name,
  args?: Commands[Name]['args'],
  picture?: number,
): Promise<Commands[Name]['reply']>
export function call<T = unknown>(name: Free, args?: object): Promise<T>
export function call(name: string, args: object = {}, picture?: number): Promise<unknown> {
  return post(
    `/ipc/${name}`,
    JSON.stringify(args),
    picture === undefined ? json : { ...json, 'x-picture': `${picture}` },
  )
}

export const shell = <T = unknown>(operation: string, args: object = {}) =>
  post(`/shell/${operation}`, JSON.stringify(args), json) as Promise<T>

// Only sends buffers, since a Blob would crash the program.
export const upload = <T = unknown>(name: string, bytes: ArrayBuffer, args: object = {}) =>
  post(`/ipc/${name}`, bytes, {
    'content-type': 'application/octet-stream',
    'x-design-args': encodeURIComponent(JSON.stringify(args)),
  }) as Promise<T>

// Events

type Listener = (payload: any) => void
const listeners = new Map<string, Set<Listener>>()
const tell = (event: string, payload: unknown) => listeners.get(event)?.forEach(listener => listener(payload))

export function on(event: string, listener: Listener): () => void {
  const heard = listeners.get(event) ?? new Set()
  listeners.set(event, heard.add(listener))
  return () => heard.delete(listener)
}

// Channels carry further messages for a single call. Each keeps its order, even if bytes must be fetched.

interface Channel {
  listener: Listener
  last: Promise<unknown> | null
}
const channels = new Map<number, Channel>()
let next = Date.now() * 1000 // so that a reloaded page doesn't get messages for its predecessor

export function openChannel(listener: Listener): { channel: number } {
  channels.set(++next, { listener, last: null })
  return { channel: next }
}
export const closeChannel = (channel: { channel: number }) => channels.delete(channel.channel)

const fromBase64 = (text: string) => Uint8Array.from(atob(text), letter => letter.charCodeAt(0)).buffer

function toChannel(number: number, payload: () => unknown) {
  const channel = channels.get(number)
  if (!channel) return
  if (!channel.last) {
    const value = payload()
    if (!(value instanceof Promise)) return channel.listener(value)
    channel.last = value.then(channel.listener, () => {})
  } else {
    channel.last = channel.last.then(payload).then(channel.listener, () => {})
  }
  const last = channel.last
  last.then(() => {
    if (channel.last === last) channel.last = null
  })
}

function take([kind, to, payload]: Heard) {
  if (kind === 'event') tell(to, payload)
  else if (kind === 'channel') toChannel(to, () => payload)
  else if (kind === 'bytes') toChannel(to, () => fromBase64(payload))
  else toChannel(to, () => post(`/bytes/${payload}`, ''))
}
window.hear = list => {
  for (const heard of list) {
    try {
      take(heard)
    } catch (fault) {
      reportError(fault) // the rest must still be handled: frames stop if one isn't taken
    }
  }
}
