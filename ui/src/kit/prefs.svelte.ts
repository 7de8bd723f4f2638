// What the page remembers between runs: settings that users make in passing, such as panel sizes, and texts that they
// are still writing.

const read = <T>(name: string, fallback: T): T => {
  try {
    const text = localStorage.getItem(name)
    return text === null ? fallback : (JSON.parse(text) as T)
  } catch {
    return fallback
  }
}
// The web view writes its storage to the disk within half a second, but not if the program ends before that.
const delay = 700 // ms
let changed = -Infinity
export const onDisk = () => new Promise<void>(done => setTimeout(done, changed + delay - performance.now()))

// Puts a text into the page's storage, or removes it. The storage only has room for a few million characters. What
// doesn't fit is lost when the page ends, and nothing can be done about that while somebody types.
export function store(name: string, text: string | null) {
  changed = performance.now()
  try {
    if (text === null) localStorage.removeItem(name)
    else localStorage.setItem(name, text)
  } catch {
    // it is full, or there is none
  }
}
const keep = (name: string, value: unknown) => store(name, JSON.stringify(value))

export class Pref<T> {
  #value = $state.raw() as T
  #name: string
  constructor(
    name: string,
    readonly fallback: T,
  ) {
    this.#name = name
    this.#value = read(name, fallback)
  }
  get value(): T {
    return this.#value
  }
  set value(value: T) {
    this.#value = value
    keep(this.#name, value)
  }
}

// ---- Texts that aren't sent, saved or entered yet

// They are there again when the page or the program has ended in the meantime, whatever the reason. What nobody has
// continued for a month is dropped, and the oldest ones if there are too many.
const mark = 'written '
const longest = 30 * 24 * 60 * 60_000 // ms
const most = 1_000_000 // characters

export function readWritten<T>(name: string): T | null {
  return read<{ value: T } | null>(mark + name, null)?.value ?? null
}
// Forgets the text if there is nothing left to keep.
export function keepWritten(name: string, value: unknown) {
  if (value !== null && value !== '') keep(mark + name, { value, at: Date.now() })
  else if (globalThis.localStorage?.getItem(mark + name) !== null) store(mark + name, null)
}
export const writtenNames = (start: string): string[] =>
  Object.keys(globalThis.localStorage ?? {}).flatMap(name =>
    name.startsWith(mark + start) ? name.slice(mark.length) : [],
  )

export function dropOldTexts(now = Date.now()) {
  const texts = writtenNames('').map(name => ({ name, at: read<{ at?: number } | null>(mark + name, null)?.at ?? 0 }))
  let length = 0
  for (const { name, at } of texts.sort((a, b) => b.at - a.at)) {
    length += localStorage.getItem(mark + name)!.length
    if (length > most || now - at > longest) keepWritten(name, null)
  }
}
if (globalThis.localStorage) dropOldTexts()

export class Written {
  #value = $state('')
  constructor(readonly name: string) {
    this.#value = readWritten<string>(name) ?? ''
  }
  get value(): string {
    return this.#value
  }
  set value(value: string) {
    this.#value = value
    keepWritten(this.name, value)
  }
}
