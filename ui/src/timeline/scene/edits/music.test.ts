import { expect, test } from 'vitest'
import { mapClips } from '../clips'
import { blank } from '../opening'
import type { Clip, Edit, Scene } from '../scene'
import { setLength, settled } from './length'
import { newClip } from './media'
import { musicReaches } from './music'
import { move, placeClips } from './place'
import { remove } from './remove'

const clip = (id: string, start: number, end: number, song = false): Clip => ({
  ...newClip(song ? 'audio' : 'media', song ? 'audio' : 'media', id, start, end),
  ...{ id, params: { media_id: id }, source_offset: 0, source_span: (end - start) / 60 },
  ...(song && { sound: { role: 'bgm' } as Clip['sound'] }),
})
const scene = (...tracks: Clip[]): Scene => ({ ...blank(''), tracks })

test.each([0, 1])(
  'songs go on until the next one, %i lanes below, and the end of the film, as far as they reach',
  lanes => {
    const pictures = [clip('a', 0, 240), clip('b', 240, 600), clip('c', 600, 1200)]
    const [one, two] = [clip('one', 0, 600, true), clip('two', 600, 1200, true)]
    const film = scene(...pictures, one, { ...two, layer: two.layer + lanes })
    const longer = placeClips([clip('new', 600, 900)], 'insert')(film)
    const songs = (seconds: number) =>
      musicReaches(film, longer, () => seconds).tracks.flatMap(({ kind, start_frame, end_frame }) =>
        kind === 'audio' ? [[start_frame, end_frame]] : [],
      )
    expect(songs(60)).toEqual([
      [0, 900],
      [900, 1500],
    ])
    expect(songs(12)[0]).toEqual([0, 720])
    expect(songs(10.1)[0]).toEqual([0, 600]) // it was only rounded up
    expect(musicReaches(film, film, () => 60)).toBe(film)
    const shorter = remove(['a'], { ripple: true })(film)
    expect(shorter.tracks.map(({ id, start_frame, end_frame }) => `${id} ${start_frame}-${end_frame}`)).toEqual([
      'b 0-360',
      'c 360-960',
      'one 0-360',
      'two 360-960',
    ])
  },
)
test('a song keeps its length when it is moved away from the next one or from the end of the film', () => {
  const film = scene(clip('a', 0, 1200), clip('one', 300, 600, true), clip('two', 600, 1200, true))
  for (const id of ['one', 'two']) {
    const moved = move([id], { by: -300 })(film)
    expect(musicReaches(film, moved, () => 60)).toBe(moved)
  }
})
test('a song ends with the film again when its last clip is dragged too far and back, but not when that is deleted', () => {
  const after = (film: Scene, edit: Edit) => musicReaches(film, settled(film, edit(film)), () => 60)
  const lasting =
    (end_frame: number): Edit =>
    film =>
      mapClips(film, clip => (clip.id === 'b' ? { ...clip, end_frame } : clip))
  const endOf = ({ tracks, total_frames }: Scene) => [tracks.find(({ id }) => id === 'one')!.end_frame, total_frames]
  // The second one is too short to be music by its length.
  for (const [song, end] of [
    [clip('one', 0, 1800, true), 1800],
    [{ ...clip('one', 0, 600, true), sound: undefined }, 600],
  ] as const) {
    const film = setLength()(scene(clip('a', 0, end - 300), clip('b', end - 300, end), song))
    const longer = after(film, lasting(end + 60))
    expect([longer, after(longer, lasting(end)), after(film, remove(['b']))].map(endOf)).toEqual([
      [end + 60, end + 60],
      [end, end],
      [end, end],
    ])
  }
})
