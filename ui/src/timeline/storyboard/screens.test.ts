import { expect, test } from 'vitest'
import { newKit } from '../../brand/kit'
import { buildTemplate } from '../../templates/build'
import { templates } from '../../templates/films'
import { readValues } from '../../templates/values'
import { trim } from '../scene/edits/cut'
import { newClip } from '../scene/edits/media'
import { placeClips } from '../scene/edits/place'
import { remove } from '../scene/edits/remove'
import { seenEnd } from '../scene/edits/story'
import { blank } from '../scene/opening'
import type { Clip, ClipKind, Scene } from '../scene/scene'
import { shownNotes } from './names'
import { addScreen, removeScreen, screensOf, setScreen, setScreenLength } from './screens'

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
  const moved = { ...screensOf(film)[1]!, start_frame: 0, end_frame: 90 }
  expect(shownNotes(moved, 60)).toBe('0.0s ~ 1.5s · 활성 레이어 1개')
  expect(seen(scene(0))).toEqual(['Screen 01 · Screen 01 0-540'])

  const named = setScreen('screen-2', { name: '배' })(film)
  expect(seen(setScreenLength('screen-2', 280, () => undefined)(named))).toEqual([
    'Screen 01 · 제목 0-120',
    '배 120-400',
    'Screen 03 · 잠깐 400-640',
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

test.each(templates)('each section of $name can get longer where nothing moves, and shorter again', template => {
  const kit = newKit()
  const { scene } = buildTemplate(template, { said: readValues(template, {}, kit), ratio: '9:16', kit })
  const { screens, tracks } = scene
  const times = ({ tracks }: Scene) =>
    tracks.map(({ start_frame: start, end_frame: end, keyframes }) => {
      const keys = keyframes.filter(({ frame }) => start <= frame && frame <= end)
      return [start, end, new Map(keys.map(({ prop, frame, value }) => [`${prop} ${frame}`, value]))]
    })
  for (const [at, { id, start_frame: start, end_frame: end }] of screens.slice(0, -1).entries()) {
    const longer = setScreenLength(id, end - start + 60, () => undefined)(scene)
    const later = screens.map(({ start_frame: start }, index) => (index > at ? start + 60 : start))
    expect(longer.screens.map(({ start_frame }) => start_frame)).toEqual(later)
    const next = screens.slice(at + 1).map(({ id }) => id)
    for (const [index, { screen_id, start_frame }] of tracks.entries())
      if (next.includes(screen_id!)) expect(longer.tracks[index]!.start_frame).toBe(start_frame + 60)
    expect(times(setScreenLength(id, end - start, () => undefined)(longer))).toEqual(times(scene))
  }
})
test.each(templates)('what is put into a section of $name can be made shorter and taken out again', template => {
  const kit = newKit()
  const { scene } = buildTemplate(template, { said: readValues(template, {}, kit), ratio: '1:1', kit })
  const photo = clip('media', 'photo', 0, 300)
  for (const { start_frame: start, end_frame: end } of scene.screens.slice(0, -1))
    for (const at of [start, Math.round((start + end) / 2)]) {
      const wider = placeClips([{ ...photo, start_frame: at, end_frame: at + 300 }], 'insert')(scene)
      const shorter = trim(photo.id, { edge: 'end', by: -100, ripple: true }, () => undefined)(wider)
      const lengths = [scene, wider, shorter, remove([photo.id], { ripple: true })(shorter)].map(seenEnd)
      expect(
        lengths.map(length => length - lengths[0]!),
        `at ${at}`,
      ).toEqual([0, 300, 200, 0])
    }
})

test.each(templates)('with Shift, a clip that ends a section of $name takes along what follows', template => {
  const kit = newKit()
  const { scene } = buildTemplate(template, { said: readValues(template, {}, kit), ratio: '16:9', kit })
  for (const { id } of scene.screens.slice(0, -1)) {
    const own = scene.tracks.filter(({ kind, screen_id }) => screen_id === id && kind !== 'audio')
    const last = own.sort((a, b) => b.end_frame - a.end_frame)[0]
    if (!last) continue
    const longer = trim(last.id, { edge: 'end', by: 30, ripple: true }, () => undefined)(scene)
    expect(seenEnd(longer) - seenEnd(scene), `${id}: ${last.label}`).toBe(30)
  }
})
