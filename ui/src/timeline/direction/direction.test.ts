import { expect, test } from 'vitest'
import type { EditorMediaEntry } from '../../native/commands'
import { modules } from '../../frames/modules'
import { keyedAt } from '../../frames/player/transform'
import { duckMusic, usualDuck } from '../scene/edits/ducking'
import { settled } from '../scene/edits/length'
import { newClip } from '../scene/edits/media'
import { move } from '../scene/edits/place'
import { putKey } from '../scene/edits/keys'
import { split } from '../scene/edits/cut'
import { remove } from '../scene/edits/remove'
import { isMusic } from '../scene/lanes'
import { blank } from '../scene/opening'
import type { Clip, Edit, Scene } from '../scene/scene'
import { cuesOf } from './cues'
import { putEffects, putMusic, putVoice } from './put'
import { addSounds, relay, soundClip, type Found } from './laying'
import { scriptLines, starts } from './lines'
import { montage } from './montage'
import { moodOf, toneOf } from './mood'
import { effectsOf, lessons } from './pairs'
import { saidWithoutWords, saidIn } from './speech'

const found = (key: string, duration: number, hit = 0): Found => ({
  media: { id: key, duration, has_audio: true } as EditorMediaEntry,
  ...{ key, title: key, hit },
})
const clip = (
  id: string,
  module_id: string,
  kind: Clip['kind'],
  start: number,
  end: number,
  more: Partial<Clip> = {},
) => ({
  ...newClip(kind, module_id, id, start, end),
  id,
  ...more,
})
const scene = (tracks: Clip[], fps = 30, total_frames = 300): Scene => ({ ...blank(''), fps, total_frames, tracks })
const after = (before: Scene, ...edits: Edit[]) => edits.reduce((scene, edit) => settled(scene, edit(scene)), before)
const moduleOf = ({ module_id }: Clip) => {
  const module = modules.find(({ id }) => id === module_id)
  return module && { ...module, is_builtin: true }
}
// When the loudest moment is heard, in frames of the film.
const strongest = (clip: Clip, hit: number, fps: number) => clip.start_frame + (hit - clip.source_offset!) * fps

test.each([
  [0.4, 100, 30], // gets louder gradually
  [0.98, 100, 24],
  [0.005, 100, 60], // hits immediately
  [1.9, 20, 30], // would begin before the film does
  [0.004, 0, 30],
])('a sound that is strongest after %s s is so on frame %i at %i fps', (hit, at, fps) => {
  const one = soundClip(found('a', 3, hit), { role: 'sfx', at }, scene([], fps))
  expect(one.start_frame).toBeGreaterThanOrEqual(0)
  expect(Math.abs(strongest(one, hit, fps) - at)).toBeLessThanOrEqual(0.5)
})

test('effects belong where something happens, the more the denser', () => {
  const film = scene([
    clip('a', 'media', 'media', 0, 100),
    clip('b', 'media', 'media', 100, 200, { transition_in: { kind: 'push', frames: 10 } }),
    clip('tap', 'button', 'ui-component', 30, 90, { params: { press: 1 }, layer: 2 }),
    clip('punch', 'cam-punch-in', 'camera', 120, 180, { params: { at: 0.5, time: 0.2 } }),
    clip('mute', 'button', 'ui-component', 220, 290, { muted: true }),
  ])
  const at = (density?: 'few' | 'rich') =>
    cuesOf(film, moduleOf, density).map(({ frame, sound }) => `${frame} ${sound}`)
  expect(at('few')).toEqual(['100 sfx:whoosh-heavy', '141 sfx:zoom-in'])
  expect(at()).toEqual(['30 sfx:pop-soft', '60 sfx:click', '100 sfx:whoosh-heavy', '141 sfx:zoom-in'])
})

test('a pair that the user holds to goes before the usual sound', () => {
  const cue = { frame: 5, weight: 1, trigger: 'push', clip: 'c', what: '', sound: 'sfx:whoosh-heavy' } as const
  const pair = (sound_key: string, kept: number, removed = 0, pinned = false) => ({
    ...{ trigger_id: 'push', sound_key, gain: 0.5, kept, removed, pinned },
  })
  const key = (...pairs: ReturnType<typeof pair>[]) => effectsOf([cue], pairs)[0]?.key
  expect(key()).toBe('sfx:whoosh-heavy')
  expect(key(pair('mine', 2), pair('sfx:whoosh-heavy', 1))).toBe('mine')
  expect(key(pair('mine', 2), pair('other', 0, 0, true))).toBe('other')
  expect(key(pair('sfx:whoosh-heavy', 0, 3))).toBeUndefined()
})

test('laying a kind anew replaces only what was laid so', () => {
  const own = clip('own', 'audio', 'audio', 0, 50, { sound: { role: 'sfx' } })
  const sounds = new Map([['pop', found('pop', 0.2)]])
  const effects = (...frames: number[]) =>
    putEffects(
      sounds,
      frames.map(frame => ({ key: 'pop', frame })),
    )
  const music = putMusic(found('song', 20), {})
  const film = after(scene([own]), music, effects(10, 20), effects(40), music)
  const seen = film.tracks.map(({ label, start_frame }) => `${label} ${start_frame}`).sort()
  expect(seen).toEqual(['own 0', 'pop 40', 'song 0'])
  expect(film.total_frames).toBe(300) // music that is longer ends with the film

  const kept = after(
    film,
    scene => ({ ...scene, tracks: scene.tracks.map(clip => ({ ...clip, locked: true })) }),
    music,
  )
  expect(kept.tracks.filter(({ label }) => label === 'song')).toHaveLength(1)
})

test('music fits the film anew after that was cut', () => {
  const music = putMusic(found('song', 20), {})
  const film = after(scene([clip('a', 'media', 'media', 0, 280)]), music) // 20 frames remain empty
  const short = after(film, remove(['a']), scene => ({
    ...scene,
    tracks: [...scene.tracks, clip('b', 'media', 'media', 0, 100)],
  }))
  expect(short.total_frames).toBe(300)
  const again = after(short, music)
  expect([again.total_frames, again.tracks.find(({ label }) => label === 'song')!.end_frame]).toEqual([120, 120])
})

test('each kind of sound has lanes of its own', () => {
  const one = (role: 'sfx' | 'voice', at: number) => soundClip(found(role, 2), { role, at }, scene([]))
  const { tracks } = addSounds([one('sfx', 0), one('sfx', 30), one('sfx', 100), one('voice', 200)])(scene([]))
  expect(tracks.map(({ layer }) => layer)).toEqual([0, 1, 0, 2])
})

const volumeAt = (film: Scene, frame: number) => {
  const song = film.tracks.find(({ id }) => id === 'song')!
  const keys = song.keyframes.filter(({ prop }) => prop === 'volume')
  return keys.length ? Math.round(keyedAt(keys, frame) * 1e4) / 1e4 : 1
}
test('music gives way to speech, also when that moves', () => {
  const said = {
    role: 'voice',
    said: [
      [1, 2],
      [2.3, 3],
      [6, 7],
    ],
  } as Clip['sound']
  const spoken = clip('talk', 'audio', 'audio', 30, 300, { source_offset: 0, source_span: 9, sound: said })
  const song = clip('song', 'audio', 'audio', 0, 300, { sound: { role: 'bgm' }, layer: 1 })
  const film = after(scene([song, spoken]), duckMusic(['song']))
  // Somebody speaks from 2 s to 4 s and from 7 s to 8 s of the film.
  expect([0, 50, 60, 95, 120, 140, 180, 210, 239, 260].map(frame => volumeAt(film, frame))).toEqual([
    1, 1, 0.2, 0.2, 0.2, 1, 1, 0.2, 0.2, 1,
  ])
  const later = after(film, move(['talk'], { by: 30 }))
  expect([60, 90, 149, 180].map(frame => volumeAt(later, frame))).toEqual([1, 0.2, 0.2, 1])
  const cut = after(film, split(['song'], 100))
  expect(cut.tracks.filter(({ sound }) => sound?.duck)).toHaveLength(2)

  // A volume that was set by the user isn't changed.
  const own = after(film, putKey('song', 'volume', 0, 0.5), move(['talk'], { by: 30 }))
  expect([0, 60].map(frame => volumeAt(own, frame))).toEqual([0.5, 0.2])
})
test.each<[boolean, string, Partial<Clip>]>([
  [true, 'music from the library', { sound: { role: 'bgm' } }],
  [true, 'a long file of the user', { source_span: 50 }],
  [false, 'a short one', { source_span: 3 }],
  [false, 'the sound of a film', { source_span: 50, link_id: 'link' }],
  [false, 'a long speech', { source_span: 50, sound: { role: 'voice' } }],
])('whether it gives way to speech: %s for %s', (is, _, more) =>
  expect(isMusic(clip('a', 'audio', 'audio', 0, 300, more))).toBe(is),
)
test('music that begins or ends within speech is low from its first moment', () => {
  const talk = clip('talk', 'audio', 'audio', 0, 100, { sound: { role: 'voice' } })
  const song = clip('song', 'audio', 'audio', 50, 95, { sound: { role: 'bgm' }, layer: 1 })
  const film = after(scene([talk, song]), duckMusic(['song'], usualDuck))
  expect([50, 70, 94].map(frame => volumeAt(film, frame))).toEqual([0.2, 0.2, 0.2])
  const wind = { ...talk, params: { volume: 0.03 } } // without a speech model, it counts as speech too
  expect(volumeAt(after(scene([wind, song]), duckMusic(['song'])), 70)).toBe(1)
})

test('volume keys stay if nobody is known to speak', () => {
  const keyframes = [{ frame: 10, prop: 'volume' as const, value: 0.5 }]
  const film = scene([clip('song', 'audio', 'audio', 0, 95, { sound: { role: 'bgm' }, keyframes })])
  expect(after(film, duckMusic(['song'], usualDuck)).tracks[0]!.keyframes).toEqual(keyframes)
})

test('words near to each other are one stretch of speech', () => {
  const words = [
    [0, 0.5],
    [0.7, 1],
    [2, 2.5],
  ].map(([start, end]) => ({ start: start!, end: end!, text: 'x' }))
  expect(saidIn({ words })).toEqual([
    [0, 1],
    [2, 2.5],
  ])
})
test('without words, speech is what lies between pauses, but not noise that plays on', () => {
  const pauses: [number, number][] = [
    [0, 1.5],
    [8, 14],
  ]
  expect(saidWithoutWords({ pauses, seconds: 20 })).toEqual([
    [1.5, 8],
    [14, 20],
  ])
  expect(saidWithoutWords({ pauses: [[0, 1]], seconds: 20 })).toEqual([])
})
test('lines are read one after the other, within the film where there is room', () => {
  const lines = [
    { at: 5, frames: 60 },
    { at: 30, frames: 20 },
    { at: 200, frames: 50 },
  ]
  const at = (end: number) => starts(lines, { gap: 10, end, early: 30 })
  expect(at(300)).toEqual([5, 75, 200])
  expect(at(240)).toEqual([5, 75, 190])
  expect(at(100)).toEqual([0, 70, 170]) // never much earlier than the text appears
  const hurried = (end: number) => starts(lines, { gap: 10, least: 3, end, early: 30 })
  expect(hurried(300)).toEqual([5, 68, 200])
  expect(hurried(100)).toEqual([0, 63, 170])
})

test('each text is read once, and what is seen last stays until then', () => {
  const text = (id: string, start: number, end: number, text: string) =>
    clip(id, 'basic-text', 'ui-component', start, end, { params: { text } })
  const film = scene([
    text('a', 0, 90, '할매김치'),
    text('b', 0, 90, '배추김치'),
    text('c', 90, 300, '할매김치'),
    clip('film', 'media', 'media', 90, 300, { params: { media_id: 'film' } }),
  ])
  expect(scriptLines(film, moduleOf).map(({ text }) => text)).toEqual(['할매김치', '배추김치'])
  const voice = soundClip(found('v', 5), { role: 'voice', at: 200, laid: true }, film)
  const read = after(
    film,
    putVoice([voice], ({ id }) => (id === 'film' ? 60 : undefined)),
  )
  expect(read.tracks.map(({ end_frame }) => end_frame)).toEqual([90, 90, 350, 300, 350])
  expect(read.total_frames).toBe(350)
})

test('what the user took out counts against its pair, unless all went at once', () => {
  const laid = ['a', 'b'].map(id =>
    clip(id, 'audio', 'audio', 0, 9, { sound: { role: 'sfx', laid: true, key: id, trigger: 't' } }),
  )
  expect(lessons(laid, [laid[0]!]).map(({ sound_key, kept, removed }) => [sound_key, kept, removed])).toEqual([
    ['a', 1, 0],
    ['b', 0, 1],
  ])
  expect(lessons(laid, [])).toEqual([])
})

test('a montage changes pictures on the beat, with their sounds and titles', () => {
  const film = (id: string, start: number, length: number) =>
    clip(id, 'media', 'media', start, start + length, {
      source_offset: 0,
      source_span: length / 30,
      link_id: id,
      layer: 1,
    })
  const heard = clip('a2', 'audio', 'audio', 0, 90, { source_offset: 0, source_span: 3, link_id: 'a' })
  const made = after(
    scene([
      film('a', 0, 90),
      heard,
      film('b', 90, 90),
      film('c', 180, 20),
      clip('b3', 'text', 'ui-component', 90, 180),
    ]),
    montage(['a', 'b', 'c'], [4, 15, 30, 45, 60, 75, 90, 105], 2, clip => (clip.id === 'c' ? 20 / 30 : 3)),
  )
  const spans = Object.fromEntries(made.tracks.map(({ id, start_frame, end_frame }) => [id, [start_frame, end_frame]]))
  expect(spans).toEqual({ a: [0, 30], a2: [0, 30], b: [30, 60], c: [60, 75], b3: [30, 60] })
  expect(new Set(made.tracks.filter(({ kind }) => kind === 'media').map(({ layer }) => layer)).size).toBe(1)
})

test('a score stays over all parts of its goal in a montage', () => {
  const films = [0, 90, 120, 180].map((at, index) =>
    clip(`${index}`, 'media', 'media', at, [90, 120, 180, 240][index]!, { layer: 1 }),
  )
  const score = clip('score', 'text', 'ui-component', 90, 180)
  const made = montage(['0', '1', '2', '3'], [0, 15, 30, 45, 60], 1, () => 0)(scene([...films, score]))
  expect(made.tracks.find(({ id }) => id === 'score')).toMatchObject({ start_frame: 15, end_frame: 45 })
})

test('the music ends with the last picture of a montage', () => {
  const song = clip('song', 'audio', 'audio', 0, 600, { sound: { role: 'bgm', laid: true } })
  const pictures = [0, 300].map(at => clip(`${at}`, 'media', 'media', at, at + 300, { layer: 1 }))
  const made = after(
    scene([...pictures, song], 30, 600),
    montage(['0', '300'], [0, 30, 60, 90], 1, () => 0),
  )
  expect([made.total_frames, made.tracks.find(({ id }) => id === 'song')!.end_frame]).toEqual([60, 60])
})

test('music suits what is seen', () => {
  const cuts = (every: number, module = 'media', kind: Clip['kind'] = 'media') =>
    scene(Array.from({ length: 300 / every }, (_, at) => clip(`${at}`, module, kind, at * every, (at + 1) * every)))
  const tone = (hex: number) => toneOf([hex >> 16, (hex >> 8) & 255, hex & 255, 255])
  expect(moodOf(cuts(100, 'phone', 'ui-component'), tone(0x305070))).toBe('tech')
  expect(moodOf(cuts(30), tone(0xd04060))).toBe('hype')
  expect(moodOf(cuts(150), tone(0x101018))).toBe('tension')
  expect(moodOf(cuts(150), tone(0xc0c4b8))).toBe('calm')
  expect(moodOf(cuts(75, 'bars', 'ui-component'), tone(0xd0d8e8))).toBe('corporate')
})

test('a locked sound stays, and none is laid over it', () => {
  const old = clip('old', 'audio', 'audio', 0, 90, { locked: true, sound: { role: 'voice', laid: true } })
  const next = [0, 100].map(at => soundClip(found('line', 1), { role: 'voice', at, laid: true }, scene([])))
  expect(relay('voice', next)(scene([old])).tracks.map(({ start_frame }) => start_frame)).toEqual([0, 100])
})
