import { expect, test } from 'vitest'
import type { Key, Layer, Project } from '../document/document'
import { layerWith } from '../document/fixtures'
import { keyTimes } from './edits'
import { moveLayer, moveLayers, resizeLayer, trimLayer } from './timing'
import { reversed } from '../document/source'

const key = (time: number, value = 0): Key => ({ time, value, interp: { type: 'linear' } })
const layer = (more: Partial<Layer> = {}) =>
  layerWith('a', { range: { start: 1, end: 4 }, channels: { opacity: { keys: [key(1), key(2)] } }, ...more })

test('moving a bar moves the keys of its parts and letters too', () => {
  const moved = moveLayer(
    layer({
      char_channels: [{ prop: 'offset.y', start: 0, end: 1, keys: [key(2)] }],
      parts: { effects: [{ id: 'glow', kind: 'glow', enabled: true, channels: { size: { keys: [key(3)] } } }] },
    }),
    0.5,
  )
  expect(moved.map(command => command.op)).toEqual(['set_layer_range', 'set_channel', 'set_channel', 'set_channel'])
  expect((moved[1]!.keys as Key[]).map(key => key.time)).toEqual([1.5, 2.5])
  expect(moved[2]).toMatchObject({ path: { prop: 'offset.y', sub: { start: 0, end: 1 } }, keys: [{ time: 2.5 }] })
  expect(moved[3]).toMatchObject({ path: { target: 'glow', prop: 'size' }, keys: [{ time: 3.5 }] })
})
test('a layer that was trimmed after its first keys can begin at 0', () => {
  const trimmed = layer({ range: { start: 2, end: 5 }, channels: { rotation: { keys: [key(0), key(1), key(3)] } } })
  expect((moveLayer(trimmed, -2)[1]!.keys as Key[]).map(key => key.time)).toEqual([0, 1])
})
test('trimming a film skips its beginning', () => {
  const film = layer({ kind: { type: 'media', media: 'm' }, props: { 'media.source_in': 2, 'media.speed': 2 } })
  expect(trimLayer(film, { start: 2, end: 4 })[1]).toMatchObject({ path: { prop: 'media.source_in' }, value: 4 })
  expect(trimLayer(layer(), { start: 2, end: 4 })).toHaveLength(1)
})
test('a film that runs backwards plays the same pictures', () => {
  const props = (commands: ReturnType<typeof reversed>) =>
    Object.fromEntries(
      commands.filter(({ op }) => op === 'set_prop').map(({ path, value }) => [(path as { prop: string }).prop, value]),
    )
  const film = layer({ kind: { type: 'media', media: 'm' }, props: { 'media.source_in': 2, 'media.speed': 2 } })
  const back = reversed(film)
  expect(back.slice(0, 2).map(({ op, path }) => [op, (path as { prop: string }).prop])).toEqual([
    ['reset_prop', 'media.source_in'],
    ['reset_prop', 'media.speed'],
  ])
  expect(props(back)).toEqual({ 'time.source_in': 8, 'time.speed': -2 })
  const turnedFilm = { ...film, props: props(back) as Layer['props'] }
  expect(props(reversed(turnedFilm))).toEqual({ 'time.source_in': 2, 'time.speed': 2 })
  // It can't become longer than the source played backwards, which would then have no sound.
  expect(trimLayer(turnedFilm, { start: 1, end: 6 })[1]).toMatchObject({ path: { prop: 'time.source_in' }, value: 10 })
})
test('a group moves in time with everything in it, locked layers too, and none of it begins before 0', () => {
  const group = layer({ id: 'g', kind: { type: 'group' }, channels: {}, range: { start: 2, end: 4 } })
  const inside = layer({ parent: 'g', locked: true })
  const deep = layer({ id: 'b', parent: 'a', channels: {} })
  const other = layer({ id: 'c' })
  const starts = (by: number) =>
    moveLayers([deep, inside, group, other], [group, inside], by).flatMap<unknown[]>(
      ({ op, layer, range, locked, keys }) =>
        op === 'set_locked'
          ? [[layer, locked]]
          : [[layer ?? 'keys', range ? (range as { start: number }).start : (keys as Key[])[0]!.time]],
    )
  expect(starts(1)).toEqual([
    ['a', false],
    ['g', 3],
    ['b', 2],
    ['a', 2],
    ['keys', 2],
    ['a', true],
  ])
  expect(starts(-2)[1]).toEqual(['g', 1])
})
test('what lasts as long as its group still does when the group gets longer, except sounds', () => {
  const group = layer({ id: 'g', kind: { type: 'group' }, channels: {} })
  const layers = [
    layer({ parent: 'g', locked: true }),
    layer({ id: 'short', parent: 'g', range: { start: 1, end: 3 } }),
    layer({ id: 'song', parent: 'g', kind: { type: 'media', media: 'm' } }),
    group,
  ]
  const project = { artboards: [{ layers }], media: [{ id: 'm', kind: 'audio' }] } as unknown as Project
  const ranges = (start: number, end: number) =>
    resizeLayer(project, group, { start, end }).flatMap(({ op, layer, range }) =>
      op === 'set_layer_range' ? [[layer, range]] : [],
    )
  expect(ranges(1, 6)).toEqual([
    ['g', { start: 1, end: 6 }],
    ['a', { start: 1, end: 6 }],
  ])
  expect(ranges(0, 3)).toEqual([
    ['g', { start: 0, end: 3 }],
    ['a', { start: 0, end: 4 }],
    ['short', { start: 0, end: 3 }],
  ])
})
test('what lasts as long as its artboard is shown still does when that gets longer, unless it repeats', () => {
  const shown = layer({ id: 'logo', kind: { type: 'artboard', artboard: 'b' }, range: { start: 2, end: 5 } })
  const inner = [layer({ range: { start: 0, end: 3 } }), layer({ id: 'short', range: { start: 0, end: 2 } })]
  const project = { artboards: [{ layers: [shown] }, { id: 'b', layers: inner }] } as unknown as Project
  const longer = (props: Layer['props'], start: number, end: number) =>
    resizeLayer(project, { ...shown, channels: {}, props }, { start, end }).flatMap(({ op, layer, range }) =>
      op === 'set_layer_range' && layer !== 'logo' ? [[layer, range]] : [],
    )
  expect(longer({}, 1, 9)).toEqual([['a', { start: 0, end: 8 }]])
  expect(longer({}, 2, 4)).toEqual([])
  expect(longer({ 'time.loop_start': 0, 'time.loop_end': 3 }, 1, 9)).toEqual([])
})
test('keys in source time stay where they are when their bar moves', () => {
  const timed = layer({
    props: { 'time.speed': 2, 'time.source_in': 0.5 },
    parts: { effects: [{ id: 'glow', kind: 'glow', enabled: true, channels: { size: { keys: [key(3)] } } }] },
  })
  expect(moveLayer(timed, 1).map(command => (command.path as { target: string } | undefined)?.target)).toEqual([
    undefined,
    'glow',
  ])
  expect(keyTimes(timed)).toEqual([1.25, 1.75, 3])
})
