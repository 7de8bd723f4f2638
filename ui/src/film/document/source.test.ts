import { expect, test } from 'vitest'
import type { Layer } from './document'
import { withoutTime } from './source'

test('a film that becomes a picture loses its time', () => {
  const film = { id: 'a', props: { 'time.speed': -1, opacity: 1 }, channels: { 'time.remap': { keys: [] } } }
  expect(withoutTime(film as unknown as Layer)).toEqual([
    { op: 'clear_channel', path: { target: 'a', prop: 'time.remap' } },
    { op: 'reset_prop', path: { target: 'a', prop: 'time.speed' } },
  ])
})
