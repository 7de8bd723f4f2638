import { expect, test, vi } from 'vitest'

// Like the web view's, it has the entries as its members, and only room for so much.
const room = 1_300_000
const storage = Object.create({
  getItem: (name: string) => storage[name] ?? null,
  setItem(name: string, text: string) {
    const others = Object.entries<string>(storage).filter(([known]) => known !== name)
    if (others.reduce((sum, [, each]) => sum + each.length, text.length) > room) throw new Error('full')
    storage[name] = text
  },
  removeItem: (name: string) => delete storage[name],
})
vi.stubGlobal('localStorage', storage)
const { dropOldTexts, keepWritten, Pref, readWritten, Written } = await import('./prefs.svelte')

test('a text is there for the next page until it is sent', () => {
  const message = new Written('message')
  message.value = '안녕하세요'
  expect(new Written('message').value).toBe('안녕하세요')
  message.value = ''
  expect([new Written('message').value, Object.keys(storage)]).toEqual(['', []])
})

test('old texts make way, and a full storage disturbs nobody who types', () => {
  const day = 24 * 60 * 60_000
  const now = Date.now()
  vi.useFakeTimers()
  const text = 'a'.repeat(400_000)
  for (const [name, age] of [
    ['old', 40],
    ['first', 3],
    ['second', 2],
    ['third', 1],
  ] as const) {
    vi.setSystemTime(now - age * day)
    keepWritten(name, name === 'old' ? 'short' : text.slice(name.length))
  }
  vi.useRealTimers()
  const long = new Pref('setting', '')
  long.value = text
  expect(long.value).toBe(text)
  dropOldTexts()
  expect(['old', 'first', 'second', 'third'].filter(name => readWritten(name))).toEqual(['second', 'third'])
})
