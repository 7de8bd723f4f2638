import { expect, test } from 'vitest'
import { sourceTime } from '../../frames/player/source'
import type { SpeechTranscript } from '../../native/commands'
import { joined } from '../scene/stretches'
import { newClip } from '../scene/edits/media'
import { blank } from '../scene/opening'
import type { Clip, Scene } from '../scene/scene'
import { cutOut } from './cutting'
import { recorders } from './recorders'
import { speechCuts, planned, type Tidy } from './pauses'
import { findText, frameAtSource, isFiller, heardWords, passagesOf, stretchesOf, type Passage } from './words'

const fps = 10
const clip = (id: string, kind: 'media' | 'audio', start: number, end: number, more: Partial<Clip> = {}): Clip => ({
  ...newClip(kind, kind, id, start, end),
  id,
  source_offset: 0,
  source_span: (end - start) / fps,
  params: { media_id: id },
  ...more,
})
const heard: SpeechTranscript = {
  seconds: 10,
  pauses: [
    [1, 1.1],
    [2, 3],
    [3.4, 4],
    [6, 7.5],
  ],
  words: [
    { text: '등대', start: 0.2, end: 1 },
    { text: '불은', start: 1.1, end: 2 },
    { text: '어.', start: 3, end: 3.4 },
    { text: '내가', start: 4, end: 5 },
    { text: '끄고', start: 5, end: 6 },
    { text: '첫', start: 7.5, end: 8 },
  ],
}
const tidy: Tidy = { pauses: true, fillers: true, longest: 0.6, keep: 0.2, spared: new Set() }
const said = (sound: Clip): Passage => ({
  clip: sound,
  media: {} as Passage['media'],
  words: heardWords(sound, heard, fps),
  onlyPauses: false,
})

test('fillers', () => {
  const all = '어. 음… 으음, 그, 뭐, 그 뭐 막 어디 음악 um, Uh. umbrella'.split(' ')
  expect(all.filter(isFiller)).toEqual(['어.', '음…', '으음,', '그,', '뭐,', 'um,', 'Uh.'])
})

test('words lie where the clip plays them', () => {
  const at = (more: Partial<Clip>) => heardWords(clip('a', 'audio', 100, 140, more), heard, fps)
  const first = ({ text, from, to }: { text: string; from: number; to: number }) => [
    text,
    Math.round(from),
    Math.round(to),
  ]
  expect(
    at({})
      .filter(({ is }) => is !== 'pause')
      .map(first),
  ).toEqual([
    ['등대', 102, 110],
    ['불은', 111, 120],
    ['어.', 130, 134],
  ])
  // Plays at double speed from the fourth second on, and backwards.
  const more = { source_offset: 4, source_span: 4 }
  expect(first(at({ ...more, params: { speed: 2 } })[0]!)).toEqual(['내가', 100, 105])
  expect(first(at({ ...more, params: { reverse: true } })[0]!)).toEqual(['첫', 100, 105])
  const ramp = clip('a', 'audio', 0, 60, {
    params: {
      ramp: [
        [0, 1],
        [1, 2],
      ],
    },
    source_span: 9,
  })
  expect(sourceTime(ramp, frameAtSource(ramp, 5, fps) / fps, 0)).toBeCloseTo(5, 3)
})

test('a pause and the filler in it go together, and leave one breath', () => {
  const passage = said(clip('a', 'audio', 0, 100))
  const cuts = (more: Partial<Tidy> = {}) => speechCuts(passage, { ...tidy, ...more }, fps).map(({ at }) => at)
  expect(cuts()).toEqual([
    [21, 39],
    [61, 74],
  ])
  expect(cuts({ pauses: false })).toEqual([[30, 34]])
  const spared = new Set(passage.words!.filter(({ text }) => text === '어.').map(({ id }) => id))
  expect(cuts({ spared })).toEqual([
    [21, 29],
    [61, 74],
  ])
  // Somebody else speaks during the second one.
  const other = said(clip('b', 'audio', 62, 160))
  expect(planned([passage, other], tidy, fps).map(({ at }) => at)).not.toContainEqual([61, 74])
})

test('while only pauses are known, nothing that anybody says goes, and songs count as silent', () => {
  const pausesOf: Record<string, [number, number][]> = {
    ann: [
      [2, 6], // a short answer between two pauses
      [6.3, 8],
    ],
    ben: [
      [0, 2.5],
      [5, 10],
    ],
    song: [[9, 20]],
  }
  const scene = {
    ...blank(''),
    fps,
    tracks: [clip('ann', 'audio', 0, 100), clip('ben', 'audio', 0, 100), clip('song', 'audio', 0, 200)],
  }
  const media = (id: string) => ({ id, has_audio: true }) as Passage['media']
  const passages = passagesOf(
    scene,
    ({ id }) => media(id),
    ({ id }) => ({ seconds: id === 'song' ? 20 : 10, pauses: pausesOf[id]!, words: [] }),
    () => false,
  )
  const cuts = planned(passages, tidy, fps).map(({ at }) => at)
  expect(joined(cuts)).toEqual([
    [51, 59],
    [64, 79],
  ])
})

test('marked words go with what lies between them, pauses alone without what is said between them', () => {
  const { words } = said(clip('a', 'audio', 0, 100))
  const pauses = words!.filter(({ is }) => is === 'pause')
  expect(stretchesOf(words!.slice(0, 3))).toEqual([[2, 30]])
  expect(stretchesOf(pauses)).toEqual([
    [20, 30],
    [34, 40],
    [60, 75],
  ])
})

test('what is looked for can reach over words', () => {
  const { words } = said(clip('a', 'audio', 0, 100))
  const texts = (text: string) =>
    findText(words!, text).map(([a, b]) =>
      words!
        .slice(a, b + 1)
        .map(({ text }) => text)
        .join(' ')
        .trim(),
    )
  expect(texts('내가 끄')).toEqual(['내가 끄고'])
  expect(texts('없다')).toEqual([])
})

test('20 pieces go from an interview: captions stay on their words, music goes on, what is locked stays', () => {
  const captions = Array.from({ length: 40 }, (_, at): Clip => ({
    ...newClip('anim-plugin', 'caption', `${at}`, at * 50 + 20, at * 50 + 40),
    id: `c${at}`,
  }))
  const scene: Scene = {
    ...blank(''),
    fps,
    total_frames: 2000,
    tracks: [
      clip('film', 'media', 0, 2000, { link_id: 'l' }),
      clip('voice', 'audio', 0, 2000, { link_id: 'l' }),
      clip('music', 'audio', 0, 2000, { layer: 1 }),
      clip('jingle', 'audio', 108, 190, { layer: 2 }),
      clip('logo', 'media', 1990, 2000, { layer: 5, locked: true }),
      ...captions,
    ],
  }
  // Cuts out ten frames just before every second caption.
  const cuts = Array.from({ length: 20 }, (_, at): [number, number] => [at * 100 + 5, at * 100 + 15])
  const after = cutOut(['voice'], cuts)(scene)
  expect(after.total_frames).toBe(1800)
  const music = after.tracks.filter(({ label }) => label === 'music')
  expect(music.map(({ start_frame, end_frame }) => [start_frame, end_frame])).toEqual([[0, 1800]])
  expect(after.tracks.find(({ id }) => id === 'logo')!.start_frame).toBe(1990)
  // Its beginning fell into a cut, but is still heard.
  expect(after.tracks.find(({ id }) => id === 'jingle')).toMatchObject({ start_frame: 95, source_offset: 0 })
  const voice = after.tracks.filter(({ label }) => label === 'voice')
  const film = after.tracks.filter(({ label }) => label === 'film')
  expect(voice.length).toBe(21)
  expect(film.map(({ link_id }) => link_id)).toEqual(voice.map(({ link_id }) => link_id))
  for (const caption of after.tracks.filter(({ module_id }) => module_id === 'caption')) {
    const piece = voice.find(
      ({ start_frame, end_frame }) => start_frame <= caption.start_frame && caption.start_frame < end_frame,
    )!
    const second = sourceTime(piece, (caption.start_frame - piece.start_frame) / fps, 0)
    expect(second * fps).toBeCloseTo(Number(caption.label) * 50 + 20, 3)
  }
})

test('where its beginning or end is cut, a clip still comes and goes as it did', () => {
  const transition_in = { kind: 'dissolve' as const, frames: 4 }
  const film = { ...clip('film', 'media', 40, 140, { link_id: 'x' }), transition_in, fade_out: 5 }
  const tracks = [clip('other', 'media', 0, 40), film, clip('voice', 'audio', 40, 140, { link_id: 'x' })]
  const cuts = [
    [40, 50],
    [80, 90],
    [130, 140],
  ] as const
  const { tracks: left } = cutOut(
    ['voice'],
    cuts.map(([from, to]) => [from, to]),
  )({ ...blank(''), fps, tracks })
  const pieces = left.filter(({ label }) => label === 'film')
  expect(pieces.map(({ start_frame, end_frame }) => [start_frame, end_frame])).toEqual([
    [40, 70],
    [70, 110],
  ])
  expect(pieces.map(({ transition_in, fade_out }) => [transition_in?.frames, fade_out])).toEqual([
    [4, undefined],
    [undefined, 5],
  ])
})

test('a second camera and a recorder are cut with the speech, pictures that only illustrate it are not', () => {
  const tracks = [
    clip('camera', 'media', 0, 400, { link_id: 'x' }),
    clip('voice', 'audio', 0, 400, { link_id: 'x' }),
    clip('second', 'media', 20, 400, { layer: 2, link_id: 'y' }),
    clip('its sound', 'audio', 20, 400, { layer: 3, link_id: 'y' }),
    clip('street', 'media', 90, 130, { layer: 3 }),
  ]
  const cuts = [
    [10, 30],
    [100, 120],
  ] as const
  const scene = { ...blank(''), fps, total_frames: 400, tracks }
  const after = cutOut(
    ['voice'],
    cuts.map(([from, to]) => [from, to]),
  )(scene)
  const seconds = (label: string, frame: number) => {
    const part = after.tracks.find(clip => clip.label === label && clip.start_frame <= frame && frame < clip.end_frame)!
    return sourceTime(part, (frame - part.start_frame) / fps, 0)
  }
  for (const frame of [20, 79, 80, 200, 359]) {
    expect(seconds('second', frame)).toBeCloseTo(seconds('voice', frame) - 2)
    expect(seconds('its sound', frame)).toBeCloseTo(seconds('camera', frame) - 2)
  }
  const street = after.tracks.filter(({ label }) => label === 'street')
  expect(street.map(({ start_frame, end_frame }) => [start_frame, end_frame])).toEqual([[70, 90]])
})

test('a recorder falls silent with the speech, music plays on', () => {
  const voice = clip('voice', 'audio', 0, 100)
  const sounds = [
    clip('recorder', 'audio', 0, 45),
    { ...clip('recorder', 'audio', 45, 60), id: 'without a pause' },
    clip('music', 'audio', 0, 100, { layer: 1 }),
  ]
  const scene = { ...blank(''), fps, tracks: [voice, ...sounds] }
  const isPause = (second: number) => heard.pauses.some(([from, to]) => from <= second && second < to)
  const peaksOf = ({ start_frame, end_frame, label }: Clip) =>
    Uint8Array.from({ length: (end_frame - start_frame) * 10 }, (_, at) =>
      label === 'recorder' && isPause(start_frame / fps + at / 100) ? 2 : 40,
    )
  expect(recorders(scene, [said(voice)], peaksOf).map(({ id }) => id)).toEqual(['recorder', 'without a pause'])
})
