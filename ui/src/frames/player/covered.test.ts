import { expect, test } from 'vitest'
import type { Clip, Scene } from '../../timeline/scene/scene'
import { withoutCovered } from './covered'
import { seenAt } from './order'
import type { Media } from './protocol'

const film = (id: string, layer: number, more: Partial<Clip> = {}) =>
  ({
    id,
    layer,
    kind: 'media',
    start_frame: 0,
    end_frame: 300,
    keyframes: [],
    params: { media_id: 'wide' },
    ...more,
  }) as Clip
const known: Media = { url: '', play_url: '', name: '', kind: 'video', missing: false }
const media = {
  wide: { ...known, solid: true, ratio: 16 / 9 },
  tall: { ...known, solid: true, ratio: 9 / 16 },
  clear: known,
}

test('films under a film that hides them are left out', () => {
  const left = (frame: number, top: Partial<Clip>, ...more: Clip[]) => {
    const words = { ...film('w', 1), kind: 'ui-component', params: {} } as Clip
    const tracks = [film('a', 1), words, film('b', 2), film('c', 3, top), ...more]
    const scene = { width: 1920, height: 1080, fps: 30, total_frames: 300, half_open: true, tracks } as unknown as Scene
    return withoutCovered(seenAt(scene, frame), frame, scene, media)
      .map(({ clip }) => clip.id)
      .join('')
  }
  expect(left(10, {})).toBe('wc')
  expect(left(299, {})).toBe('wc')
  const shows: Partial<Clip>[] = [
    { params: { media_id: 'clear' } },
    { params: { media_id: 'tall' } },
    { look: { radius: 20 } as Clip['look'] },
    { transform: { opacity: 0.5 } as Clip['transform'] },
    { transform: { scaleX: 0.5, scaleY: 0.5 } as Clip['transform'] },
    { keyframes: [0, 40].map(frame => ({ frame, prop: 'x', value: frame }) as Clip['keyframes'][0]) },
  ]
  for (const top of shows) expect(left(10, top), JSON.stringify(top)).toBe('wbc')
  expect(left(10, { params: { media_id: 'tall', fit: 'cover' } })).toBe('wc')
  expect(left(10, {}, film('m', 90, { kind: 'camera' }))).toBe('awbcm')
})
