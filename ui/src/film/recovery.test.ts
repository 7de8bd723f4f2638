import { expect, test, vi } from 'vitest'
vi.mock('./film.svelte', () => ({}))
vi.mock('./actions', () => ({}))
vi.mock('./prefs.svelte', () => ({ Pref: class {} }))
const { copyName } = await import('./recovery')

test('a copy never takes the name of another film', () => {
  expect(copyName('밤', new Set())).toBe('밤 복구')
  expect(copyName('밤', new Set(['밤 복구.stage.json']))).toBe('밤 복구 2')
  expect(copyName('밤 복구 2', new Set(['밤 복구.stage.json', '밤 복구 2.stage.json']))).toBe('밤 복구 3')
})
