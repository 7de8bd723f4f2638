import { expect, test } from 'vitest'
import { Clock } from './clock'

const settle = async () => {}

test('timers and frames come in their order, however far a picture is away', async () => {
  const run = async (stops: number[]) => {
    const clock = new Clock()
    const seen: string[] = []
    const loop = () => {
      seen.push(`frame ${clock.now.toFixed(1)}`)
      clock.frame(loop)
    }
    loop.toString()
    clock.frame(loop)
    const each = clock.after(
      () => {
        seen.push(`each ${clock.now}`)
        if (clock.now >= 30) clock.cancel(each)
      },
      15,
      true,
    )
    clock.after(() => seen.push(`once ${clock.now}`), 20, false)
    for (const stop of stops) await clock.advance(stop, settle)
    return seen
  }
  const seen = await run([50])
  expect(seen).toEqual(['frame 0.0', 'each 15', 'frame 16.7', 'once 20', 'each 30', 'frame 33.3', 'frame 50.0'])
  expect(await run([0, 10, 33, 50])).toEqual(seen)
})

test('what takes the time is also drawn between two frames', async () => {
  const clock = new Clock()
  const seen: number[] = []
  const loop = (time: number) => {
    seen.push(Math.round(time))
    clock.frame(loop)
  }
  clock.frame(loop)
  for (const stop of [0, 4, 8]) await clock.advance(stop, settle)
  await clock.advance(1000 / 60, settle)
  expect(seen).toEqual([0, 4, 8, 17])
})

test('promises go on between two frames', async () => {
  const clock = new Clock()
  let steps = 0
  const loop = () => {
    Promise.resolve().then(() => {
      steps++
      clock.frame(loop)
    })
  }
  clock.frame(loop)
  await clock.advance(100, () => new Promise(done => setTimeout(done)))
  expect(steps).toBe(7)
})
