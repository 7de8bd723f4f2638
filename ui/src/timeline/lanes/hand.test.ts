import { expect, test } from 'vitest'
import { split } from '../scene/edits/cut'
import { stack } from '../scene/edits/layers'
import { newClip } from '../scene/edits/media'
import { lanesOf } from '../scene/lanes'
import { blank } from '../scene/opening'
import type { Clip } from '../scene/scene'
import { takeClip } from './hand'
import { rowsOf } from './rows'

const clip = (kind: Clip['kind'], label: string, start: number, end: number): Clip => ({
  ...newClip(kind, kind, label, start, end),
  id: label,
  params: { media_id: label },
})

test('a film that is marked with its title and voice goes between others as it does alone', () => {
  const tracks = [
    clip('media', 'room', 0, 100),
    clip('media', 'bath', 100, 200),
    clip('media', 'garden', 200, 300),
    { ...clip('ui-component', 'name', 210, 260), layer: 2 },
    clip('audio', 'voice', 205, 290),
  ]
  const scene = { ...blank(''), tracks, total_frames: 300 }
  const dragged = (...ids: string[]) => {
    const chosen = tracks.filter(({ id }) => ids.includes(id))
    const press = { clip: tracks[2]!, grip: 'move', row: 1, time: 250, ripple: false } as const
    const taken = takeClip(scene, 'select', press, chosen, rowsOf(scene, undefined, [], false), () => 10)
    const after = taken.edit({ by: -200, down: 0, copy: false } as Parameters<typeof taken.edit>[0])(scene)
    return lanesOf(after).map(({ clips }) => clips.map(({ id, start_frame }) => `${id} ${start_frame}`).join(', '))
  }
  expect(dragged('garden', 'name', 'voice')).toEqual(['name 10', 'garden 0, room 100, bath 200', 'voice 5'])
  expect(dragged('garden', 'name', 'voice')).toEqual(dragged('garden'))
})

test('a piece of the song that is marked with its picture changes places with what is heard there', () => {
  const words = { ...clip('anim-plugin', 'words', 220, 260), module_id: 'caption' }
  const song = { ...clip('audio', 'song', 0, 300), source_offset: 0, source_span: 5 }
  const films = [clip('media', 'a', 0, 100), clip('media', 'b', 100, 200), clip('media', 'c', 200, 300)]
  const scene = split(['song'], 200)({ ...blank(''), tracks: [...films, song, words], total_frames: 300 })
  const piece = scene.tracks.find(({ label, start_frame }) => label === 'song' && start_frame === 200)!
  const heard = (...chosen: Clip[]) => {
    const press = { clip: films[2]!, grip: 'move', row: 1, time: 250, ripple: false } as const
    const taken = takeClip(scene, 'select', press, chosen, rowsOf(scene, undefined, [], false), () => 10)
    const after = taken.edit({ by: -100, down: 0, copy: false } as Parameters<typeof taken.edit>[0])(scene)
    return lanesOf(after).map(({ clips }) => clips.map(one => `${one.label} ${one.source_offset ?? one.start_frame}`))
  }
  const offset = (frames: number) => `song ${frames / 60}`
  expect(heard(films[2]!, piece)).toEqual([
    ['words 120'],
    ['a 0', 'c 100', 'b 200'],
    [offset(0), offset(200), offset(100)],
  ])
  expect(heard(films[2]!)[2]).toEqual([offset(0), offset(200)])
})

test('a film that moves up leaves its blurred background below everything', () => {
  const ground = { ...clip('media', 'ground', 0, 100), layer: 0, params: { media_id: 'a', ground: true } }
  const films = [ground, clip('media', 'a', 0, 100)].map(film => ({ ...film, link_id: 'x' }))
  const scene = { ...blank(''), tracks: [...films, clip('media', 'b', 100, 200)], total_frames: 200 }
  const names = (lanes: ReturnType<typeof lanesOf>) => lanes.map(({ clips }) => clips.map(({ id }) => id).join(', '))
  expect(names(lanesOf(stack(['ground', 'a'], 1)(scene)))).toEqual(['a', 'b', 'ground'])
})
