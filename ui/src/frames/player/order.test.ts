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
    clip('u', 0, 9, { layer: undefined }),
    clip('v', 0, 9, { layer: 0 }),
    clip('m', 0, 9, { muted: true }),
  ]
  expect(seenAt(scene(many), 0).map(seen => seen.height)).toEqual([20600, 1101, 1002])
  const solo = [...many, clip('o', 0, 9, { solo: true }), clip('w', 0, 9)]
  expect(ids(scene(solo), 0)).toBe('vo')
  expect(ids(scene(solo), 0, ['w', 'm'])).toBe('w')
})

test('a transition lies over its cut, and both clips are there', () => {
  const dissolve = { kind: 'dissolve', frames: 4 } as const
  const cut = (second: Partial<Clip>) => {
    const tracks = [clip('a', 0, 10), clip('b', 10, 20, { transition_in: dissolve, ...second })]
    return [7, 8, 11, 12].map(frame => ids(scene(tracks), frame))
  }
  expect(cut({})).toEqual(['a', 'ab', 'ab', 'b'])
  expect(cut({ layer: 3 })).toEqual(['a', 'a', 'b', 'b']) // in different lanes
  const [a, b] = seenAt(scene([clip('a', 0, 10), clip('b', 10, 20, { transition_in: dissolve })]), 9)
  expect([a!.cut, b!.cut]).toMatchObject([
    { progress: 0.375, arrives: false },
    { progress: 0.375, arrives: true },
  ])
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
