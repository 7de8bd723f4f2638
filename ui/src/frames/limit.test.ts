import { expect, test } from 'vitest'
import { limitBy } from './limit'

test('a script that is stopped again and again gets less and less time, until it behaves', () => {
  let now = 0
  const { begin, goOn, ranTooLong } = limitBy(() => now)
  const run = (most: number) => {
    const begun = now
    begin(5000)
    try {
      for (; now < begun + most; now += 10) goOn()
    } catch {
      expect(ranTooLong()).toBe(true)
    }
    return now - begun
  }
  const endless = Array.from({ length: 8 }, () => run(Infinity))
  expect(endless.slice(0, 3)).toEqual([5000, 2500, 1250])
  expect(endless.at(-1)).toBe(500)
  for (let picture = 0; picture < 300; picture++) expect(run(100)).toBe(100)
  expect(run(Infinity)).toBe(5000)
})
