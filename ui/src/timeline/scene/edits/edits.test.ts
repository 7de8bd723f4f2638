import { expect, test } from 'vitest'
import { sourceTime } from '../../../frames/player/source'
import { transformAt } from '../../../frames/player/transform'
import { alone, inTurn, linkedWith } from '../clips'
import { lanesOf } from '../lanes'
import { blank } from '../opening'
import type { Clip, Edit, Key, Scene, Screen } from '../scene'
import { beatsIn, cutToBeats } from './beats'
import { meantAt, roll, slip, split, trim, trimAll } from './cut'
import { setLength, settled } from './length'
import { cropToRange } from './crop'
import { moveLane, stack } from './layers'
import { newClip, replaceFile } from './media'
import { overFilms } from './ontop'
import { duplicate, move, placeClips, placeRuns } from './place'
import { closeGaps, gapAt, remove, removeFile, removeGap } from './remove'
import { moveAmong, reorder } from './reorder'
import { retimed } from './retimed'
import { resizeSection } from './resize'
import { inSameSection } from './sections'
import { freeze, ramps, setSpeed } from './speed'
import { nearestCut, putTransition } from './transitions'
import { link, setParams, setRange, setRate } from './values'

// Describes the lanes as a person sees them: "V1 a 0-60, b 60-90 · A1 …".
const seen = (scene: Scene) =>
  lanesOf(scene)
    .map(
      ({ id, clips }) => `${id} ${clips.map(clip => `${clip.label} ${clip.start_frame}-${clip.end_frame}`).join(', ')}`,
    )
    .join(' · ')
const film = (label: string, start: number, end: number, more: Partial<Clip> = {}): Clip => ({
  ...newClip('media', 'media', label, start, end),
  id: label,
  source_offset: 1,
  source_span: (end - start) / 60,
  params: { media_id: 'm' },
  ...more,
})
const sound = (label: string, start: number, end: number, more: Partial<Clip> = {}) =>
  film(label, start, end, { kind: 'audio', module_id: 'audio', layer: 0, ...more })
const caption = (label: string, start: number, end: number) => ({
  ...newClip('anim-plugin', 'caption', label, start, end),
  id: label,
})
const scene = (...tracks: Clip[]): Scene => ({ ...blank(''), tracks, total_frames: 1000 })
const after = (before: Scene, edit: Edit) => settled(before, edit(before))
const ten = () => 10 // the length of all sources, in seconds

const three = scene(
  film('a', 0, 60, { link_id: 'x' }),
  film('b', 60, 120, { link_id: 'y' }),
  film('c', 120, 180),
  sound('a2', 0, 60, { link_id: 'x' }),
  sound('b2', 60, 120, { link_id: 'y' }),
  sound('song', 0, 400, { layer: 1 }),
  caption('hi', 70, 90),
)

test.each<[string, Edit, string]>([
  [
    'a film goes with its sound and captions',
    move(['b'], { by: 200 }),
    'C1 hi 270-290 · V1 a 0-60, c 120-180, b 260-320 · A1 a2 0-60, b2 260-320 · A2 song 0-400',
  ],
  ['nothing begins before the film', move(['a'], { by: -20 }), seen(three)],
  [
    'what finds no room lies above',
    move(['c'], { by: -100 }),
    'C1 hi 70-90 · V2 c 20-80 · V1 a 0-60, b 60-120 · A1 a2 0-60, b2 60-120 · A2 song 0-400',
  ],
  [
    'removed with its gap',
    remove(['a'], { ripple: true }),
    'C1 hi 10-30 · V1 b 0-60, c 60-120 · A1 b2 0-60 · A2 song 0-400',
  ],
  [
    'trimmed with what follows',
    trim('a', { edge: 'end', by: -20, ripple: true }, ten),
    'C1 hi 50-70 · V1 a 0-40, b 40-100, c 100-160 · A1 a2 0-40, b2 40-100 · A2 song 0-400',
  ],
  [
    'trimmed from its start with what follows',
    trim('a', { edge: 'start', by: 20, ripple: true }, ten),
    'C1 hi 50-70 · V1 a 0-40, b 40-100, c 100-160 · A1 a2 0-40, b2 40-100 · A2 song 0-400',
  ],
  ['trimmed no farther than its neighbour', trim('a', { edge: 'end', by: 20 }, ten), seen(three)],
  [
    'a cut goes elsewhere',
    roll('a', 'b', 30, ten),
    'C1 hi 70-90 · V1 a 0-90, b 90-120, c 120-180 · A1 a2 0-90, b2 90-120 · A2 song 0-400',
  ],
  [
    'no farther than the source begins',
    roll('b', 'c', -500, ten),
    'C1 hi 70-90 · V1 a 0-60, b 60-61, c 61-180 · A1 a2 0-60, b2 60-61 · A2 song 0-400',
  ],
  ['one lane up', stack(['a'], 1), seen(three).replace('V1 a 0-60, b', 'V2 a 0-60 · V1 b')],
  ['lanes trade places', moveLane('A1', 1), seen(three).replace(/A1 (.*) · A2 (.*)/, 'A1 $2 · A2 $1')],
  [
    'only the range',
    scene => cropToRange({ ...scene, range: [30, 80] }),
    'C1 hi 40-50 · V1 a 0-30, b 30-50 · A1 a2 0-30, b2 30-50 · A2 song 0-50',
  ],
  [
    'another order',
    reorder(['c'], 0),
    'C1 hi 130-150 · V1 c 0-60, a 60-120, b 120-180 · A1 a2 60-120, b2 120-180 · A2 song 0-400',
  ],
  [
    'put between',
    placeClips([film('new', 30, 50)], 'insert'),
    'C1 hi 90-110 · V1 a 0-30, new 30-50, a 50-80, b 80-140, c 140-200 · A1 a2 0-30, a2 50-80, b2 80-140 · A2 song 0-400',
  ],
  [
    'put over',
    placeClips([film('new', 30, 150)], 'overwrite'),
    'C1 hi 70-90 · V1 a 0-30, new 30-150, c 150-180 · A1 a2 0-60, b2 60-120 · A2 song 0-400',
  ],
  [
    'faster, which pulls',
    setSpeed(['b'], { speed: 2 }),
    'C1 hi 70-90 · V1 a 0-60, b 60-90, c 90-150 · A1 a2 0-60, b2 60-90 · A2 song 0-400',
  ],
  [
    'slower, which pushes',
    setSpeed(['b'], { speed: 0.5 }),
    'C1 hi 70-90 · V1 a 0-60, b 60-180, c 180-240 · A1 a2 0-60, b2 60-180 · A2 song 0-400',
  ],
  ['slower and back', scene => setSpeed(['b'], { speed: 1 })(setSpeed(['b'], { speed: 0.5 })(scene)), seen(three)],
])('%s', (_, edit, lanes) => {
  expect(seen(after(three, edit))).toBe(lanes)
})

const title = (label: string, start: number, end: number, more: Partial<Clip> = {}) => ({
  ...newClip('ui-component', 'name-strap', label, start, end),
  id: label,
  ...more,
})
const talk = scene(
  film('a', 0, 60),
  film('b', 60, 120),
  film('c', 120, 180),
  title('A', 10, 40),
  title('over both', 45, 80, { layer: 3 }),
  title('B', 70, 105),
  title('C', 130, 160),
  caption('long', 50, 75),
  sound('song', 0, 1000, { source_span: 60, layer: 1 }),
  sound('bang', 125, 130),
)
test.each<[string, Edit, string]>([
  [
    'names and effects stay with their speakers when one is cut out',
    remove(['b'], { ripple: true }),
    'C1 long 50-60 · V3 over both 45-60 · V2 A 10-40, C 70-100 · V1 a 0-60, c 60-120 · A1 bang 65-70 · A2 song 0-1000',
  ],
  [
    'also when its name was chosen with it',
    remove(['b', 'B'], { ripple: true }),
    'C1 long 50-60 · V3 over both 45-60 · V2 A 10-40, C 70-100 · V1 a 0-60, c 60-120 · A1 bang 65-70 · A2 song 0-1000',
  ],
  [
    'the last one leaves nothing behind',
    remove(['c'], { ripple: true }),
    'C1 long 50-75 · V3 over both 45-80 · V2 A 10-40, B 70-105 · V1 a 0-60, b 60-120 · A1 song 0-1000',
  ],
  [
    'when something comes between',
    placeClips([film('new', 60, 90)], 'insert'),
    'C1 long 50-75 · V3 over both 45-80 · V2 A 10-40, B 100-135, C 160-190 · V1 a 0-60, new 60-90, b 90-150, c 150-210 · A1 bang 155-160 · A2 song 0-1000',
  ],
  [
    'when a card of words parts the film',
    placeClips([title('card', 30, 50)], 'insert'),
    'C1 long 70-95 · V3 over both 65-100 · V2 A 10-30, card 30-50, A 50-60, B 90-125, C 150-180 · V1 a 0-30, a 50-80, b 80-140, c 140-200 · A1 bang 145-150 · A2 song 0-1000',
  ],
  [
    'when a speaker is cut short, who keeps the name',
    trim('b', { edge: 'end', by: -50, ripple: true }, ten),
    'C1 long 50-70 · V3 over both 45-70 · V2 A 10-40, B 60-70, C 80-110 · V1 a 0-60, b 60-70, c 70-130 · A1 bang 75-80 · A2 song 0-1000',
  ],
  [
    'when two trade places',
    reorder(['c'], 1),
    'C1 long 50-75 · V3 over both 45-80 · V2 A 10-40, C 70-100, B 130-165 · V1 a 0-60, c 60-120, b 120-180 · A1 bang 65-70 · A2 song 0-1000',
  ],
  [
    'a copied name pushes none away',
    duplicate(['A']),
    'C1 long 50-75 · V3 over both 45-80 · V2 A 10-40, A 40-70, B 70-105, C 130-160 · V1 a 0-60, b 60-120, c 120-180 · A1 bang 125-130 · A2 song 0-1000',
  ],
  [
    'nor where there is no room',
    duplicate(['B']),
    'C1 long 50-75 · V3 over both 45-80, B 105-140 · V2 A 10-40, B 70-105, C 130-160 · V1 a 0-60, b 60-120, c 120-180 · A1 bang 125-130 · A2 song 0-1000',
  ],
  [
    'a picture dropped on the film lies below its titles',
    placeClips([film('photo', 20, 100)]),
    'C1 long 50-75 · V4 over both 45-80 · V3 A 10-40, B 70-105, C 130-160 · V2 photo 20-100 · V1 a 0-60, b 60-120, c 120-180 · A1 bang 125-130 · A2 song 0-1000',
  ],
  [
    'also one that was dropped on them',
    placeClips([film('photo', 20, 100, { layer: 2 })]),
    'C1 long 50-75 · V4 over both 45-80 · V3 A 10-40, B 70-105, C 130-160 · V2 photo 20-100 · V1 a 0-60, b 60-120, c 120-180 · A1 bang 125-130 · A2 song 0-1000',
  ],
])('%s', (_, edit, lanes) => {
  expect(seen(after(talk, edit))).toBe(lanes)
})

test('a speaker who is heard before being seen leaves no gap', () => {
  const pairs = scene(
    film('a', 0, 60, { link_id: 'x' }),
    film('b', 60, 120, { link_id: 'y' }),
    film('c', 120, 180, { link_id: 'z' }),
    sound('a2', 0, 50, { link_id: 'x' }),
    sound('b2', 50, 130, { link_id: 'y' }),
    sound('c2', 130, 180, { link_id: 'z' }),
  )
  expect(seen(after(pairs, remove(['b'], { ripple: true })))).toBe('V1 a 0-60, c 60-120 · A1 a2 0-50, c2 70-120')
})

test('what was put over parts what it lies on, and the rest goes its own way', () => {
  const over = after(three, placeClips([film('new', 20, 40)], 'overwrite'))
  expect(seen(after(over, remove(['a'])))).toBe(
    'C1 hi 70-90 · V1 new 20-40, a 40-60, b 60-120, c 120-180 · A1 a2 40-60, b2 60-120 · A2 song 0-400',
  )
})

test('music ends with the film, also when the last clip goes or is cut short', () => {
  const pair = scene(film('a', 0, 60), film('b', 60, 120), sound('song', 0, 120, { source_span: 60 }))
  expect(seen(after(pair, remove(['b'], { ripple: true })))).toBe('V1 a 0-60 · A1 song 0-60')
  expect(seen(after(pair, trim('b', { edge: 'end', by: -20, ripple: true }, ten)))).toBe(
    'V1 a 0-60, b 60-100 · A1 song 0-100',
  )
})

test('nothing closes up over what is locked, nor sounds without their pictures', () => {
  const held = scene(film('a', 0, 60), film('b', 60, 120, { locked: true }))
  expect(() => remove(['a'], { ripple: true })(held)).toThrow('“b” 클립이 잠겨')
  const photo = scene(
    film('photo', 0, 60),
    film('b', 60, 120, { link_id: 'x' }),
    sound('b2', 60, 120, { link_id: 'x' }),
  )
  expect(() => removeGap(lanesOf(photo)[1]!, [0, 60])(photo)).toThrow('묶인 소리')
})

test('a gap of the sound is one of its pictures, too', () => {
  const pairs = [0, 100].flatMap(start => [
    film(`v${start}`, start, start + 60, { link_id: `${start}` }),
    sound(`a${start}`, start, start + 60, { link_id: `${start}` }),
  ])
  const closed = 'V1 v0 0-60, v100 60-120 · A1 a0 0-60, a100 60-120'
  expect(seen(after(scene(...pairs), closeGaps('A1')))).toBe(closed)
  expect(seen(after(scene(...pairs), removeGap(lanesOf(scene(...pairs))[1]!, [60, 100])))).toBe(closed)
})

test('a locked picture holds its sound, and a sound goes alone where links do not count', () => {
  const held = { ...three, tracks: three.tracks.map(clip => (clip.id === 'a' ? { ...clip, locked: true } : clip)) }
  expect(() => remove(['a2'])(held)).toThrow('“a” 클립이 잠겨')
  expect(() => move(['a2'], { by: 300 })(held)).toThrow('“a” 클립이 잠겨')
  const left = after(three, alone(['a2'], remove(['a2'])))
  expect(seen(left)).toBe(seen(three).replace('a2 0-60, ', ''))
  expect(left.tracks[0]!.link_id).toBe('x')
})

test('a gap is where nothing is seen, not under a card', () => {
  const parted = scene(
    film('a', 0, 60),
    title('card', 70, 100),
    film('b', 120, 180),
    title('on a', 40, 65, { layer: 3 }),
  )
  const closed = after(parted, closeGaps())
  expect(seen(closed)).toBe('V3 on a 40-60 · V2 card 60-90 · V1 a 0-60, b 90-150')
  expect(gapAt(closed, lanesOf(closed)[2]!, 70)).toBeUndefined()
  const words = { layer: 3 }
  const cards = scene(
    title('1', 0, 60),
    title('on 1', 10, 50, words),
    title('2', 100, 160),
    title('on 2', 110, 150, words),
  )
  expect(seen(after(cards, closeGaps()))).toBe('V2 on 1 10-50, on 2 70-110 · V1 1 0-60, 2 60-120')
})

test('a picture is seen where only cards and words are', () => {
  const cards = scene(title('card', 0, 60, { layer: 1 }), title('words', 0, 60))
  expect(seen(after(cards, placeClips([film('photo', 10, 40)])))).toBe('V3 photo 10-40 · V2 words 0-60 · V1 card 0-60')
})

test('the clips of a section stay together, and go with its time', () => {
  const section = (id: string, start_frame: number, end_frame: number) => ({ id, start_frame, end_frame }) as Screen
  const cards = {
    ...scene(
      title('one', 0, 65),
      title('two', 60, 125, { layer: 3 }),
      title('on two', 70, 110, { layer: 4 }),
      title('three', 120, 180, { layer: 5 }),
      title('ground', 0, 180, { layer: 1 }),
      sound('song', 0, 180, { source_span: 60 }),
    ),
    screens: [section('1', 0, 60), section('2', 60, 120), section('3', 120, 180)],
  }
  const two = inSameSection(cards, cards.tracks[1]!).map(({ id }) => id)
  expect(two).toEqual(['two', 'on two'])
  const gone = after(cards, remove(two, { ripple: true }))
  expect(seen(gone)).toBe('V3 three 60-120 · V2 one 0-65 · V1 ground 0-120 · A1 song 0-120')
  expect(gone.screens).toEqual([section('1', 0, 60), section('3', 60, 120)])
  expect(seen(after(cards, move(two, { by: -60 })))).toBe(
    'V5 three 120-180 · V4 on two 10-50 · V3 two 0-65 · V2 one 0-65 · V1 ground 0-180 · A1 song 0-180',
  )
})

test('names of lanes go along with their clips', () => {
  const named = { ...talk, lane_names: { V2: 'people', V3: 'places' } }
  const photo = after(named, placeClips([film('photo', 20, 100)]))
  expect(photo.lane_names).toEqual({ V3: 'people', V4: 'places' })
  expect(after(photo, remove(['photo', 'over both'])).lane_names).toEqual({ V2: 'people' })
})

test('gaps close, and what is linked or locked stays right', () => {
  const gaps = scene(
    film('a', 0, 60),
    film('b', 90, 120, { link_id: 'x' }),
    sound('b2', 90, 120, { link_id: 'x' }),
    film('title', 95, 110, { layer: 2, locked: true }),
    film('c', 200, 230),
    caption('hi', 100, 110),
  )
  expect(seen(after(gaps, closeGaps()))).toBe(
    'C1 hi 70-80 · V2 title 95-110 · V1 a 0-60, b 60-90, c 90-120 · A1 b2 60-90',
  )
})

const source = (clips: readonly Clip[], frame: number) => {
  const clip = clips.find(clip => clip.start_frame <= frame && frame < clip.end_frame)!
  return sourceTime(clip, (frame - clip.start_frame) / 60, 1 / 60)
}
const curves = Object.values(ramps).map(({ points }) => ({ ramp: points }))
test.each([{}, { speed: 2 }, { reverse: true }, ...curves, { ...curves[1], reverse: true }])(
  'a cut changes no picture, wherever it is, and the parts grow back to the whole: %o',
  params => {
    const before = after(scene(film('a', 0, 300)), setSpeed(['a'], params))
    const [end] = [before.tracks[0]!.end_frame]
    for (let at = 1; at < end; at += 5) {
      const cut = after(after(before, split(['a'], at)), split(['a'], Math.floor(at / 2)))
      for (let frame = 0; frame < end; frame += 3)
        expect(Math.abs(source(cut.tracks, frame) - source(before.tracks, frame))).toBeLessThan(1e-6)
      const first = remove(cut.tracks.slice(1).map(({ id }) => id))(cut)
      const whole = trim(first.tracks[0]!.id, { edge: 'end', by: end - first.tracks[0]!.end_frame }, ten)(first)
      expect(Math.abs(source(whole.tracks, end - 1) - source(before.tracks, end - 1))).toBeLessThan(1e-6)
    }
    const back = after(before, setSpeed(['a'], { speed: 1, reverse: false })).tracks[0]!
    expect([back.end_frame, back.source_offset, back.source_span]).toEqual([300, 1, 5])
  },
)

test('a cut shifts no reversed clip whose source ends between two frames', () => {
  const whole = film('a', 0, 300, { source_offset: 0, source_span: 4.995 })
  const before = after(scene(whole), setSpeed(['a'], { reverse: true }))
  const cut = after(before, split(['a'], 100))
  expect(source(cut.tracks, 200)).toBeCloseTo(source(before.tracks, 200), 6)
})

// The sound of b is heard before its picture is seen.
const early = scene(
  film('a', 0, 60),
  film('b', 60, 180, { link_id: 'x', source_offset: 2 }),
  film('c', 180, 240),
  sound('b2', 30, 180, { link_id: 'x', source_offset: 1.5, source_span: 2.5 }),
)
test.each<[string, Edit]>([
  ['faster', setSpeed(['b'], { speed: 2 })],
  ['slower', setSpeed(['b2'], { speed: 0.7 })],
  ['backwards', setSpeed(['b'], { reverse: true })],
  ['along a curve', setSpeed(['b'], { ramp: ramps.hero!.points })],
  ['with other pictures', slip(['b'], 500, () => 4.1)],
  ['partly covered', scene => slip(['b'], 20, ten)(placeClips([film('new', 80, 100)], 'overwrite')(scene))],
  ['at another rate', setRate(25)],
])('a sound stays with its picture, even if it begins earlier: %s', (_, edit) => {
  const { tracks, fps } = after(early, edit)
  const pairs = tracks
    .filter(({ label }) => label === 'b')
    .map(clip => [clip, tracks.find(other => other.label === 'b2' && other.link_id === clip.link_id)!] as const)
  for (const [picture, heard] of pairs) {
    const [from, to] = [Math.max(picture.start_frame, heard.start_frame), Math.min(picture.end_frame, heard.end_frame)]
    expect(to - from).toBeGreaterThan(9)
    for (let frame = from; frame < to; frame += 5) {
      const [seen, said] = [picture, heard].map(clip => sourceTime(clip, (frame - clip.start_frame) / fps, 0))
      expect(Math.abs(seen! - said!)).toBeLessThan(1 / fps)
    }
  }
})
test('a score over a film in pieces goes along with all of them', () => {
  const score = { ...newClip('ui-component', 'words', 'score', 60, 120), id: 'score' }
  const pieces = scene(film('a', 0, 60), film('b', 60, 90), film('b2', 90, 120), film('c', 120, 180), score)
  expect(seen(after(pieces, reorder(['c'], 1)))).toContain('score 120-180')
})

test('clips change places beside a locked one, unless that would have to move', () => {
  const held = scene(film('a', 0, 60), film('b', 60, 90), film('c', 90, 150, { locked: true }))
  expect(seen(after(held, reorder(['b'], 0)))).toBe('V1 b 0-30, a 30-90, c 90-150')
  expect(() => reorder(['b'], 2)(held)).toThrow('“c” 클립이 잠겨 있습니다')
})
test('a locked lane of sounds holds the pictures, and says so', () => {
  const pairs = scene(...three.tracks.map(clip => (/2$/.test(clip.label) ? { ...clip, locked: true } : clip)))
  const edits = [
    ...[setSpeed(['a'], { speed: 2 }), setSpeed(['a'], { reverse: true }), slip(['a'], 9, ten), split(['a'], 30)],
    ...[trim('a', { edge: 'end', by: -9 }, ten), roll('a', 'b', 9, ten), freeze('a', 30), reorder(['a'], 1)],
    ...[remove(['a']), remove(['c', 'b'], { ripple: true }), move(['b'], { by: 9 })],
  ]
  for (const edit of edits.slice(0, -2)) expect(() => edit(pairs)).toThrow('A1 줄이 잠겨')
  expect(seen(after(pairs, edits.at(-2)!))).toBe(seen(pairs).replace(', c 120-180', ''))
  expect(() => edits.at(-1)!(pairs)).toThrow('A1 줄이 잠겨')
})

const keys: Key[] = [
  { frame: 10, prop: 'x', value: 0, bezier: [0.3, 0, 0.2, 1] },
  { frame: 71, prop: 'x', value: 300 },
  { frame: 100, prop: 'x', value: -50 },
  { frame: 33, prop: 'opacity', value: 0.5 },
]
test('clips are called after their words and files, unless they have a name of their own', () => {
  const clips = [title('오늘  쉼', 0, 60), title('쉬는 날', 60, 120)].map(clip => ({
    ...clip,
    params: { text: '오늘 *쉼*' },
  }))
  const before = scene({ ...clips[0]!, label: '오늘 쉼' }, clips[1]!, film('a.jpg', 120, 180), film('바다', 180, 240))
  const ids = before.tracks.map(({ id }) => id)
  const renamed = after(
    after(before, setParams(ids, { text: '내일 봐요' })),
    replaceFile({ id: 'm', name: 'a.jpg' }, { id: 'n', name: 'b.jpg' }),
  )
  expect(renamed.tracks.map(({ label }) => label)).toEqual(['내일 봐요', '쉬는 날', 'b.jpg', '바다'])
})
test('a shorter song ends where it is over, and films keep their cuts', () => {
  const behind = sound('part', 300, 600, { source_offset: 6 }) // begins anew
  const before = scene(film('a', 0, 300), sound('song', 0, 300, { fade_out: 30 }), behind)
  const short = after(before, replaceFile({ id: 'm', name: 'song' }, { id: 'n', name: 'short', duration: 3 }))
  expect(seen(short)).toBe('V1 a 0-300 · A1 short 0-120, part 300-480')
})
test('a file goes with its own clips only', () => {
  const other = film('b', 60, 120, { link_id: 'x', params: { media_id: 'n' } })
  const linked = scene(film('a', 0, 60, { link_id: 'x' }), other, film('c', 120, 180, { locked: true }))
  expect(seen(removeFile('m')(linked))).toBe('V1 b 60-120, c 120-180')
  expect(removeFile('gone')(linked)).toBe(linked)
  const photos = scene(title('cards', 0, 60, { params: { image1: 'm', image2: 'n' } }))
  expect(removeFile('m')(photos).tracks[0]!.params).toEqual({ image1: '', image2: 'n' })
})

test('a cut keeps the movement, and a speed and back the keys', () => {
  const clip = film('a', 0, 120, { keyframes: keys })
  for (const at of [5, 10, 30, 71, 85, 110]) {
    const cut = after(scene(clip), split(['a'], at)).tracks
    for (let frame = 0; frame < 120; frame++) {
      const [was, is] = [transformAt(clip, frame), transformAt(cut[frame < at ? 0 : 1]!, frame)]
      expect(Math.abs(was.x - is.x) + Math.abs(was.opacity - is.opacity)).toBeLessThan(0.05)
    }
  }
  const fast = after(scene(clip), setSpeed(['a'], { speed: 3 }))
  expect(after(fast, setSpeed(['a'], { speed: 1 })).tracks[0]!.keyframes).toEqual(keys)
})

test('a module that was cut goes on where it was, and a source ends where it ends', () => {
  const title = { ...newClip('ui-component', 'title', 't', 0, 120), id: 't' }
  const [left, right] = after(scene(title), split(['t'], 30)).tracks
  expect([left!.source_span, right!.source_span, right!.source_offset]).toEqual([2, 2, 0.5])
  const long = after(scene(film('a', 60, 120)), trim('a', { edge: 'end', by: 5000 }, ten)).tracks[0]!
  expect(long.end_frame).toBe(60 + 9 * 60)
  expect(after(scene(film('a', 60, 120)), slip(['a'], 5000, ten)).tracks[0]!.source_offset).toBe(9)
})

test('a transition follows its cut', () => {
  const cut = after(three, putTransition(['b'], { kind: 'push', frames: 500 }))
  expect(cut.tracks[1]!.transition_in).toEqual({ kind: 'push', frames: 60, dir: 'left' })
  expect(after(cut, roll('a', 'b', 40, ten)).tracks[1]!.transition_in!.frames).toBe(20)
  expect(after(cut, move(['b'], { by: 300 })).tracks.find(({ id }) => id === 'b')!.transition_in).toBeUndefined()
})

test('a still is put in, copies push, and another rate keeps all times', () => {
  const still = after(scene(film('a', 0, 60), film('b', 60, 120)), freeze('a', 30, 20))
  expect(seen(still)).toBe('V1 a 0-30, a 30-50, a 50-80, b 80-140')
  expect(still.tracks.find(clip => clip.start_frame === 30)!.params.freeze).toBe(1.5)
  expect(seen(after(scene(film('a', 0, 60), film('b', 60, 120)), duplicate(['a'])))).toBe(
    'V1 a 0-60, a 60-120, b 120-180',
  )
  expect(seen(after(three, setRate(30)))).toContain('V1 a 0-30, b 30-60, c 60-90')
})

test('a film follows its last clip, unless somebody said before how long it is to be', () => {
  const lengthOf = (film: Scene, ...edits: Edit[]) => edits.reduce(after, film).total_frames
  const first = placeClips([film('a', 0, 100)])
  expect(lengthOf(blank(''), first)).toBe(100)
  expect(lengthOf(blank(''), setRate(30), first)).toBe(100)
  expect(lengthOf(blank(''), setLength(300), first)).toBe(300)
  expect(lengthOf(blank(''), first, remove(['a']), first)).toBe(100)
  const song = scene(film('a', 0, 100), sound('song', 0, 500))
  expect(lengthOf(song, setLength(100), placeClips([title('words', 20, 80)]), split(['song'], 50))).toBe(100)
  expect(lengthOf(song, setLength(100), placeClips([film('b', 100, 150)]))).toBe(150)
  const ranged = after(after(blank(''), placeClips([film('a', 0, 100), film('b', 100, 200)])), setRange([120, 180]))
  expect(after(ranged, setLength(150)).range).toEqual([120, 150])
  expect(after(ranged, remove(['b'])).range).toBe(null)
})

test('cuts fall on beats as far as the sources reach', () => {
  const song = sound('song', 30, 600, { source_offset: 0.5 })
  const beats = beatsIn(song, { bpm: 120, offset: 0.25, sure: 1 }, 60)
  expect(beats.slice(0, 3)).toEqual([
    { frame: 45, bar: false },
    { frame: 75, bar: false },
    { frame: 105, bar: false },
  ])
  const short = () => 2
  const cut = scene(film('a', 0, 70), film('b', 70, 130), film('c', 130, 200), song)
  const frames = beats.map(({ frame }) => frame)
  expect(seen(after(cut, cutToBeats(frames, ten)))).toContain('V1 a 0-75, b 75-135, c 135-200')
  expect(seen(after(cut, cutToBeats(frames, short)))).toContain('V1 a 0-45, b 45-105, c 105-175')
  expect(seen(after(cut, cutToBeats(frames.slice(0, 3), ten)))).toContain('V1 a 0-75, b 75-130, c 130-200') // no beat near
  const whole = scene(
    film('a', 0, 70),
    film('b', 70, 140),
    film('c', 140, 200),
    sound('song', 0, 200, { sound: { role: 'bgm' } }),
  )
  const regular = Array.from({ length: 8 }, (_, at) => at * 30)
  expect(seen(after(whole, cutToBeats(regular, ten)))).toBe('V1 a 0-60, b 60-150, c 150-200 · A1 song 0-200')
  const swish = (cue: string, start: number) =>
    sound(`to ${cue}`, start, start + 12, { layer: 1, sound: { role: 'sfx', cue } })
  const joined = scene(...whole.tracks, swish('b', 64), swish('c', 134))
  expect(seen(after(joined, cutToBeats(regular, ten)))).toContain('A2 to b 54-66, to c 144-156')
  expect(seen(after(joined, roll('b', 'c', 20, ten)))).toContain('A2 to b 64-76, to c 154-166')
})
test('cameras stay in time when their cuts fall on beats', () => {
  const cameras = split(['wide'], 70)(scene(film('wide', 0, 200), film('near', 70, 140, { layer: 2 })))
  const onBeats = after(cameras, cutToBeats([0, 60, 120, 180], ten))
  expect(seen(onBeats)).toBe('V2 near 60-140 · V1 wide 0-60, wide 60-200')
  const times = ({ tracks }: Scene) => tracks.map(clip => Math.round(clip.source_offset! * 60 - clip.start_frame))
  expect(times(onBeats)).toEqual(times(cameras))
})

test('music plays on in pieces too, and effects in pieces go with their picture', () => {
  const sounds = [sound('song', 0, 1000, { layer: 1 }), sound('hit', 70, 100, { layer: 2 })]
  const film = scene(...three.tracks.filter(({ id }) => id !== 'song'), ...sounds)
  const cut = split(['hit'], 85)(split(['song'], 100)(split(['song'], 300)(film)))
  const shorter = seen(after(cut, trim('a', { edge: 'end', by: -30, ripple: true }, ten)))
  expect(shorter).toContain('A2 song 0-100, song 100-300, song 300-1000 · A3 hit 40-55, hit 55-70')
})

test('a song of which the next one leaves nothing goes when a gap is closed', () => {
  const song = { sound: { role: 'bgm' } } as const
  const films = scene(film('a', 0, 60), film('b', 160, 400), sound('one', 50, 150, song), sound('two', 160, 400, song))
  expect(seen(after(films, closeGaps()))).toBe('V1 a 0-60, b 60-300 · A1 two 60-300')
})
test('a song that comes with films lies under them, not between', () => {
  const runs = [[film('a', 0, 60), sound('a', 0, 60), film('b', 60, 90)], [sound('song', 0, 500)]]
  expect(seen(placeRuns(runs)(scene()))).toBe('V1 a 0-60, b 60-90 · A1 a 0-60 · A2 song 0-500')
  expect(seen(placeRuns([[], [sound('song', 0, 500)]], { how: 'insert' })(scene()))).toBe('A1 song 0-500')
})
test('the sound of a new film is off in a lane that was muted', () => {
  const pair = (at: number) => [
    film('new', at, at + 50, { link_id: 'x' }),
    sound('new2', at, at + 50, { link_id: 'x' }),
  ]
  const heard = (...sounds: Clip[]) =>
    placeRuns([pair(100)])(scene(film('a', 0, 100), ...sounds)).tracks.find(({ id }) => id === 'new2')!.muted
  const off = sound('a2', 0, 50, { muted: true })
  expect([heard(off), heard(off, sound('b2', 50, 100)), heard()]).toEqual([true, false, false])
})
test('a take that is dropped on the cut between two others goes in between, elsewhere where there is room', () => {
  const film = scene(sound('one', 0, 100), sound('two', 100, 200), sound('song', 0, 500, { layer: 1 }))
  const drop = (at: number, kind?: 'sound') =>
    seen(placeRuns([[sound('new', at, at + 50)]], { at, layer: 0, kind })(film))
  expect(drop(100, 'sound')).toBe('A1 one 0-100, new 100-150, two 150-250 · A2 song 0-500')
  expect(drop(90, 'sound')).toBe('A1 one 0-100, two 100-200 · A2 song 0-500 · A3 new 90-140')
  expect(drop(100)).toBe('A1 one 0-100, two 100-200 · A2 song 0-500 · A3 new 100-150')
})

test('what is left without room goes elsewhere, and what lies side by side stays so', () => {
  const names = scene(film('a', 0, 60), film('b', 60, 90), title('A', 20, 60), title('AB', 60, 130))
  expect(seen(after(names, reorder(['b'], 0)))).toBe('V3 A 50-90 · V2 AB 60-130 · V1 b 0-30, a 30-90')
  const sounds = [sound('a2', 0, 60, { link_id: 'x' }), sound('b2', 70, 120, { link_id: 'y' })]
  const late = scene(film('a', 0, 60, { link_id: 'x' }), film('b', 60, 120, { link_id: 'y' }), ...sounds)
  expect(seen(after(late, roll('a', 'b', 30, ten)))).toBe('V1 a 0-70, b 70-120 · A1 a2 0-70, b2 70-120')
  const flash = scene(film('a', 0, 60), film('flash', 60, 61), film('b', 61, 120))
  expect(seen(after(flash, setRate(25)))).toBe('V1 a 0-25, flash 25-26, b 26-50')
})

test('clips that a model has put on top of each other keep their order', () => {
  const made = scene(title('1', 40, 90), title('2', 0, 100), title('3', 20, 60), title('above', 0, 30, { layer: 3 }))
  expect(seen(after(scene(), () => made))).toBe('V4 above 0-30 · V3 3 20-60 · V2 2 0-100 · V1 1 40-90')
  expect(after(made, scene => ({ ...scene, title: 'new' })).tracks).toBe(made.tracks)
})
test('a new title lies above the films that are seen with it', () => {
  const films = scene(film('wide', 0, 200), film('near', 50, 100, { layer: 3 }), film('hand', 150, 200, { layer: 4 }))
  const put = (at: number) => seen(placeClips([overFilms(films, title('name', at, at + 30))])(films))
  expect(put(60)).toContain('V3 name 60-90, hand 150-200 · V2 near')
  expect(put(110)).toContain('V2 name 110-140 · V1 wide')
})
test('the nearest cut is that of the films, not of the titles above', () => {
  const title = { ...newClip('ui-component', 'words', 'title', 60, 90), id: 'title' }
  const cuts = [title, film('b', 60, 90), film('c', 90, 150)].map(right => ({ left: film('a', 0, 60), right }))
  expect([50, 80].map(frame => nearestCut(cuts, frame)!.right.id)).toEqual(['b', 'c'])
})

test('a transition belongs to its two clips', () => {
  const cut = after(three, putTransition(['b', 'c'], { kind: 'push' }))
  const left = (edit: Edit) =>
    after(cut, edit)
      .tracks.filter(clip => clip.transition_in)
      .map(({ label, start_frame }) => `${label} ${start_frame}`)
  expect(left(remove(['a'], { ripple: true }))).toEqual(['c 60'])
  expect(left(reorder(['a'], 1))).toEqual([])
  expect(left(split(['b'], 90))).toEqual(['b 60', 'c 120'])
  expect(left(duplicate(['c']))).toEqual(['b 60', 'c 120'])
  expect(left(move(['b', 'c'], { by: 300, copy: true }))).toEqual(['b 60', 'c 120', 'c 420'])
})

const photo = (label: string, start: number, end: number) => ({
  ...newClip('media', 'media', label, start, end),
  id: label,
})
const effect = (start: number, end: number) => ({
  ...newClip('vfx-shader', 'vfx', 'effect', start, end),
  id: `${start}`,
  layer: start ? 3 : 0,
})
test('titles stay as long as they were when their clip gets shorter, and on it if they can', () => {
  const names = scene(film('a', 0, 120), film('b', 120, 240), title('A', 70, 110), title('B', 200, 240))
  expect(seen(after(names, setSpeed(['a'], { speed: 2 })))).toBe('V2 A 20-60, B 140-180 · V1 a 0-60, b 60-180')
  expect(seen(after(names, setSpeed(['b'], { speed: 2 })))).toBe('V2 A 70-110, B 140-180 · V1 a 0-120, b 120-180')
  const short = trim('a', { edge: 'end', by: -90, ripple: true }, ten)
  expect(seen(after(names, short))).toBe('V2 A 0-30, B 110-150 · V1 a 0-30, b 30-150')
  const over = scene(film('a', 0, 240), film('b', 240, 300), title('A', 0, 240), effect(0, 240), effect(180, 240))
  expect(seen(after(over, trim('a', { edge: 'end', by: -140, ripple: true }, ten)))).toBe(
    'V4 effect 40-100 · V3 A 0-100 · V2 a 0-100, b 100-160 · V1 effect 0-100',
  )
})
test('in a film of cards, a camera over a gap stays over the same card', () => {
  const camera = { ...newClip('camera', 'cam', 'camera', 55, 75), id: 'camera' }
  const cards = scene(title('1', 0, 60), title('2', 100, 160), camera)
  expect(seen(after(cards, closeGaps()))).toBe('V2 camera 55-75 · V1 1 0-60, 2 60-120')
})
test('photos follow the beats without getting shorter altogether', () => {
  const photos = Array.from({ length: 24 }, (_, at) => photo(`${at}`, at * 75, at * 75 + 75))
  const beats = Array.from({ length: 70 }, (_, at) => at * 30)
  const { tracks } = after(
    scene(...photos),
    cutToBeats(beats, () => undefined),
  )
  expect(tracks.slice(1).every(clip => clip.start_frame % 30 === 0)).toBe(true)
  expect(Math.abs(tracks.at(-1)!.end_frame - 24 * 75)).toBeLessThanOrEqual(15)
})
test('all chosen photos get the same length, and change places when they are dragged over each other', () => {
  const photos = scene(photo('a', 0, 300), photo('b', 300, 600), photo('c', 600, 900))
  const change = { edge: 'end', by: -180 } as const
  expect(seen(after(photos, trimAll(['a', 'b', 'c'], 'c', change, ten)))).toBe('V1 a 0-120, b 120-240, c 240-360')
  expect(seen(after(photos, moveAmong(['c'], -440)))).toBe('V1 a 0-300, c 300-600, b 600-900')
  expect(seen(after(photos, moveAmong(['a'], 800)))).toBe('V1 b 0-300, c 300-600, a 600-900')
  expect(seen(after(photos, moveAmong(['b'], 100)))).toBe(seen(photos))
  expect(seen(after(photos, moveAmong(['b', 'c'], -200)))).toBe('V1 b 0-300, c 300-600, a 600-900')
})
test('a group changes places in one piece, and falls into films with their sounds', () => {
  const pair = (name: string, start: number, end: number) => [
    film(name, start, end, { link_id: name, params: { media_id: name } }),
    sound(`${name}2`, start, end, { link_id: name, params: { media_id: name } }),
  ]
  const group = after(
    scene(...pair('p', 0, 100), ...pair('a', 100, 300), ...pair('b', 300, 400)),
    link(['a', 'a2', 'b', 'b2'], true),
  )
  const moved = 'V1 a 0-200, b 200-300, p 300-400 · A1 a2 0-200, b2 200-300, p2 300-400'
  for (const edit of [moveAmong(['a', 'b'], -80), reorder(['b'], 0), reorder(['p'], 1)])
    expect(seen(after(group, edit))).toBe(moved)
  const parted = after(group, link(['a'], false))
  for (const id of ['p', 'a', 'b']) expect(linkedWith(parted, [id])).toEqual([id, `${id}2`])
  expect(linkedWith(after(parted, link(['a'], false)), ['a'])).toEqual(['a'])
})

test('a selected voice is cut at several places, one after another, and the film only without it', () => {
  const before = scene(film('a', 0, 400), sound('voice', 0, 200, { source_offset: 0, layer: 1 }))
  const cut = (selected: string[]) =>
    seen([50, 120, 80, 300].reduce((now, at) => after(now, split(meantAt(now, at, selected), at)), before))
  const pieces = 'voice 0-50, voice 50-80, voice 80-120, voice 120-200'
  expect(cut(['voice'])).toBe(`V1 a 0-300, a 300-400 · A1 ${pieces}`)
  expect(cut([])).toBe('V1 a 0-50, a 50-80, a 80-120, a 120-300, a 300-400 · A1 voice 0-200')
})

test('times that agents give to a clip also move what belongs to it', () => {
  const pair = [film('a', 0, 60, { link_id: 'x' }), sound('a2', 0, 60, { link_id: 'x' })]
  const key: Key = { frame: 70, prop: 'x', value: 0 }
  const before = scene(...pair, title('words', 60, 120, { keyframes: [key] }))
  const given = (id: string, start_frame: number, end_frame: number, more: Partial<Clip> = {}) => {
    const tracks = before.tracks.map(clip => (clip.id === id ? { ...clip, start_frame, end_frame } : clip))
    const held = { ...before, tracks: before.tracks.map(clip => ({ ...clip, ...more })) }
    const theirs = { ...before, tracks: tracks.map(clip => ({ ...clip, ...more })) }
    return after(held, () => retimed(held, theirs, () => 3))
  }
  expect(seen(given('a', 300, 360))).toBe('V2 words 60-120 · V1 a 300-360 · A1 a2 300-360')
  expect(seen(given('a', 300, 900))).toBe('V2 words 60-120 · V1 a 300-420 · A1 a2 300-420')
  const trimmed = given('a', 20, 500)
  expect(seen(trimmed)).toBe('V2 words 60-120 · V1 a 20-120 · A1 a2 20-120')
  expect(trimmed.tracks[1]!.source_offset).toBeCloseTo(4 / 3)
  expect(given('words', 100, 160).tracks[2]!.keyframes).toEqual([{ ...key, frame: 110 }])
  expect(seen(given('a', 300, 360, { locked: true }))).toBe(seen(before))
  // A sound that begins before its picture takes it along, however short it becomes.
  const ahead = scene(film('a', 30, 90, { link_id: 'x', source_offset: 1 }), sound('a2', 0, 90, { link_id: 'x' }))
  const short = { ...ahead, tracks: [ahead.tracks[0]!, { ...ahead.tracks[1]!, start_frame: 100, end_frame: 110 }] }
  expect(seen(after(ahead, () => retimed(ahead, short, ten)))).toBe('V1 a 130-190 · A1 a2 100-110')
})

// A silent clip with its name, and a voice with captions that goes on under the next clip.
const told = scene(
  film('a', 0, 480),
  film('b', 480, 840),
  film('c', 840, 1200),
  title('name', 558, 822),
  sound('voice', 480, 1104, { layer: 1 }),
  caption('1', 480, 660),
  caption('2', 660, 840),
  caption('3', 840, 1104),
)
// Cards with their voices, as in a film that has no pictures.
const spoken = scene(
  ...['1', '2', '3'].flatMap((label, at) => [
    title(label, at * 400, at * 400 + 400),
    sound(`voice ${label}`, at * 400 + 12, at * 400 + 300, { sound: { role: 'voice' } }),
  ]),
)
// Cards lie in another lane than the films between them.
const mixed = scene(
  title('start', 0, 100, { layer: 2 }),
  film('a', 100, 200),
  title('second', 200, 300, { layer: 2 }),
  film('b', 300, 400),
  title('end', 400, 500, { layer: 2 }),
  sound('a said', 110, 190),
  sound('end said', 410, 490),
  caption('on b', 310, 390),
)
// A voice and its caption over two films that have sounds of their own.
const narrated = scene(
  ...['a', 'b'].flatMap((name, at) => [
    film(name, at * 360, at * 480 + 360, { link_id: name }),
    sound(`${name}2`, at * 360, at * 480 + 360, { link_id: name }),
  ]),
  sound('voice', 0, 420, { layer: -1, params: { media_id: 'voice' } }),
  caption('said', 0, 420),
)
// A score and a song over the whole film, each in two pieces.
const match = scene(
  film('a', 0, 300),
  film('b', 300, 600),
  film('c', 600, 900),
  title('0:0', 50, 500),
  title('1:0', 500, 900),
  sound('song', 0, 500, { source_offset: 0, params: { media_id: 'song' } }),
  sound('again', 500, 900, { source_offset: 0, params: { media_id: 'song' } }),
)
const voices = 'A1 voice 1 12-300, '
const section = { screen_id: 'screen-1' }
const blurred = scene(
  film('ground', 0, 60, { layer: 0, link_id: 'x', params: { media_id: 'm', ground: true } }),
  film('a', 0, 60, { link_id: 'x' }),
  film('b', 60, 120),
  title('on b', 70, 100),
)
test.each<[string, Scene, Edit, string]>([
  [
    'captions stay with a voice that goes on when its clip gets faster',
    told,
    setSpeed(['b'], { speed: 1.5 }),
    'C1 1 480-660, 2 660-840, 3 840-1104 · V2 name 558-720 · V1 a 0-480, b 480-720, c 720-1080 · A1 voice 480-1104',
  ],
  [
    'or is cut short',
    told,
    trim('b', { edge: 'end', by: -120, ripple: true }, ten),
    'C1 1 480-660, 2 660-840, 3 840-1104 · V2 name 558-720 · V1 a 0-480, b 480-720, c 720-1080 · A1 voice 480-1104',
  ],
  [
    'or is cut out',
    told,
    remove(['b'], { ripple: true }),
    'C1 1 480-660, 2 660-840, 3 840-1104 · V1 a 0-480, c 480-840 · A1 voice 480-1104',
  ],
  [
    'a card takes its voice along, and the next ones keep theirs',
    spoken,
    remove(['2'], { ripple: true }),
    `V1 1 0-400, 3 400-800 · ${voices}voice 3 412-700`,
  ],
  [
    'two cards change places with their voices',
    spoken,
    reorder(['3'], 1),
    `V1 1 0-400, 3 400-800, 2 800-1200 · ${voices}voice 3 412-700, voice 2 812-1100`,
  ],
  [
    'a film that is put between cards gets room among them',
    spoken,
    placeClips([film('new', 400, 500)], 'insert'),
    `V1 1 0-400, new 400-500, 2 500-900, 3 900-1300 · ${voices}voice 2 512-800, voice 3 912-1200`,
  ],
  [
    'two voices never speak at once, and keep a short pause',
    spoken,
    trim('1', { edge: 'end', by: -200, ripple: true }, ten),
    `V1 1 0-200, 2 200-600, 3 600-1000 · ${voices}voice 2 330-618, voice 3 648-936`,
  ],
  [
    'a card closes the time of all lanes',
    mixed,
    remove(['second'], { ripple: true }),
    'C1 on b 210-290 · V2 start 0-100, end 300-400 · V1 a 100-200, b 200-300 · A1 a said 110-190, end said 310-390',
  ],
  [
    'and so does a film between them',
    mixed,
    remove(['a'], { ripple: true }),
    'C1 on b 210-290 · V2 start 0-100, second 100-200, end 300-400 · V1 b 200-300 · A1 end said 310-390',
  ],
  [
    'a caption stays with the voice over the films, not with their own sounds',
    narrated,
    remove(['a'], { ripple: true }),
    'C1 said 0-420 · V1 b 0-480 · A1 voice 0-420 · A2 b2 0-480',
  ],
  [
    'a score lasts until the next one, and a song plays on, when something is put in',
    match,
    placeClips([film('new', 300, 400)], 'insert'),
    'V2 0:0 50-600, 1:0 600-1000 · V1 a 0-300, new 300-400, b 400-700, c 700-1000 · A1 song 0-500, again 500-900',
  ],
  [
    'and when something is taken out',
    match,
    remove(['b'], { ripple: true }),
    'V2 0:0 50-300, 1:0 300-600 · V1 a 0-300, c 300-600 · A1 song 0-500, again 500-600',
  ],
  [
    'a clip grows at its start by more than there is before it, and a logo over the film does so each time',
    scene(film('a', 0, 30), film('b', 30, 90), film('logo', 0, 90, { layer: 5, source_span: undefined })),
    inTurn([-20, -35].map(by => trim('b', { edge: 'start', by, ripple: true }, ten))),
    'V2 logo 0-145 · V1 a 0-30, b 30-145',
  ],
  [
    'where a film is seen in another lane, there is no gap to close',
    scene(film('a', 0, 60), film('b', 120, 180), film('over', 50, 150, { layer: 2 })),
    closeGaps(),
    'V2 over 50-150 · V1 a 0-60, b 120-180',
  ],
  [
    'a title stays in the film when the one that it is linked to comes nearer',
    scene(film('a', 0, 60), film('b', 120, 180, { link_id: 'x' }), title('words', 5, 35, { link_id: 'x' })),
    closeGaps(),
    'V2 words 0-30 · V1 a 0-60, b 60-120',
  ],
  [
    'a film stays when a title that is linked to it gets longer',
    scene(film('a', 0, 60, { link_id: 'x' }), film('b', 60, 120), title('words', 20, 50, { link_id: 'x' })),
    trim('words', { edge: 'start', by: -10, ripple: true }, ten),
    'V2 words 10-50 · V1 a 0-60, b 60-120',
  ],
  [
    'a text of a template changes places without the rest of its section',
    scene(...[0, 60].flatMap(at => [film(`${at}`, at, at + 60, section), title(`on ${at}`, at, at + 60, section)])),
    reorder(['on 60'], 0),
    'V2 on 60 0-60, on 0 60-120 · V1 0 0-60, 60 60-120',
  ],
  [
    'titles follow a film with a blurred background',
    blurred,
    trim('a', { edge: 'end', by: -30, ripple: true }, ten),
    'V3 on b 40-70 · V2 a 0-30, b 30-90 · V1 ground 0-30',
  ],
  [
    'which is frozen with it',
    blurred,
    freeze('ground', 30, 10),
    'V3 on b 80-110 · V2 a 0-30, a 30-40, a 40-70, b 70-130 · V1 ground 0-30, ground 30-40, ground 40-70',
  ],
  [
    'a film stays in time with a sound that begins earlier, when the section before it gets longer',
    scene(film('a', 0, 60), film('b', 60, 120, { link_id: 'x' }), sound('b2', 40, 120, { link_id: 'x' })),
    resizeSection({ id: '', start_frame: 0, end_frame: 60 } as Screen, 90, ten),
    'V1 a 0-90, b 90-150 · A1 b2 70-150',
  ],
  [
    'what is grouped with a song is still there when the film under it gets shorter',
    scene(
      film('a', 0, 60),
      film('b', 60, 120),
      sound('song', 0, 120, { link_id: 'x', params: { media_id: 'song' } }),
      title('words', 100, 115, { link_id: 'x' }),
    ),
    remove(['a'], { ripple: true }),
    'V2 words 40-55 · V1 b 0-60 · A1 song 0-60',
  ],
  [
    'music that is removed together with a film closes up behind it',
    scene(
      film('a', 0, 60),
      film('b', 60, 120),
      film('c', 120, 180),
      ...[1, 2, 3].map(at => sound(`song ${at}`, 60 * at - 60, 60 * at, { source_offset: at })),
    ),
    remove(['b', 'song 2'], { ripple: true }),
    'V1 a 0-60, c 60-120 · A1 song 1 0-60, song 3 60-120',
  ],
  [
    'a background with gaps above it is still one, and titles go with their cards',
    scene(
      title('ground', 0, 300, { layer: 1 }),
      ...[0, 60, 200].map(at => title(`${at}`, at, at + 60)),
      title('name', 210, 250, { layer: 3 }),
    ),
    trim('0', { edge: 'end', by: -30, ripple: true }, ten),
    'V3 name 180-220 · V2 0 0-30, 60 30-90, 200 170-230 · V1 ground 0-270',
  ],
  [
    'a caption stays with its voice, also if that begins a little later, and not with the film under both',
    scene(film('a', 0, 60), film('b', 60, 120), sound('voice', 62, 120, { params: { media_id: 'voice' } }), {
      ...caption('said', 60, 100),
      params: { speech: 'voice' },
    }),
    move(['b'], { by: 60 }),
    'C1 said 60-100 · V1 a 0-60, b 120-180 · A1 voice 62-120',
  ],
  [
    'what already begins over a clip still begins after it, however short that gets',
    scene(film('a', 0, 60, { layer: 2 }), film('b', 50, 150)),
    trim('a', { edge: 'end', by: -57, ripple: true }, ten),
    'V2 a 0-3 · V1 b 2-102',
  ],
  [
    'an effect stays on its picture, also if a song has reached it',
    scene(
      ...[0, 100, 200].map(at => film(`${at}`, at, at + 100)),
      sound('song', 0, 120, { sound: { role: 'bgm' } }),
      sound('pop', 210, 220, { sound: { role: 'sfx' }, params: { media_id: 'pop' } }),
    ),
    remove(['100'], { ripple: true }),
    'V1 0 0-100, 200 100-200 · A1 song 0-120 · A2 pop 110-120',
  ],
  [
    'a long card takes its titles along, also if one came in over the card before it',
    scene(
      ...[title('a', 0, 10), title('b', 10, 100), title('c', 100, 120)],
      ...[title('early', 5, 45, { layer: 3 }), title('late', 60, 95, { layer: 3 })],
    ),
    reorder(['a'], 1),
    'V2 early 5-45, late 50-85 · V1 b 0-90, a 90-100, c 100-120',
  ],
  [
    'a caption goes with the piece of its speech that most of it is over',
    scene(sound('one', 0, 100), sound('two', 90, 200, { layer: 1 }), {
      ...caption('said', 95, 150),
      params: { speech: 'm' },
    }),
    move(['two'], { by: 50 }),
    'C1 said 145-200 · A1 one 0-100 · A2 two 140-250',
  ],
  [
    'a film whose sound goes on under the next one ends before that also when both get shorter',
    scene(film('a', 0, 100, { link_id: 'x' }), film('b', 100, 200), sound('a2', 0, 130, { link_id: 'x' })),
    resizeSection({ id: '', start_frame: 0, end_frame: 100 } as Screen, 60, ten),
    'V1 a 0-60, b 60-160 · A1 a2 0-90',
  ],
  [
    'what was put behind the last section of a template stays when that is removed',
    {
      ...scene(
        film('a', 0, 70, section),
        film('b', 60, 120, { layer: 2, screen_id: 'screen-2' }),
        title('later', 150, 180),
      ),
      screens: [0, 60].map(
        (start, at) => ({ id: `screen-${at + 1}`, start_frame: start, end_frame: start + 60 }) as Screen,
      ),
    },
    remove(['b'], { ripple: true }),
    'V2 later 90-120 · V1 a 0-70',
  ],
  [
    'a sentence in a gap is still there when that closes, also if it is linked to a title behind it',
    scene(
      ...[film('a', 0, 60), film('b', 120, 180), title('words', 130, 160, { link_id: 'x' })],
      sound('voice', 65, 105, { link_id: 'x', params: { media_id: 'voice' } }),
    ),
    closeGaps(),
    'V2 words 70-100 · V1 a 0-60, b 60-120 · A1 voice 60-100',
  ],
  [
    'a title stays on its film when the last one, which began over both, is removed',
    scene(film('a', 0, 100), film('b', 80, 200, { layer: 2 }), title('on a', 85, 95, { layer: 3 })),
    remove(['b'], { ripple: true }),
    'V2 on a 85-95 · V1 a 0-100',
  ],
  [
    'a recording with captions is no music, and plays on whole when the film gets shorter than it',
    scene(...[film('a', 0, 600), film('b', 600, 1200), sound('told', 0, 1200, { params: { media_id: 'told' } })], {
      ...caption('end', 1100, 1200),
      params: { speech: 'told' },
    }),
    remove(['a'], { ripple: true }),
    'C1 end 1100-1200 · V1 b 0-600 · A1 told 0-1200',
  ],
  [
    'a song plays on when another sound is inserted into its lane',
    scene(film('a', 0, 300), sound('song', 0, 300, { sound: { role: 'bgm' } })),
    placeClips([sound('said', 100, 150, { params: { media_id: 'voice' } })], 'insert'),
    'V1 a 0-300 · A1 song 0-300 · A2 said 100-150',
  ],
  [
    'a film below a long one goes with it when that changes places with a short one',
    scene(
      ...[film('a', 0, 100), film('b', 400, 450)],
      ...[film('long', 100, 700, { layer: 2 }), film('short', 700, 720, { layer: 2 })],
    ),
    reorder(['short'], 0),
    'V2 short 100-120, long 120-720 · V1 a 0-100, b 420-470',
  ],
])('what stood together stays together: %s', (_, before, edit, lanes) => {
  expect(seen(after(before, edit))).toBe(lanes)
})

test('a score changes with the goal, also when that gets another place', () => {
  const goal = scene(...match.tracks.slice(0, 3), title('0:0', 0, 300), title('1:0', 300, 900))
  expect(seen(after(goal, reorder(['c'], 1)))).toBe('V2 0:0 0-600, 1:0 600-900 · V1 a 0-300, c 300-600, b 600-900')
})
test('titles get closer together when there is no room for all on a clip', () => {
  const names = scene(
    film('a', 0, 240),
    film('b', 240, 300),
    title('1', 0, 100),
    title('2', 110, 170),
    title('3', 180, 240),
  )
  expect(seen(after(names, setSpeed(['a'], { speed: 2 })))).toBe('V2 1 0-50, 2 55-85, 3 90-120 · V1 a 0-120, b 120-180')
  // If the end is cut off instead, what lay over it goes too, and the rest stays where it was.
  const short = trim('a', { edge: 'end', by: -140, ripple: true }, ten)
  expect(seen(after(names, short))).toBe('V2 1 0-100 · V1 a 0-100, b 100-160')
})

test('music that loses its end fades out', () => {
  const song = sound('song', 0, 600, { layer: 1, sound: { role: 'bgm' } })
  const short = after(scene(film('a', 0, 300), film('b', 300, 600), song), remove(['b'], { ripple: true }))
  expect(short.tracks.at(-1)).toMatchObject({ end_frame: 300, fade_out: 90 })
})
test('a section of a film of cards goes with its time, also where it shows nothing', () => {
  const screens = [0, 200, 400].map(
    (start, at) => ({ id: `${at}`, start_frame: start, end_frame: start + 200 }) as Screen,
  )
  const cards = { ...scene(title('1', 0, 190), title('2', 210, 390), title('3', 400, 590)), screens }
  const gone = after(
    cards,
    remove(
      inSameSection(cards, cards.tracks[1]!).map(({ id }) => id),
      { ripple: true },
    ),
  )
  expect(seen(gone)).toBe('V1 1 0-190, 3 200-390')
  expect(gone.screens.map(({ id, start_frame }) => [id, start_frame])).toEqual([
    ['0', 0],
    ['2', 200],
  ])
})
test('a section of a template goes with its time, also if it is tied to others', () => {
  const own = (label: string, start: number, end: number, id: string, layer: number) =>
    film(label, start, end, { screen_id: id, layer, source_span: undefined })
  const effect = (label: string, start: number) => sound(label, start, start + 10, { sound: { role: 'sfx' } })
  const said = (label: string, start: number) => sound(label, start, start + 50, { layer: 1, sound: { role: 'voice' } })
  // Each picture comes in over the one before it.
  const tracks = [
    film('ground', 0, 180, { layer: 1, source_span: undefined }),
    own('1', 0, 60, '1', 2),
    own('2', 50, 120, '2', 3),
    title('on 2', 70, 100, { screen_id: '2', layer: 5 }),
    own('3', 110, 180, '3', 4),
    ...[effect('pop 1', 0), effect('pop 2', 60), effect('pop 3', 120)],
    ...[said('one', 5), said('two', 65), said('three', 125)],
  ]
  const screens = [0, 60, 120].map(
    (at, index) => ({ id: `${index + 1}`, start_frame: at, end_frame: at + 60 }) as Screen,
  )
  const film3 = { ...scene(...tracks), screens }
  const without = (label: string) => {
    const ids = inSameSection(
      film3,
      film3.tracks.find(clip => clip.label === label)!,
    ).map(({ id }) => id)
    return after(film3, remove(ids, { ripple: true }))
  }
  expect(seen(without('2'))).toBe(
    'V3 3 50-120 · V2 1 0-60 · V1 ground 0-120 · A1 pop 1 0-10, pop 3 60-70 · A2 one 5-55, three 65-115',
  )
  expect(without('2').screens.map(({ id, end_frame }) => [id, end_frame])).toEqual([
    ['1', 60],
    ['3', 120],
  ])
  expect(seen(without('1'))).toBe(
    'V4 on 2 10-40 · V3 3 50-120 · V2 2 0-60 · V1 ground 0-120 · A1 pop 2 0-10, pop 3 60-70 · A2 two 5-55, three 65-115',
  )
  const locked = { ...film3, tracks: film3.tracks.map(clip => ({ ...clip, locked: clip.id === '3' })) }
  expect(() => remove(['2', 'on 2', 'pop 2'], { ripple: true })(locked)).toThrow('잠겨')
  // Where only a part of it goes, sounds stay with their pictures.
  expect(seen(after(film3, remove(['2', 'pop 2'], { ripple: true })))).toContain('A1 pop 1 0-10, pop 3 120-130')
})
test('what is put between the sections of a template has a time of its own', () => {
  const screens = [0, 200].map((start, at) => ({ id: `${at}`, start_frame: start, end_frame: start + 200 }) as Screen)
  const cards = ['0', '1'].flatMap(id => {
    const own = { screen_id: id, layer: 3 }
    return [
      title(`a${id}`, +id * 200, +id * 200 + 200, own),
      title(`b${id}`, +id * 200, +id * 200 + 200, { ...own, layer: 4 }),
    ]
  })
  for (const [at, rest] of [
    [0, 'new 0-100, a0 100-300, a1 300-500'],
    [200, 'a0 0-200, new 200-300, a1 300-500'],
  ] as const) {
    const open = after({ ...scene(...cards), screens }, placeClips([film('new', at, at + 300)], 'insert'))
    const shorter = after(open, trim('new', { edge: 'end', by: -200, ripple: true }, ten))
    const main = shorter.tracks
      .filter(({ label }) => !label.startsWith('b'))
      .sort((a, b) => a.start_frame - b.start_frame)
    expect(main.map(clip => `${clip.label} ${clip.start_frame}-${clip.end_frame}`).join(', ')).toBe(rest)
  }
})

test('a caption that is inserted among others takes none away from its words', () => {
  const voices = [sound('one', 0, 60), sound('two', 60, 120)]
  const film = scene(...voices, caption('1', 0, 60), caption('2', 60, 120), caption('new', 200, 230))
  expect(seen(after(film, move(['new'], { by: -180, how: 'insert' })))).toBe(
    'C2 new 20-50 · C1 1 0-60, 2 60-120 · A1 one 0-60, two 60-120',
  )
})

test('a film that goes on after the last one stays whole when that gets faster', () => {
  const before = scene(film('a', 0, 300), film('b', 300, 600), film('over', 400, 700, { layer: 2 }))
  expect(seen(after(before, setSpeed(['b'], { speed: 2 })))).toBe('V2 over 400-700 · V1 a 0-300, b 300-450')
})

test('a sentence that is linked to a picture waits for the one before it', () => {
  const films = [film('a', 0, 300), film('b', 300, 600), film('c', 600, 900, { link_id: 'x' })]
  const own = { link_id: 'x', params: { media_id: 'two' } }
  const voices = [sound('one', 200, 500), sound('two', 620, 900, own)]
  expect(seen(after(scene(...films, ...voices), remove(['b'], { ripple: true })))).toBe(
    'V1 a 0-300, c 300-600 · A1 one 200-500, two 530-810',
  )
})

test.each([
  [0, 0],
  [1, 0],
  [1, 60],
])('the next song still ends the one before it, %i lanes below, with %i frames of both', (lanes, both) => {
  const films = [film('a', 0, 300), film('b', 300, 600), film('c', 600, 1200), film('d', 1200, 2400)]
  const other = { layer: 1 + lanes, params: { media_id: 'other' } }
  const songs = [sound('one', 0, 1200 + both, { layer: 1 }), sound('two', 1200, 2400, other)]
  const left = after(scene(...films, ...songs), remove(['b'], { ripple: true })).tracks
  expect(left.slice(-2).map(clip => [clip.start_frame, clip.end_frame])).toEqual([
    [0, 900 + both],
    [900, 2100],
  ])
})

test('captions stay with the speech that they were made from, also if it is muted or as long as the film', () => {
  const films = [film('a', 0, 60), film('b', 120, 180), film('c', 180, 300)]
  const said = { ...caption('hi', 190, 250), params: { speech: 'long' } }
  for (const muted of [false, true]) {
    const voice = sound('long', 0, 300, { layer: 1, muted, params: { media_id: 'long' } })
    const left = after(scene(...films, voice, said), closeGaps()).tracks
    expect(left.at(-1)!.start_frame - left.at(-2)!.start_frame).toBe(190)
  }
})
