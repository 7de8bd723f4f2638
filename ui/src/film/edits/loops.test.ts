import { expect, test } from 'vitest'
import type { Layer } from '../document/document'
import { repeat } from './loops'

const layer = (type: string, more: Partial<Layer>) =>
  ({ id: 'a', kind: { type }, range: { start: 2, end: 8 }, ...more }) as Layer
const keys = [2, 3.5].map(time => ({ time, value: 0, interp: { type: 'linear' } }))
test.each([
  ['a film from where it starts to its end', layer('media', { props: { 'media.source_in': 1 } }), 4, [1, 4]],
  ['a film that plays backwards', layer('media', { props: { 'time.speed': -1, 'time.source_in': 6 } }), 9, [0, 6]],
  ['a drawing to its last key', layer('shape', { channels: { rotation: { keys } } }), null, [2, 3.5]],
  ['a drawing without keys as long as it lasts', layer('shape', {}), null, [2, 8]],
])('repeats %s', (_, it, end, wanted) => {
  const set = repeat(it, end).slice(-2)
  expect(set.map(({ path }) => (path as { prop: string }).prop)).toEqual(['time.loop_start', 'time.loop_end'])
  expect(set.map(({ value }) => value)).toEqual(wanted)
})
