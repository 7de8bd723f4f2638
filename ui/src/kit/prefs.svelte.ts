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

// Puts a text into the page's storage, or removes it. Returns false if there is no room, since the storage only takes a few
// million characters. Nothing can be done about that while somebody types.
export function store(name: string, text: string | null): boolean {
  changed = performance.now()
  try {
    if (text === null) localStorage.removeItem(name)
    else localStorage.setItem(name, text)
    return true
  } catch {
    return false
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

// They are there again when the page or the program has ended in the meantime, whatever the reason. The oldest make way if
// the storage is full.
//
// A text has its own name for each thing that it is written for. Whoever sends, saves or discards it also forgets it here.
const mark = 'written '

export function readWritten<T>(name: string): T | null {
  return read<{ value: T } | null>(mark + name, null)?.value ?? null
}
// Forgets the text if there is nothing left to keep.
export function keepWritten(name: string, value: unknown) {
  if (value === null || value === '') {
    if (globalThis.localStorage?.getItem(mark + name) !== null) store(mark + name, null)
    return
  }
  const text = JSON.stringify({ value, at: Date.now() })
  if (store(mark + name, text)) return
  dropOldTexts()
  store(mark + name, text)
}
// Leaves the newer half.
function dropOldTexts() {
  const names = Object.keys(globalThis.localStorage ?? {}).filter(name => name.startsWith(mark))
  const texts = names.map(name => ({
    name,
    length: localStorage.getItem(name)!.length,
    at: read<{ at?: number } | null>(name, null)?.at ?? 0,
  }))
  const all = texts.reduce((sum, { length }) => sum + length, 0)
  let left = all
  for (const { name, length } of texts.sort((a, b) => a.at - b.at)) {
    left -= length
    if (left < all / 2) break
    store(name, null)
  }
}

export class Written {
  #value = $state('')
  constructor(readonly name: string) {
    this.#read()
  }
  #read = () => (this.#value = readWritten<string>(this.name) ?? '')
  get value(): string {
    return this.#value
  }
  set value(value: string) {
    this.#value = value
    keepWritten(this.name, value)
  }
  // Also takes over what other windows write, for as long as the page lasts.
  follow(): this {
    addEventListener('storage', ({ key }) => key === mark + this.name && this.#read())
    return this
  }
}
