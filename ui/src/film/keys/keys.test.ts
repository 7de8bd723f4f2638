import { expect, test } from 'vitest'
import type { Key, Layer, PropPath } from '../document/document'
import { layerWith } from '../document/fixtures'
import { chosen, copyKeys, countKeys, moveKeys, pasteKeys, raiseOthers, removeKeys, setInterp, waysOf } from './keys'

const key = (time: number, value: Key['value'] = time): Key => ({ time, value, interp: { type: 'linear' } })
const layer = (id: string) =>
  layerWith(id, {
    range: { start: 0, end: 9 },
    channels: { opacity: { keys: [key(1), key(2), key(3)] }, text: { keys: [key(0, { text: 'a' })] } },
  })
const [moon, sun] = [layer('moon'), layer('sun')]
const pick = (...times: number[]) =>
  chosen(
    times.map(time => ({ owner: 'moon', prop: 'opacity', time })),
    id => (id === 'moon' ? moon : undefined),
  )
const path = { target: 'moon', prop: 'opacity' }
const times = (commands: object[]) => (commands[0] as { keys: Key[] }).keys.map(key => key.time)

test('keys that move take the place of those that are there', () => {
  expect(moveKeys(pick(2), 0.5)).toEqual([{ op: 'move_key', path, time: 2, to: 2.5 }])
  expect(times(moveKeys(pick(2), 1))).toEqual([1, 3])
  expect(times(moveKeys(pick(1, 2), 1))).toEqual([2, 3])
  expect(times(moveKeys(pick(1, 2), 4, true))).toEqual([1, 2, 3, 5, 6])
})
test('a number set at a selected key moves the other selected ones as far, within the range', () => {
  const raise = (value: number, time: number) => raiseOthers(pick(1, 2), moon, 'opacity', value, time, [0, 4])
  expect(raise(2.5, 1)).toEqual([{ op: 'set_key', path, time: 2, value: 3.5 }])
  expect(raise(9, 1)).toEqual([{ op: 'set_key', path, time: 2, value: 4 }])
  expect([...raise(9, 3), ...raise(1, 1)]).toEqual([]) // not selected; not changed
})
test('keys go one by one or all at once', () => {
  expect(removeKeys(pick(1, 3), () => 0).map(command => command.op)).toEqual(['remove_key', 'remove_key'])
  expect(removeKeys(pick(1, 2, 3), () => 0.5)).toEqual([
    { op: 'clear_channel', path },
    { op: 'set_prop', path, value: 0.5 },
  ])
  expect(pick(7)).toEqual([])
})
test('what shares a diamond counts as one key', () => {
  const place = (time: number) => ['position.x', 'position.y'].map(prop => ({ owner: 'sea', prop, time }))
  const keys = [key(1), key(2)]
  const sea = layerWith('sea', { channels: { 'position.x': { keys }, 'position.y': { keys } } })
  expect(countKeys(chosen(place(1), () => sea))).toBe(1)
  expect(countKeys(chosen([...place(1), ...place(2)], () => sea))).toBe(2)
})
test('copied keys keep their distances and go where they fit', () => {
  const copied = copyKeys([...pick(2, 3), ...chosen([{ owner: 'moon', prop: 'text', time: 0 }], () => moon)])
  expect(pasteKeys(copied, [moon, sun, { id: 'glow', kind: 'outer_glow', enabled: true }], 5)).toMatchObject([
    { path, at: 7 },
    { path: { target: 'sun', prop: 'opacity' }, at: 7 },
    { path: { target: 'moon', prop: 'text' }, at: 5 },
    { path: { target: 'sun' }, at: 5 },
  ])
})
test('flat layers go into space with keys that need it', () => {
  const prop = 'transform_3d.rotation.y'
  const card = layerWith('card', { channels: { [prop]: { keys: [key(1)] } } })
  const copied = copyKeys(chosen([{ owner: 'card', prop, time: 1 }], () => card))
  const paste = { op: 'paste_keys', path: { target: 'sun', prop } }
  expect(pasteKeys(copied, [sun], 0)).toMatchObject([{ op: 'set_layer', layer: 'sun', transform_3d: {} }, paste])
  expect(pasteKeys(copied, [{ ...sun, transform_3d: {} }], 0)).toMatchObject([paste])
})
test('keys of all letters go to all letters of another text, others to the same places', () => {
  const text = (id: string, text: string): Layer => ({
    ...layerWith(id, { range: { start: 0, end: 9 }, kind: { type: 'text' } }),
    props: { text: { text } },
  })
  const char_channels = [0, 1, 3].map((start, place) => ({
    prop: 'opacity',
    start,
    end: start + 1,
    keys: [key(place, 0), key(place + 1, 1)],
  }))
  const from = { ...text('a', '가나 다'), char_channels }
  const pasted = (...starts: number[]) => {
    const refs = starts.map(start => ({
      owner: 'a',
      prop: `opacity[${start}..${start + 1}]`,
      time: start === 3 ? 2 : start,
    }))
    return pasteKeys(copyKeys(chosen(refs, () => from)), [text('b', '라 마바사')], 5).map(
      command => `${(command.path as PropPath).sub!.start}:${command.at as number}`,
    )
  }
  expect(pasted(0, 1, 3)).toEqual(['0:5', '2:6', '3:7', '4:8'])
  expect(pasted(1)).toEqual(['1:5'])
})
test('the last key alone stands for the way to it', () => {
  const times = (...picked: number[]) => waysOf(pick(...picked)).map(one => one.picked.map(key => key.time))
  expect([times(3), times(2), times(2, 3)]).toEqual([[[2]], [[2]], [[2, 3]]])
})
test('texts only jump', () => {
  const text = chosen([{ owner: 'moon', prop: 'text', time: 0 }], () => moon)
  expect(setInterp(text, 'smooth')).toEqual([])
  expect(setInterp(text, 'hold')).toHaveLength(1)
})
