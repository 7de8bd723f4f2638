import { expect, test, vi } from 'vitest'
import type { Pref } from './prefs.svelte'
import { noteReel, type Reel } from './reels'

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
