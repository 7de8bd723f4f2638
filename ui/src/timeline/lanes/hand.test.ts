import { expect, test } from 'vitest'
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

test('a film that moves up leaves its blurred background below everything', () => {
  const ground = { ...clip('media', 'ground', 0, 100), layer: 0, params: { media_id: 'a', ground: true } }
  const films = [ground, clip('media', 'a', 0, 100)].map(film => ({ ...film, link_id: 'x' }))
  const scene = { ...blank(''), tracks: [...films, clip('media', 'b', 100, 200)], total_frames: 200 }
  const names = (lanes: ReturnType<typeof lanesOf>) => lanes.map(({ clips }) => clips.map(({ id }) => id).join(', '))
  expect(names(lanesOf(stack(['ground', 'a'], 1)(scene)))).toEqual(['a', 'b', 'ground'])
})
