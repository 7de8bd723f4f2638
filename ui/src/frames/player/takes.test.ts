import { expect, test } from 'vitest'
import type { Clip, Scene } from '../../timeline/scene/scene'
import type { Media } from './protocol'
import { isOnItsSide, takeOf, takesBehind } from './takes'

const film = (name: string): Media => ({ url: `http://x/${name}`, play_url: name, name, kind: 'video', missing: false })
const media = { a: film('a'), b: film('b'), unready: { ...film('c'), play_url: '' } }

// A piece of two seconds: its film, the second at which it starts, and other parameters.
type Piece = [of: keyof typeof media, from: number, params?: object]
const scene = (...pieces: Piece[]) => {
  const tracks = pieces.map(([media_id, source_offset, params], at) => ({
    id: `${at}`,
    kind: 'media',
    layer: 1,
    start_frame: at * 60,
    end_frame: at * 60 + 60,
    source_offset,
    source_span: 2,
    keyframes: [],
    params: { media_id, ...params },
  }))
  return {
    width: 1920,
    height: 1080,
    fps: 30,
    total_frames: 60 * pieces.length,
    half_open: true,
    tracks,
  } as unknown as Scene
}

test('films stand ready behind those cuts alone to which none comes by itself', () => {
  const next = (speed: number, loop: [number, number] | undefined, ...pieces: Piece[]) =>
    takesBehind(scene(...pieces), 10, media, speed, 3, loop).takes.map(({ url, second }) => `${url}${second}`)
  expect(next(1, undefined, ['a', 4], ['a', 6], ['a', 8], ['b', 1])).toEqual(['b1'])
  expect(next(2, undefined, ['a', 4], ['a', 6], ['a', 31])).toEqual(['a31'])
  expect(next(1, undefined, ['a', 4], ['a', 6, { speed: 2 }], ['a', 8])).toEqual(['a6', 'a8'])
  expect(next(1, undefined, ['a', 4], ['unready', 6], ['b', 8])).toEqual(['b8'])
  expect(next(1, [30, 120], ['a', 4], ['a', 6], ['b', 8])).toEqual(['a5'])
})

test('what a film can not play by itself is left to exact pictures', () => {
  const plays = (params: object, speed = 1) => {
    const shown = scene(['a', 4, params])
    return !!takeOf(shown.tracks[0] as Clip, 0, shown, media, speed)
  }
  expect(plays({})).toBe(true)
  expect(plays({ speed: 0.5 }, 2)).toBe(true)
  for (const params of [{ reverse: true }, { freeze: 0 }, { ramp: [[0, 1]] }, { speed: 17 }])
    expect(plays(params), JSON.stringify(params)).toBe(false)
  expect(plays({}, -1)).toBe(false)
  const begins = scene(['a', 0]).tracks[0] as Clip
  expect([-1, 0].map(frame => !!takeOf(begins, frame, scene(), media, 1))).toEqual([false, true])
})

test('a recording that the web view shows lying though it was held upright is left to exact pictures', () => {
  const lies = (ratio: number | undefined, videoWidth: number, videoHeight: number, url = 'http://x/a') => {
    const shown = scene(['a', 4]),
      take = takeOf(shown.tracks[0] as Clip, 0, shown, { a: { ...media.a, url, ratio } }, 1)!
    return isOnItsSide(take, { videoWidth, videoHeight })
  }
  expect(lies(9 / 16, 1280, 720)).toBe(true)
  expect(lies(9 / 16, 720, 1280)).toBe(false)
  expect(lies(16 / 9, 1280, 720)).toBe(false)
  expect(lies(9 / 16, 0, 0)).toBe(false) // not loaded
  expect(lies(undefined, 1280, 720)).toBe(false)
  expect(lies(9 / 16, 1280, 720, 'data:video/mp4,')).toBe(false) // an exported page has nothing better
})
