// The way to the program, as bridge.md tells it: commands by POST, events and channels as lists that it hands to `hear`.
import type { Commands } from './commands'
import { refusal } from './errors'

interface PageHost {
  key: string
  window: string
  picture: boolean
  back?: boolean // its process had ended: something took too much memory or time
  abandoned?: boolean // so often that this is the first page in place of the one that was open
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

async function post(path: string, body: BodyInit, headers: Record<string, string> = {}): Promise<unknown> {
  let answer: Response
  try {
    answer = await fetch(path, { method: 'POST', headers: { 'x-key': host.key, ...headers }, body })
  } catch {
    throw refusal('프로그램이 답하지 않습니다')
  }
  const json = answer.headers.get('content-type')?.startsWith('application/json')
  if (answer.ok) return json ? answer.json() : answer.arrayBuffer()
  const failure = refusal(json ? await answer.json() : await answer.text())
  // Whatever was asked: the product's own server has forgotten who is logged in.
  if (failure.message.includes('Mivex 로그인이 풀렸어요')) tell('login-ended', failure.message)
  throw failure
}

const json = { 'content-type': 'application/json' }

// Commands whose answers are whatever their tool says.
type Free = 'stage_document' | 'stage_sample' | 'stage_output' | 'stage_export'

// `picture`: the number of a picture that takes the answer's pixels.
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

// A Blob would end the program: only buffers go out.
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

// Channels: what one call goes on sending. Each keeps its order, also when bytes must be fetched.

interface Channel {
  listener: Listener
  last: Promise<unknown> | null
}
const channels = new Map<number, Channel>()
let next = Date.now() * 1000 // a page that is loaded again doesn't hear its predecessor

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
      reportError(fault) // what follows is for others: a frame that nobody takes would be the last one
    }
  }
}
