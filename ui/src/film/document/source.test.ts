import { expect, test } from 'vitest'
import type { Layer } from './document'
import { setSpeed, withoutTime } from './source'

test('a film that becomes a picture loses its time', () => {
  const film = { id: 'a', props: { 'time.speed': -1, opacity: 1 }, channels: { 'time.remap': { keys: [] } } }
  expect(withoutTime(film as unknown as Layer)).toEqual([
    { op: 'clear_channel', path: { target: 'a', prop: 'time.remap' } },
    { op: 'reset_prop', path: { target: 'a', prop: 'time.speed' } },
  ])
})
test('a drawn layer keeps the moments of its keys when it gets a speed', () => {
  const drawn = { id: 'a', kind: { type: 'shape' }, range: { start: 2, end: 4 } } as Layer
  expect(setSpeed(drawn, 2).map(({ path, value }) => [(path as { prop: string }).prop, value])).toEqual([
    ['time.source_in', 2],
    ['time.speed', 2],
  ])
})
