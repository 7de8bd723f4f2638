import { beforeEach, expect, test, vi } from 'vitest'

const film = 'proj_1'
const module = (id: string, updated_at = 1) => ({ id, title: id, updated_at }) as any
let kept: Record<string, string>
// Starts a page, which finds what earlier ones have stored.
async function page() {
  vi.resetModules()
  vi.stubGlobal('localStorage', {
    getItem: (name: string) => kept[name] ?? null,
    setItem: (name: string, value: string) => (kept[name] = value),
    removeItem: (name: string) => delete kept[name],
  })
  return (await import('./stopped.svelte')).stopped
}
beforeEach(() => (kept = {}))

test('a module is doubted if the page ended while it ran, and off in that film if its trial ends too', async () => {
  let stopped = await page()
  stopped.note(film, 0, [module('calm')])()
  stopped.note(film, 0, [module('calm')])
  stopped.leave()
  expect((stopped = await page()).doubted).toEqual([])
  stopped.note(film, 40, [module('wild')])

  stopped = await page()
  expect(stopped.doubted.map(({ module, frame }) => [module, frame])).toEqual([['wild', 40]])
  expect(stopped.has(film, module('wild'))).toBe(true)
  stopped.judge(stopped.doubted[0]!, true)

  stopped = await page()
  expect(['wild', 'calm'].map(id => stopped.has(film, module(id)))).toEqual([true, false])
  expect(stopped.has('proj_2', module('wild'))).toBe(false)
  expect(stopped.has(film, module('wild', 2))).toBe(false) // its code has been changed
  stopped.allow(film)
  expect((await page()).has(film, module('wild'))).toBe(false)
})

test('a module whose trial went well is on again, but not if it ends the next page as well', async () => {
  let stopped = await page()
  stopped.note(film, 0, [module('heavy')])
  stopped = await page()
  stopped.judge(stopped.doubted[0]!, false)
  expect(stopped.has(film, module('heavy'))).toBe(false)
  stopped.note(film, 0, [module('heavy')])

  stopped = await page()
  expect(stopped.doubted).toEqual([])
  expect(stopped.has(film, module('heavy'))).toBe(true)
})
