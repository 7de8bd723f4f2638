import { expect, test } from 'vitest'
import { newClip } from '../scene/edits/media'
import { blank } from '../scene/opening'
import type { Clip, ClipKind, Scene } from '../scene/scene'
import { addScreen, removeScreen, screensOf, setScreen, setScreenEnd } from './screens'

const clip = (kind: ClipKind, label: string, start: number, end: number): Clip =>
  newClip(kind, label, label, start, end)
const scene = (total_frames: number, ...tracks: Clip[]): Scene => ({ ...blank(''), total_frames, tracks })
const seen = (scene: Scene) =>
  screensOf(scene).map(({ name, start_frame, end_frame }) => `${name} ${start_frame}-${end_frame}`)

test('screens follow from clips until somebody changes one', () => {
  const film = scene(
    540,
    clip('ui-component', '제목', 0, 120),
    clip('three-3d', '배', 120, 300),
    clip('ui-component', '잠깐', 300, 330), // too short for a screen of its own
    clip('transition', '전환', 400, 420),
    clip('audio', '소리', 200, 480),
    clip('ui-component', '끝', 330, 540),
  )
  expect(seen(film)).toEqual(['Screen 01 · 제목 0-120', 'Screen 02 · 배 120-300', 'Screen 03 · 잠깐 300-540'])
  expect(screensOf(film)[1]).toMatchObject({
    role: '3D Visual Payoff',
    layout_preset: '3d-showcase',
    notes: '2.00s ~ 5.00s · 활성 레이어 1개',
  })
  expect(seen(scene(0))).toEqual(['Screen 01 · Screen 01 0-540'])

  const named = setScreen('screen-2', { name: '배' })(film)
  expect(seen(setScreenEnd('screen-2', 400)(named))).toEqual([
    'Screen 01 · 제목 0-120',
    '배 120-400',
    'Screen 03 · 잠깐 400-540',
  ])
  expect(seen(removeScreen('screen-1')(named))).toEqual(['배 0-300', 'Screen 03 · 잠깐 300-540'])
  expect(seen(removeScreen('screen-3')(named))).toEqual(['Screen 01 · 제목 0-120', '배 120-540'])
})

test('a new screen brings places for what it will hold', () => {
  let id = ''
  const made = addScreen('dual-split', is => (id = is))(scene(540))
  expect([id, seen(made), made.total_frames]).toEqual(['screen-1', ['화면 1 0-240'], 540])
  expect(made.tracks.map(({ layer, params }) => [layer, params.xPct])).toEqual([
    [2, 6],
    [3, 52],
  ])
})
