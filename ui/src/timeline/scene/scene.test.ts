import { expect, test, vi } from 'vitest'
import { settled } from './edits/length'
import { newClip } from './edits/media'
import { placeOf, setPlaceValue, toggleKey } from './fields'
import { merged } from './merge'
import { blank, opened, takenIn } from './opening'
import { Saving } from './saving.svelte'
import type { Clip, Scene } from './scene'
import { soundPlan } from './soundplan'

const clip = (id: string, start = 0, end = 60, more: Partial<Clip> = {}): Clip => ({
  ...newClip('ui-component', 'title', id, start, end),
  id,
  ...more,
})
const scene = (...tracks: Clip[]): Scene => ({ ...blank('film'), tracks })
const names = ({ tracks }: Scene) => tracks.map(({ label }) => label).join(' ')

test('two hands on one scene', () => {
  const base = scene(clip('a'), clip('b'), clip('c'))
  const [a, b, c] = base.tracks as [Clip, Clip, Clip]
  const theirs = { ...base, title: 'new', tracks: [a, { ...b, label: 'B' }, clip('d')] }
  const mine = { ...base, fps: 30, tracks: [{ ...a, label: 'A' }, b, c, clip('e')] }
  const both = merged({ mine, base, theirs })
  expect([names(both), both.title, both.fps]).toEqual(['A B d e', 'new', 30])
  expect(names(merged({ mine: scene(a, c), base, theirs }))).toBe('a d') // b was deleted here
  expect(merged({ mine, base, theirs: structuredClone(base) }).tracks).toBe(mine.tracks)
})

test('two hands on one clip', () => {
  const key = (frame: number, value: number) => ({ frame, prop: 'x' as const, value })
  const was = clip('a', 0, 60, { keyframes: [key(0, 1)], params: { text: '', color: 'red', size: 1 } })
  // The user moves the clip and edits its text while an agent changes its colour, adds a key and moves its end.
  const mine = clip('a', 30, 90, { keyframes: [key(30, 1)], params: { text: 'abc', color: 'red', size: 1 } })
  const theirs = { ...was, end_frame: 50, keyframes: [key(0, 1), key(9, 2)], params: { text: '', color: 'blue' } }
  const both = (mine: Clip, theirs: Clip) =>
    merged({ mine: scene(mine), base: scene(was), theirs: scene(theirs) }).tracks[0]!
  const wanted = { start_frame: 30, end_frame: 80, keyframes: [key(30, 1), key(39, 2)] }
  expect(both(mine, theirs)).toMatchObject({ ...wanted, params: { text: 'abc', color: 'blue' } })
  expect(both(theirs, mine)).toMatchObject(wanted)
  expect(both({ ...was, end_frame: 20 }, { ...was, start_frame: 30 })).toMatchObject({ start_frame: 30, end_frame: 60 })
})

test('a clip that was only moved plays what the other hand has made of it', () => {
  const film = (start: number, end: number, source_span: number) =>
    ({ ...clip('film', start, end), kind: 'media', params: { media_id: 'm' }, source_offset: 0, source_span }) as Clip
  // Moving a clip can change its seconds by tiny fractions.
  const [base, mine, theirs] = [film(0, 45, 0.7499999999999998), film(0, 60, 1), film(60, 105, 0.75)]
  const [next] = merged({ mine: scene(mine), base: scene(base), theirs: scene(theirs) }).tracks
  expect([next!.start_frame, next!.end_frame, next!.source_span]).toEqual([60, 120, 1])
})

test('old ends are read as they were meant', () => {
  const { half_open: _, ...old } = { ...scene(clip('a', 0, 59), clip('b', 60, 539)), total_frames: 540 }
  expect(opened(old as Scene).tracks.map(clip => clip.end_frame)).toEqual([60, 540])
  const shown = scene(clip('a', 0, 59), clip('b', 60, 90))
  const given = scene(clip('a', 0, 59), clip('b', 60, 90), clip('c', 90, 99), clip('d', 100, 120))
  expect(takenIn(given, shown).tracks.map(clip => clip.end_frame)).toEqual([59, 90, 100, 120])
})

test('a film is whole frames long, whoever made it', () => {
  const given = { ...scene(clip('a', 0, 100.4)), total_frames: 100.4 }
  expect([opened(given).total_frames, takenIn(given, scene()).total_frames]).toEqual([100, 100])
  const before = scene(clip('a'))
  expect(settled(before, given).total_frames).toBe(100)
  expect(settled(before, { ...before, tracks: [clip('a', 0, 700.6)] }).total_frames).toBe(701)
})

test('names of any length are shortened, and whatever else is in their place stays', () => {
  const long = 'a'.repeat(1e6)
  const given = { ...scene({ ...clip('a'), label: long }, { ...clip('b'), label: 5 as any }), title: long }
  for (const { title, tracks } of [opened(given), takenIn(given, scene())])
    expect([title.length, tracks[0]!.label.length, tracks[1]!.label]).toEqual([500, 500, 5])
})

test('steady work is saved 2 s after its first change, and one save waits for the other', async () => {
  vi.useFakeTimers()
  const sent: string[] = []
  let answer = () => {}
  const saving = new Saving(({ title }) => {
    sent.push(title)
    return new Promise<void>(done => (answer = done))
  })
  saving.begin(blank('0'))
  for (let second = 1; second <= 4; second++) {
    saving.changed(blank(`${second}`))
    await vi.advanceTimersByTimeAsync(1000)
  }
  expect(sent).toEqual(['2'])
  const leaving = saving.now()
  expect(sent).toEqual(['2'])
  answer()
  await vi.advanceTimersByTimeAsync(0)
  expect(sent).toEqual(['2', '4'])
  answer()
  await leaving
  expect(saving.dirty).toBe(false)
  vi.useRealTimers()
})

test('what is to be heard', () => {
  const media = { id: 'm', path: '/m.wav', has_audio: true, missing: false } as never
  const sound = (id: string, more: Partial<Clip>) =>
    clip(id, 60, 180, { kind: 'audio', source_offset: 3, source_span: 2, params: { media_id: 'm' }, ...more })
  const plan = soundPlan(
    scene(
      sound('plain', {
        fade_in: 30,
        keyframes: [
          { frame: 60, prop: 'volume', value: 1 },
          { frame: 180, prop: 'volume', value: 1 },
        ],
      }),
      sound('back', { params: { media_id: 'm', reverse: true, volume: 0.5 } }),
      sound('fast', { source_span: 4, params: { media_id: 'm', speed: 2 } }),
      sound('off', { muted: true }),
      clip('title'),
    ),
    () => media,
  )
  expect(plan.voices).toHaveLength(3)
  expect(plan.voices[0]).toMatchObject({
    at: 1,
    end: 3,
    source_in: 3,
    fade_in: 0.5,
    warp: null,
    gain: [
      [0, 1],
      [2, 1],
    ],
  })
  expect(plan.voices[1]).toMatchObject({ source_in: 5, reverse: true, volume: 0.5 })
  expect(plan.warps[plan.voices[2]!.warp!]).toMatchObject([{ source_in: 3, source_len: 4, speed: 2, at: 0 }])
})

test.each([0.25, 0])('keys for the volume are heard as they are shown, also in a clip at %d', volume => {
  const media = { id: 'm', path: '/m.wav', has_audio: true, missing: false } as never
  let film = scene(clip('music', 0, 120, { kind: 'audio', params: { media_id: 'm', volume } }))
  const shown = (frame: number) => placeOf(film.tracks[0]!, 'volume', frame)
  film = toggleKey(film.tracks[0]!, shown(0), 0)(film)
  film = setPlaceValue(film.tracks[0]!, shown(60), 60, 0.5)(film)
  const [voice] = soundPlan(film, () => media).voices
  const heard = (seconds: number) => voice!.gain.find(([time]) => time === seconds)![1] * voice!.volume
  expect([shown(0).now, shown(60).now, heard(0), heard(1)]).toEqual([volume, 0.5, volume, 0.5])
})
