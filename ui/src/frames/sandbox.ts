// A frame for foreign scripts. It has no origin and no network, and can reach the page only through a port. The page asks
// questions over it, and gets one answer to each, in order. Answers can't be trusted.
import { maxError, type Reply } from './protocol'

const maxWait = 15000 // ms
const closed = 'closed'
const left = '스크립트가 화면을 떠났습니다'

// 'html' draws a component, 'stage' the scenes of cut films.
export type Runtime = 'html' | 'stage'

const runtimes = new Map<Runtime, Promise<{ text: string; hash: string }>>()
function load(runtime: Runtime) {
  const loaded = runtimes.get(runtime) ?? fetchRuntime(runtime)
  runtimes.set(runtime, loaded)
  loaded.catch(() => runtimes.delete(runtime))
  return loaded
}
async function fetchRuntime(runtime: Runtime) {
  const answer = await fetch(`/stage/${runtime}.js`)
  if (!answer.ok) throw new Error(`/stage/${runtime}.js: ${answer.status}`)
  const text = await answer.text()
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text))
  return { text, hash: btoa(String.fromCharCode(...new Uint8Array(digest))) }
}

// Refuses everything that isn't named, above all the network. Pictures and films may also come from the origins of `media`.
export function policy(hash: string, media: readonly string[] = []): string {
  const files = ['data:', 'blob:', ...media.map(address => new URL(address).origin)].join(' ')
  return `default-src 'none'; script-src 'sha256-${hash}' 'unsafe-eval'; style-src 'unsafe-inline'; img-src ${files}; ${media.length ? `media-src ${files}; ` : ''}font-src data: blob:; connect-src 'none'; worker-src 'none'; form-action 'none'; base-uri 'none'`
}

// Ignores anything but text: converting an object could throw an error, and the question would never be answered.
export const faultText = (fault: unknown) => (typeof fault === 'string' ? fault : '').slice(0, maxError)

interface Waiting {
  done: (answer: any) => void
  refuse: (fault: Error) => void
  late: number
}

export class Sandbox {
  readonly element = document.createElement('iframe')
  #port: MessagePort | null = null // null once it is closed
  #asked = 0
  #waiting = new Map<number, Waiting>()

  async load(runtime: Runtime, holder: HTMLElement, media?: readonly string[]) {
    const { text, hash } = await load(runtime)
    const { element } = this,
      { port1, port2 } = new MessageChannel()
    element.sandbox.add('allow-scripts')
    element.allow = "camera 'none'; microphone 'none'; geolocation 'none'; display-capture 'none'"
    element.inert = true
    element.style.cssText = 'display: block; border: 0; background: none; color-scheme: light'
    element.srcdoc = `<!doctype html><html lang="ko"><head><meta charset="utf-8"><meta http-equiv="Content-Security-Policy" content="${policy(hash, media)}"></head><body><script>${text}</script></body></html>`
    await new Promise<unknown>(done => {
      element.onload = done
      holder.append(element)
    })
    element.contentWindow!.postMessage('html-port', '*', [port2])
    this.#port = port1
    port1.onmessage = ({ data }: MessageEvent<Reply>) => this.#hear(data)
    element.onload = () => this.close(left) // a script has loaded something else, and nobody would answer any more
  }

  #hear(reply: Reply | null) {
    const asked = this.#waiting.get(reply?.id as number)
    if (!reply || !asked) return // the question has timed out, or doesn't exist
    clearTimeout(asked.late)
    this.#waiting.delete(reply.id!)
    if ('error' in reply) {
      const line = Number.isInteger(reply.line) && reply.line! > 0 ? reply.line : null
      asked.refuse(Object.assign(new Error(faultText(reply.error)), { line }))
    } else asked.done(reply.answer)
  }

  // Fails if there is no answer within `patience` ms.
  ask<Answer = unknown>(message: object, patience = maxWait): Promise<Answer> {
    return new Promise((done, refuse) => {
      if (!this.#port) return refuse(new Error(closed)) // there would never be an answer
      const id = ++this.#asked
      const late = window.setTimeout(() => {
        this.#waiting.delete(id)
        refuse(new Error('HTML 프레임 응답 시간이 초과되었습니다'))
      }, patience)
      this.#waiting.set(id, { done, refuse, late })
      this.#port.postMessage({ ...message, id })
    })
  }

  close(reason = closed) {
    for (const { refuse, late } of this.#waiting.values()) {
      clearTimeout(late)
      refuse(new Error(reason))
    }
    this.#waiting.clear()
    this.#port?.close()
    this.#port = null
    this.element.remove()
  }
}

export async function openSandbox(
  runtime: Runtime,
  holder: HTMLElement,
  mediaOrigins?: readonly string[],
): Promise<Sandbox> {
  const sandbox = new Sandbox()
  try {
    await sandbox.load(runtime, holder, mediaOrigins)
  } catch (fault) {
    sandbox.close()
    throw fault
  }
  return sandbox
}
