import { expect, test } from 'vitest'
import type { EditorMediaEntry } from '../../native/commands'
import type { Clip, Scene } from '../scene/scene'
import { soundOf } from './sound'

const media = { id: 'm', path: '/m.wav', has_audio: true, missing: false } as EditorMediaEntry
const clip = (more: Partial<Clip>) =>
  ({ kind: 'audio', start_frame: 30, end_frame: 90, keyframes: [], params: { media_id: 'm' }, ...more }) as Clip
const heard = (more: Partial<Clip>, range: [number, number]) =>
  soundOf({ fps: 30, tracks: [clip(more)] } as unknown as Scene, () => media, range).map(
    ({ at, source_in, source_len, speed, gain }) => [at, source_in, source_len, speed, gain],
  )

test('a part of the film has its part of the sound', () => {
  expect(heard({ source_offset: 10 }, [0, 300])).toEqual([[1, 10, 2, 1, []]])
  expect(heard({ source_offset: 10 }, [45, 75])).toEqual([[0, 10.5, 1, 1, []]])
  expect(heard({ source_offset: 10 }, [90, 120])).toEqual([])
  const back = { params: { media_id: 'm', reverse: true }, source_offset: 10 }
  expect(heard(back, [45, 90])).toEqual([[0, 10, 1.5, 1, []]])
  const fast = { params: { media_id: 'm', speed: 2 }, source_offset: 10, source_span: 4 }
  expect(heard(fast, [60, 300])).toEqual([[0, 12, 2, 2, []]])
})

test('a fade goes on where the part begins', () => {
  const [[, , , , gain]] = heard({ fade_in: 30 }, [45, 300]) as [[number, number, number, number, [number, number][]]]
  expect(gain[0]).toEqual([0, 0.5])
  expect(gain.at(-1)).toEqual([1.5, 1])
})

test('a ramp comes in short pieces that follow each other', () => {
  const ramp: [number, number][] = [
    [0, 3],
    [0.02, 0.1],
    [0.07, 9],
    [1, 2],
  ]
  const pieces = heard({ params: { media_id: 'm', ramp }, source_offset: 0, source_span: 6 }, [0, 300])
  expect(pieces.length).toBeGreaterThan(7)
  pieces.slice(1).forEach(([at], index) => {
    const [before, , length, speed] = pieces[index] as number[]
    expect(at).toBeCloseTo(before! + length! / speed!, 4)
    expect(length! / speed!).toBeLessThan(0.15) // a longer one would leave its picture
  })
})
