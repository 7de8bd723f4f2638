import { expect, test, vi } from 'vitest'
vi.mock('../film.svelte', () => ({ tool: () => {} }))
const { agoText, nameFault } = await import('./files')

test.each([
  ['밤이 오는 동안', true],
  ['My_film-2', true],
  ['', false],
  ['a/b', false],
  ['a.b', false],
  ['con', false],
  ['Lpt3', false],
  ['console', true],
])('%s', (name, fine) => {
  expect(nameFault(name) === null).toBe(fine)
})
test('how long ago', () => {
  const now = new Date(2026, 11, 30, 15, 0).getTime()
  const before = (hours: number) => agoText(now - hours * 3600000, now)
  expect([before(0), before(0.05), before(3), before(20), before(72), before(24 * 400)]).toEqual([
    '방금',
    '3분 전',
    '3시간 전',
    '어제',
    '12월 27일',
    '2025년 11월 25일',
  ])
})
