// What runs in a sandboxed frame before any foreign script does. It closes the ways out that no policy closes, keeps for
// itself what such a script may change, gives it a time and chance that are the same at every run, and ends its loops.
import type { Clock } from './clock'
import { maxError, type Question, type Reply } from './protocol'

const scope = window as unknown as Record<string, unknown>
export function shut(name: string, value: unknown = undefined) {
  delete scope[name]
  Object.defineProperty(window, name, { value, writable: false, configurable: false })
}
for (const name of [
  'webkit',
  'pageHost',
  'hear',
  'RTCPeerConnection',
  'webkitRTCPeerConnection',
  'RTCDataChannel',
  'RTCIceTransport',
  'RTCDtlsTransport',
])
  shut(name)

// What a script must not change under us.
export const { setTimeout: wait, clearTimeout: cancel, requestAnimationFrame: refresh, Function: Script } = window
const { performance: real } = window
export const realNow = real.now.bind(real)
const turns = new MessageChannel()
let settled: (() => void) | undefined
turns.port1.onmessage = () => settled?.()

// Lets promises go on.
export const settle = () =>
  new Promise<void>(done => {
    settled = done
    turns.port2.postMessage(null)
  })

// ---- Code that tells its lines

const sourceName = 'module.js'
const linesBefore = 2 // of what the engine writes around a function's body

// The line of somebody's own code, from 1. One engine tells it in the stack, the other beside it, and then only of code
// without an address.
export function lineOf(fault: unknown, code: string): number | null {
  const { name, stack = '', line, sourceURL } = Object(fault) as Error & { line?: number; sourceURL?: string }
  const found = `${stack}`.match(/module\.js:(\d+)/)?.[1] ?? (sourceURL && name !== 'SyntaxError' ? undefined : line),
    at = Number(found) - linesBefore
  return at > 0 ? Math.min(at, code.split('\n').length) : null
}

// Names of parameters and a body.
export const compile = (...parts: string[]) => {
  const code = parts.pop()!
  return new Script(...parts, `${code}\n//# sourceURL=${sourceName}`)
}

// ---- What goes wrong, wherever it does. The first counts.

let failure: string | undefined
let line: number | null = null
let who = ''
let script = ''
// Of this one, faults tell their lines.
export const watchLines = (code: string) => void (script = code)
export function fail(reason: unknown, from = reason) {
  if (failure !== undefined) return
  failure = String((reason as Error)?.message || reason).slice(0, maxError)
  line = script ? lineOf(from, script) : null
}
export const failed = () => failure
export function forgetFailure() {
  failure = undefined
}
addEventListener('error', event => {
  if (event.message) fail(event.message, event.error)
})
addEventListener('unhandledrejection', event => fail(event.reason))
document.addEventListener('securitypolicyviolation', event =>
  fail(
    event.effectiveDirective.startsWith('script')
      ? '스크립트는 스크립트 칸에 써야 실행됩니다'
      : `${who} 네트워크를 쓸 수 없습니다: ${event.blockedURI}`,
  ),
)

// ---- The end of loops

// Loops and functions ask `goOn`. It looks at the clock each time while they are slow, and seldom while they are quick.
let until = 0,
  looked = 0,
  stride = 1,
  left = 1
let stopped = false // from then on every loop ends, also those around one that catches it

export function begin(patience: number) {
  until = realNow() + patience
  stopped = false
}
export function goOn() {
  if (!stopped && --left) return
  const now = realNow()
  left = stride = now - looked < 2 ? Math.min(stride * 2, 1024) : 1
  looked = now
  stopped ||= now >= until
  if (stopped) throw new Error('스크립트가 끝나지 않습니다')
}
export const ranTooLong = () => stopped

// ---- Time and chance

const firstDay = new Date(2000, 0, 1).getTime()

export function takeTime(clock: Clock) {
  const safely = (run: unknown, args: unknown[]) => () => {
    try {
      if (typeof run === 'function') run(...args)
    } catch (error) {
      fail(error)
    }
  }
  const forget = (id?: unknown) => clock.cancel(Number(id))
  const frame = (run: FrameRequestCallback) => {
    const safe = run.length ? (time: number) => safely(run, [time])() : () => safely(run, [clock.now])()
    return clock.frame(safe)
  }
  shut('requestAnimationFrame', frame)
  shut('setTimeout', (run: unknown, ms: number, ...args: unknown[]) => clock.after(safely(run, args), ms, false))
  shut('setInterval', (run: unknown, ms: number, ...args: unknown[]) => clock.after(safely(run, args), ms, true))
  for (const name of ['cancelAnimationFrame', 'clearTimeout', 'clearInterval']) shut(name, forget)
  real.now = () => clock.now
  const RealDate = Date
  shut(
    'Date',
    new Proxy(RealDate, {
      construct: (_, args) => (args.length ? Reflect.construct(RealDate, args) : new RealDate(firstDay + clock.now)),
      apply: () => new RealDate(firstDay + clock.now).toString(),
      get: (target, name) => (name === 'now' ? () => firstDay + clock.now : Reflect.get(target, name)),
    }),
  )
  let seed = 73
  Math.random = () => {
    seed = (seed + 0x6d2b79f5) | 0
    let mixed = Math.imul(seed ^ (seed >>> 15), 1 | seed)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296
  }
  refuseText()
}

// Text that becomes code would escape from `goOn`.
function refuseText() {
  const refuse = function () {
    throw new Error('글을 코드로 바꿀 수 없습니다')
  } // also with "new"
  shut('eval', refuse)
  for (const kind of [() => {}, async () => {}, function* () {}, async function* () {}]) {
    Object.defineProperty(Object.getPrototypeOf(kind), 'constructor', { value: refuse })
  }
  shut('Function', refuse)
}

// ---- The port that the page hands over: one question after the other

// A script may take ours into a frame of its own, where its loops would ask nobody.
const isTaken = parent !== top && location.ancestorOrigins?.[0] === 'null'

// `name` is what runs here, as a subject of a sentence.
export function answerPage<Asked extends object>(name: string, answer: (asked: Asked) => Promise<unknown>) {
  if (isTaken) return
  who = name
  let last = Promise.resolve()
  const listen = (event: MessageEvent) => {
    if (event.data !== 'html-port' || event.source !== parent) return
    removeEventListener('message', listen)
    event.stopImmediatePropagation()
    const port = event.ports[0]!
    const reply = async ({ id, ...asked }: Question) => {
      let value: unknown
      try {
        value = await answer(asked as Asked)
      } catch (error) {
        fail(error)
      }
      const told: Reply = failure === undefined ? { id, ok: true, answer: value } : { id, error: failure, line }
      port.postMessage(told)
    }
    port.onmessage = ({ data }: MessageEvent<Question>) => {
      last = last.then(() => reply(data))
    }
  }
  addEventListener('message', listen)
}
