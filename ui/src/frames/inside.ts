// Runs in a sandboxed frame before any foreign script. It blocks connections that no policy can block, keeps functions
// that scripts could replace, makes time and random numbers the same in every run, and stops endless loops.
import type { Clock } from './clock'
import { limitBy } from './limit'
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
  'WebAssembly', // nothing could stop its loops
  ...['AudioContext', 'webkitAudioContext', 'speechSynthesis'], // the page stands still until the sound server has answered
  ...['Blob', 'File', 'Response', 'Request', 'FormData', 'MediaRecorder'], // their contents lie in a process that no limit applies to
])
  shut(name)

// The window's history isn't the frame's own, and what is stored in it lies outside the frame too.
for (const [owner, ...names] of [
  [History.prototype, 'back', 'forward', 'go', 'pushState', 'replaceState'],
  [URL, 'createObjectURL'],
  [HTMLCanvasElement.prototype, 'toBlob'],
  [OffscreenCanvas.prototype, 'convertToBlob'],
] as const)
  for (const name of names)
    Object.defineProperty(owner, name, { value: undefined, writable: false, configurable: false })

// Our own references to functions that a script could replace.
export const { setTimeout: wait, clearTimeout: cancel, requestAnimationFrame: refresh, Function: Script } = window
const { performance: real } = window
export const realNow = real.now.bind(real)
const turns = new MessageChannel()
let settled: (() => void) | undefined
turns.port1.onmessage = () => settled?.()

// Lets pending promises continue.
export const settle = () =>
  new Promise<void>(done => {
    settled = done
    turns.port2.postMessage(null)
  })

// ---- Line numbers of errors

const sourceName = 'module.js'
const linesBefore = 2 // that the JavaScript engine adds before a function's body

// Returns the line of the script that caused an error, starting from 1. Some JavaScript engines report it in the stack,
// others in `line`, which counts only if the error doesn't name another source.
export function lineOf(fault: unknown, code: string): number | null {
  const { name, stack = '', line, sourceURL } = Object(fault) as Error & { line?: number; sourceURL?: string }
  const found = `${stack}`.match(/module\.js:(\d+)/)?.[1] ?? (sourceURL && name !== 'SyntaxError' ? undefined : line),
    at = Number(found) - linesBefore
  return at > 0 ? Math.min(at, code.split('\n').length) : null
}

// Expects the names of the parameters, then the body.
export const compile = (...parts: string[]) => {
  const code = parts.pop()!
  return new Script(...parts, `${code}\n//# sourceURL=${sourceName}`)
}

// ---- Errors from anywhere in the frame. Only the first is reported.

let failure: string | undefined
let line: number | null = null
let who = ''
let script = ''
// Sets the script to which the line numbers of errors refer.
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

// ---- Stopping endless loops

export const { begin, goOn, ranTooLong } = limitBy(realNow)

// ---- Time and random numbers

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

// Code made from text wouldn't call `goOn`, so it is refused.
function refuseText() {
  const refuse = function () {
    throw new Error('글을 코드로 바꿀 수 없습니다')
  } // not an arrow function, so that "new" is refused with the same error
  shut('eval', refuse)
  for (const kind of [() => {}, async () => {}, function* () {}, async function* () {}]) {
    Object.defineProperty(Object.getPrototypeOf(kind), 'constructor', { value: refuse })
  }
  shut('Function', refuse)
}

// ---- The port that the page sends. Questions are answered one after the other.

// A foreign script could load this one into a frame of its own, where nothing would stop its loops.
const isTaken = parent !== top && location.ancestorOrigins?.[0] === 'null'

// `name` says what runs here, as the subject of error messages.
// Questions for which `isUrgent` returns true don't wait for earlier ones.
export function answerPage<Asked extends object>(
  name: string,
  answer: (asked: Asked) => Promise<unknown>,
  isUrgent = (_: Asked) => false,
) {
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
      if (isUrgent(data as unknown as Asked)) void reply(data)
      else last = last.then(() => reply(data))
    }
  }
  addEventListener('message', listen)
}
