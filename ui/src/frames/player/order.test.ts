import { expect, test } from 'vitest'
import type { Clip, Scene } from '../../timeline/scene/scene'
import { momentOf } from './moment'
import { halfOpen, seenAt } from './order'

const clip = (id: string, start_frame: number, end_frame: number, more: Partial<Clip> = {}) =>
  ({ id, start_frame, end_frame, kind: 'ui-component', layer: 2, ...more }) as Clip
const scene = (tracks: Clip[], more: Partial<Scene> = {}) =>
  ({ tracks, total_frames: 540, half_open: true, ...more }) as Scene
const ids = (...given: Parameters<typeof seenAt>) =>
  seenAt(...given)
    .map(seen => seen.clip.id)
    .join('')

test('old scenes told the last frame, where that fits their neighbours', () => {
  const old = (...tracks: Clip[]) => halfOpen(scene(tracks, { half_open: false })).tracks.map(one => one.end_frame)
  expect(old(clip('a', 0, 59), clip('b', 60, 539))).toEqual([60, 540])
  expect(old(clip('a', 0, 59), clip('b', 60, 100), clip('c', 59, 200))).toEqual([59, 100, 200])
  expect(old(clip('a', 0, 59), clip('b', 60, 100, { kind: 'audio' }))).toEqual([59, 100]) // sounds aren't visible, so their starts don't count
  expect(old(clip('a', 0, 539, { kind: 'camera' }))).toEqual([539])
  expect(halfOpen(scene([clip('a', 0, 539)])).tracks[0]!.end_frame).toBe(539)
})

test('what is to be seen, and what above what', () => {
  const two = [clip('a', 0, 10), clip('b', 10, 20), clip('s', 0, 20, { kind: 'audio' })]
  expect([0, 9, 9.5, 10, 19, 20].map(frame => ids(scene(two), frame))).toEqual(['a', 'a', 'a', 'b', 'b', ''])
  const many = [
    clip('t', 0, 9, { kind: 'transition', layer: 6 }),
    clip('c', 0, 9, { module_id: 'caption', layer: 0 }),
    clip('u', 0, 9, { layer: undefined }),
    clip('v', 0, 9, { layer: 0 }),
    clip('m', 0, 9, { muted: true }),
    clip('l', 0, 9, { layer: 80 }),
  ]
  expect(ids(scene(many), 0)).toBe('vulct')
  const solo = [...many, clip('o', 0, 9, { solo: true }), clip('w', 0, 9)]
  expect(ids(scene(solo), 0)).toBe('voc')
  expect(ids(scene(solo), 0, ['w', 'm'])).toBe('w')
})

const dissolve = { kind: 'dissolve', frames: 4 } as const

test('a transition lies over its cut, and both clips are there', () => {
  const cut = (second: Partial<Clip>) => {
    const tracks = [clip('a', 0, 10), clip('b', 10, 20, { transition_in: dissolve, ...second })]
    return [7, 8, 11, 12].map(frame => ids(scene(tracks), frame))
  }
  expect(cut({})).toEqual(['a', 'ab', 'ab', 'b'])
  expect(cut({ layer: 3 })).toEqual(['a', 'a', 'b', 'b']) // in different lanes
  expect(cut({ module_id: 'caption' })).toEqual(['a', 'a', 'b', 'b'])
  const [a, b] = seenAt(scene([clip('a', 0, 10), clip('b', 10, 20, { transition_in: dissolve })]), 9)
  expect([a!.cut, b!.cut]).toMatchObject([
    { progress: 0.375, arrives: false },
    { progress: 0.375, arrives: true },
  ])
})

test('the clip that arrives is above the other one, wherever it is among the clips', () => {
  const b = clip('b', 10, 20, { transition_in: dissolve })
  const others = [clip('x', 0, 20, { layer: 1 }), clip('y', 0, 20, { layer: 3 })]
  expect(ids(scene([b, others[1]!, clip('a', 0, 10), others[0]!]), 10)).toBe('xaby')
})

test('a transition takes the place of a fade, before and after it too', () => {
  const tracks = [
    clip('a', 0, 10, { fade_out: 8, fade_in: 4 }),
    clip('b', 10, 20, { fade_in: 8, transition_in: dissolve }),
  ]
  const fades = (frame: number) => seenAt(scene(tracks), frame).map(({ fade }) => fade)
  expect([1, 6, 9, 13].map(fades)).toEqual([[0.375], [1], [1, 1], [1]])
})

test('the background of a film takes part in its transition', () => {
  const film = (id: string, start: number, end: number, more: Partial<Clip> = {}) =>
    clip(id, start, end, { kind: 'media', params: { media_id: id.toLowerCase() }, ...more })
  const ground = (id: string, start: number, end: number) =>
    film(id, start, end, { layer: 0, params: { media_id: id.toLowerCase(), ground: true } })
  const films = [film('a', 0, 10), film('b', 10, 20, { transition_in: dissolve })]
  const seen = (...grounds: Clip[]) =>
    seenAt(scene([...grounds, ...films]), 11).map(({ clip, cut }) => `${clip.id}${cut!.other!.clip.id}`)
  expect(seen(ground('A', 0, 10))).toEqual(['Ab', 'ab', 'ba'])
  expect(seen(ground('B', 10, 20))).toEqual(['Ba', 'ab', 'ba'])
  expect(seen(ground('B', 10, 20), ground('A', 0, 10))).toEqual(['AB', 'BA', 'ab', 'ba'])
})

test("a clip's own time", () => {
  const at = (frame: number, more: Partial<Clip> = {}) => {
    const { at, progress } = momentOf(clip('a', 10, 30, more), frame, 30)
    return [at, progress]
  }
  expect([at(10), at(20), at(29), at(29.5)]).toEqual([[0, 0], [10, 0.5], [19, 0.95], [19.5, 0.975]]) // prettier-ignore
  expect([at(4), at(35)]).toEqual([[0, 0], [19, 0.95]]) // prettier-ignore
  expect(at(20, { source_offset: 1, source_span: 2 })).toEqual([40, 40 / 60])
})
