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
const { keepWritten, Pref, readWritten, Written } = await import('./prefs.svelte')

test('a text is there for the next page until it is sent', () => {
  const message = new Written('message')
  message.value = '안녕하세요'
  expect(new Written('message').value).toBe('안녕하세요')
  message.value = ''
  expect([new Written('message').value, Object.keys(storage)]).toEqual(['', []])
})

test('the oldest texts make way in a full storage, which disturbs nobody who types', () => {
  vi.useFakeTimers()
  for (const [at, name] of ['first', 'second', 'third', 'fourth'].entries()) {
    vi.setSystemTime(at)
    keepWritten(name, 'a'.repeat(400_000))
  }
  vi.useRealTimers()
  expect(['first', 'second', 'third', 'fourth'].filter(name => readWritten(name))).toEqual([
    'second',
    'third',
    'fourth',
  ])
  const long = new Pref('setting', '')
  long.value = 'a'.repeat(400_000)
  expect([long.value.length, new Pref('setting', '').value]).toEqual([400_000, ''])
})
