import { expect, test, vi } from 'vitest'
import type { Pref } from './prefs.svelte'
import { momentsOf, noteReel, tilesOf, type Reel } from './reels'

test('the newest films are noted, and leave room for what else is kept', () => {
  let now = 0
  vi.spyOn(Date, 'now').mockImplementation(() => ++now)
  const reels = { value: {} } as Pref<Record<string, Reel>>
  const note = (name: string, picture: string) => noteReel(reels, name, [{ length: 1, picture }])
  for (let film = 1; film <= 41; film++) note(`film ${film}`, '')
  expect(Object.keys(reels.value)).toHaveLength(40)
  expect(reels.value).not.toHaveProperty('film 1')
  for (const name of ['a', 'b', 'c']) note(name, 'x'.repeat(500_000))
  expect(Object.keys(reels.value)).toEqual(['c', 'b'])
})

test('a strip shows its scenes at moments all over them', () => {
  const counts = (lengths: number[], shape = 16 / 9) => momentsOf(lengths, shape).map(({ length }) => length)
  expect(momentsOf([4], 3.5)).toEqual([[0.125, 0.375, 0.625, 0.875]])
  expect(counts([1, 1, 6])).toEqual([1, 1, 6])
  expect(counts([5], 9 / 16)).toEqual([14])
  expect(counts(Array(48).fill(1)).filter(Boolean)).toHaveLength(24)

  const scene = { length: 4, picture: '', moments: 8, shape: 2 }
  expect(tilesOf(scene, 400, 50)).toEqual([1, 3, 5, 7])
  expect(tilesOf(scene, 30, 50)).toEqual([4])
})
