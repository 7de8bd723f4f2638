import { expect, test } from 'vitest'
import { clock, frameAt, lengthText, readClock, sceneAt, shortClock } from './time'

const fps = { num: 30, den: 1 }
const ntsc = { num: 30000, den: 1001 }

test('clocks', () => {
  expect(clock(192, fps)).toBe('0:06:12')
  expect(clock(1830, fps)).toBe('1:01:00')
  expect(shortClock(2.4, fps)).toBe('2:12')
  expect(lengthText(4.5)).toBe('4.5초')
  expect(lengthText(72)).toBe('1분 12초')
})
test.each([
  ['2:12', 2.4],
  ['0:02:12', 2.4],
  ['1:00:00', 60],
  ['2.4', 2.4],
  ['4초', 4],
  ['', null],
  ['a', null],
  ['-1', null],
])('%s', (text, seconds) => {
  const read = readClock(text, fps)
  if (seconds === null) expect(read).toBeNull()
  else expect(read).toBeCloseTo(seconds)
})
test('a frame belongs to one scene, also where seconds are no whole frames', () => {
  const scenes = [0, 1, 2].map(at => ({ id: `${at}`, name: '', artboard: '', range: { start: at, end: at + 1 } }))
  for (let frame = 0; frame < 89; frame++) expect(sceneAt(scenes, frame, ntsc)).toBeDefined()
  expect(sceneAt(scenes, 30, ntsc)?.id).toBe('1')
  expect(sceneAt(scenes, 29, ntsc)?.id).toBe('0')
  expect(frameAt(0.1 + 0.2, fps)).toBe(9)
})
