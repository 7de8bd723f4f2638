import { expect, test, vi } from 'vitest'
vi.mock('../film.svelte', () => ({}))
vi.mock('./player.svelte', () => ({}))
vi.mock('../../kit/prefs.svelte', () => ({ Pref: class {} }))
vi.mock('../../native/native', () => ({}))
const { around, stretch } = await import('./sound.svelte')

test.each([
  [0, [0, 5], { start: 0, length: 0.5, next: 0.5 }],
  [4.7, [0, 5], { start: 4.7, length: 0.3, next: 0 }],
  [5, [1, 5], { start: 1, length: 0.5, next: 1.5 }],
  [0.2, [1, 1.25], { start: 1, length: 0.25, next: 1 }],
] as const)('at %d of %j', (at, bounds, expected) => {
  const found = stretch(at, bounds as unknown as [number, number])
  for (const [name, value] of Object.entries(expected)) expect(found[name as 'start']).toBeCloseTo(value)
})

test('a loop counts the short way round', () => {
  expect(around(0.1, 5)).toBeCloseTo(0.1)
  expect(around(-4.9, 5)).toBeCloseTo(0.1)
  expect(around(12.6, 5)).toBeCloseTo(-2.4)
})
