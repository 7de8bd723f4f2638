import { expect, test } from 'vitest'
import type { SpeechTranscript } from '../../native/commands'
import { isMedia } from '../scene/clips'
import { newClip } from '../scene/edits/media'
import { slip, split, trim } from '../scene/edits/cut'
import { settled } from '../scene/edits/length'
import { move, placeClips } from '../scene/edits/place'
import { closeGaps, remove, removeFile } from '../scene/edits/remove'
import { setSpeed } from '../scene/edits/speed'
import { setParams } from '../scene/edits/values'
import { blank } from '../scene/opening'
import type { Clip, Edit, Scene } from '../scene/scene'
import { cutOut } from '../transcript/cutting'
import { heardWords } from '../transcript/words'
import { captionsOf, likeOthers, spokenIn } from './clips'
import { clearCaptions, correct, divide, inLanguage, putCaptions, restyle, rewrite } from './edits'
import { captionLines, usualDivision } from './lines'

const fps = 10
const voice = (more: Partial<Clip> = {}): Clip => ({
  ...newClip('audio', 'audio', 'voice', 0, 400),
  id: 'voice',
  source_offset: 0,
  source_span: 40,
  params: { media_id: 'm' },
  ...more,
})
// Makes a word every half second. Before the third one, and then before every tenth, there is a second of silence.
const heardOf = (text: string): SpeechTranscript => {
  let at = 0
  const words = text.split(' ').map(text => {
    if (text === '/') at += 1
    const word = { text, start: at, end: at + 0.5 }
    if (text !== '/') at += 0.5
    return word
  })
  return { seconds: 40, pauses: [], words: words.filter(({ text }) => text !== '/') }
}
const heardIn = (scene: Scene, heard: SpeechTranscript) =>
  scene.tracks.filter(({ kind }) => kind === 'audio').flatMap(clip => heardWords(clip, heard, fps, scene.corrections))
const told = (scene: Scene) => captionsOf(scene).map(({ params }) => params.text)

function film(text: string) {
  const heard = heardOf(text)
  const bare: Scene = { ...blank(''), fps, total_frames: 400, tracks: [voice()] }
  return { heard, scene: putCaptions(heardIn(bare, heard), usualDivision, { size: 9 })(bare) }
}

test('captions end with sentences and breaths, and none holds a last word alone', () => {
  const lines = (text: string, chars = 14) =>
    captionLines(heardIn({ ...blank(''), fps, tracks: [voice()] }, heardOf(text)), { chars, single: false }, fps).map(
      line => line.map(({ text }) => text).join(' '),
    )
  expect(lines('등대 불은 내가 끄고, 첫 배는 내가 보내지. 서른한 해째야. / 하루도 안 / 빠졌어')).toEqual([
    '등대 불은 내가 끄고,',
    '첫 배는 내가 보내지.',
    '서른한 해째야.',
    '하루도 안',
    '빠졌어',
  ])
  expect(lines('가나다라 마바사아 자차카타 파하')).toEqual(['가나다라 마바사아', '자차카타 파하'])
  expect(lines('The light goes out when the first ferry leaves the harbour')).toEqual([
    'The light goes out',
    'when the first ferry',
    'leaves the harbour',
  ])
  expect(lines('아주아주아주아주아주아주아주긴낱말 하나', 8)).toEqual(['아주아주아주아주아주아주아주긴낱말', '하나'])
})

test('each word has its time, and fillers are not read', () => {
  const { scene } = film('어 첫 배는 내가 보내지.')
  const [caption, ...more] = captionsOf(scene)
  expect(more).toEqual([])
  expect(caption!.params).toMatchObject({ text: '첫 배는 내가 보내지.', times: '0-0.5 0.5-1 1-1.5 1.5-2', size: 9 })
  expect([caption!.start_frame, caption!.end_frame]).toEqual([5, 25])
})

test('what was corrected stays under another look, other lines, and new captions', () => {
  const { heard, scene } = film('첫 베는 네 가 보내지. 서른한 해째야.')
  const words = heardIn(scene, heard)
  const right = [
    correct(words.slice(1, 2), '배는'),
    correct(words.slice(2, 4), '내가'),
    (scene: Scene) => rewrite(captionsOf(scene)[1]!.id, '서른두 해째야.', heardIn(scene, heard))(scene),
  ].reduce((scene, edit) => edit(scene), scene)
  expect(told(right)).toEqual(['첫 배는 내가 보내지.', '서른두 해째야.'])
  const styled = restyle({ style: '상자' })(right)
  const short = divide({ chars: 6, single: false })(styled)
  expect(told(short)).toEqual(['첫 배는', '내가', '보내지.', '서른두', '해째야.'])
  expect(captionsOf(short).every(({ params }) => params.style === '상자' && params.size === 9)).toBe(true)
  expect(told(divide(usualDivision)(short))).toEqual(told(right))
  expect(told(putCaptions(heardIn(short, heard), usualDivision, {})(short))).toEqual(told(right))
  // An agent writes into the clip itself, and a caption has been deleted.
  const [first, second] = captionsOf(right)
  const written = setParams([first!.id], { text: '첫배는 내가 띄우지.' })({
    ...right,
    tracks: right.tracks.filter(clip => clip !== second),
  })
  expect(told(putCaptions(heardIn(written, heard), usualDivision, {})(written))).toEqual([
    '첫배는 내가 띄우지.',
    '서른두 해째야.',
  ])
  // Removing the words restores what was heard.
  expect(told(correct(heardIn(right, heard).slice(2, 4), ' ')(right))[0]).toBe('첫 배는 네 가 보내지.')
})

test('captions in two languages keep their own words and look', () => {
  const { heard, scene } = film('첫 배는 내가 보내지. 서른한 해째야.')
  const english = captionsOf(scene).map((clip, at) => ({
    ...clip,
    ...{ id: `en${at}`, layer: clip.layer + 1, params: { ...clip.params, text: `line ${at}`, times: '' } },
  }))
  const both = { ...scene, tracks: [...scene.tracks, ...english] }
  const lane = (scene: Scene, up: number) =>
    captionsOf(scene).flatMap(({ layer, params }) => (layer === english[0]!.layer - 1 + up ? [params.text] : []))
  const words = heardIn(both, heard)
  for (const edit of [
    divide({ chars: 6, single: false }),
    correct(words.slice(0, 1), '끝'),
    putCaptions(words, usualDivision, {}),
    restyle({ posY: 20 }),
  ]) {
    const next = inLanguage(null, edit)(both)
    expect(lane(next, 0)).toEqual(lane(edit(scene), 0))
    expect(captionsOf(next).filter(({ id }) => id.startsWith('en'))).toEqual(english)
  }
  expect(lane(inLanguage(english[1]!, clearCaptions)(both), 1)).toEqual([])
  // Where two people speak at once, one of their captions lies above the other.
  const [first] = captionsOf(scene)
  const above = { ...first!, id: 'above', layer: first!.layer + 1, params: { ...first!.params, speech: 'other' } }
  const two = inLanguage(null, clearCaptions)({ ...scene, tracks: [...scene.tracks, above] })
  expect(captionsOf(two)).toEqual([])
})

test('a caption that is written anew keeps the times of its other words', () => {
  const { scene } = film('첫 배는 보내지.')
  const { id } = captionsOf(scene)[0]!
  const times = (text: string) => captionsOf(rewrite(id, text, [])(scene))[0]!.params.times
  expect(times('첫 배를 보내지.')).toBe('0-0.5 0.5-1 1-1.5')
  expect(times('첫 배는 내가 보내지.')).toMatch(/^0-0.5 0.5-0.7\d+ 0.7\d+-1 1-1.5$/)
  expect(times('첫 배는\n보내지.')).toBe('0-0.5 0.5-1 1-1.5')
  expect(times('첫 보내지.')).toBe('0-0.5 1-1.5')
})

test('20 pieces go from an interview, then it is moved: each word lies where it is said', () => {
  const text = Array.from({ length: 70 }, (_, at) => `말${at}${at % 7 === 6 ? '.' : ''}`).join(' ')
  const { heard, scene } = film(text)
  // Removes every third word, even in the middle of captions.
  const words = heardIn(scene, heard)
  const gone = words.filter((_, at) => at % 3 === 1 && at < 60)
  const cut = cutOut(
    ['voice'],
    gone.map(({ from, to }) => [Math.round(from), Math.round(to)]),
  )(scene)
  const pieces = cut.tracks.filter(({ kind }) => kind === 'audio')
  expect(pieces.length).toBeGreaterThan(19)
  const later = move(
    pieces.map(({ id }) => id),
    { by: 7 },
  )(cut)
  for (const scene of [cut, later]) {
    const said = heardIn(scene, heard).sort((a, b) => a.from - b.from)
    const read = captionsOf(scene).flatMap(clip => spokenIn(clip, fps))
    expect(read.map(({ text }) => text)).toEqual(said.map(({ text }) => text))
    read.forEach((word, at) => expect(Math.abs(word.from - said[at]!.from)).toBeLessThan(0.05))
  }
})

test('captions follow speech that is played faster, slipped or trimmed, and go with speech that goes', () => {
  const { heard, scene } = film('하나 둘 셋. 넷 다섯 여섯. 일곱 여덟.')
  const after = (edit: Edit, from = scene) => settled(from, edit(from))
  const lie = (scene: Scene) => {
    const said = heardIn(scene, heard).filter(({ is }) => is === 'word')
    const read = captionsOf(scene).flatMap(clip => spokenIn(clip, fps))
    expect(read.map(({ text }) => text)).toEqual(said.map(({ text }) => text))
    read.forEach((word, at) => expect(Math.abs(word.from - said[at]!.from)).toBeLessThan(0.6))
  }
  lie(after(setSpeed(['voice'], { speed: 2 })))
  lie(after(slip(['voice'], -5, () => 60)))
  lie(after(trim('voice', { edge: 'start', by: 15 }, () => 60)))
  lie(after(trim('voice', { edge: 'start', by: 15, ripple: true }, () => 60)))
  // The middle sentence is cut out by hand.
  const cut = after(split(['voice'], 15), after(split(['voice'], 30)))
  lie(cut)
  const middle = cut.tracks.find(({ kind, start_frame }) => kind === 'audio' && start_frame === 15)!
  const left = after(remove([middle.id], { ripple: true }), cut)
  lie(left)
  expect(told(left)).toEqual(['하나 둘 셋.', '일곱 여덟.'])
})

test.each<[string, Edit[], string[]]>([
  [
    'a film that is inserted into a sentence',
    [placeClips([{ ...newClip('media', 'media', 'other', 12, 90), params: { media_id: 'other' } }], 'insert')],
    ['하나 둘', '셋.', '넷 다섯 여섯.', '일곱 여덟.'],
  ],
  [
    'a change of the speed of several clips',
    [
      split(['voice'], 15),
      scene =>
        setSpeed(
          scene.tracks.filter(isMedia).map(({ id }) => id),
          { speed: 0.5 },
        )(scene),
    ],
    ['하나 둘 셋.', '넷 다섯 여섯.', '일곱 여덟.'],
  ],
  [
    'a cut through a caption',
    [scene => split([captionsOf(scene)[1]!.id], 25)(scene)],
    ['하나 둘 셋.', '넷 다섯', '여섯.', '일곱 여덟.'],
  ],
  [
    'the end of the caption before them',
    [scene => trim(captionsOf(scene)[0]!.id, { edge: 'end', by: -5, ripple: true }, () => undefined)(scene)],
    ['하나 둘 셋.', '넷 다섯 여섯.', '일곱 여덟.'],
  ],
  [
    'the removal of the caption before them',
    [scene => remove([captionsOf(scene)[0]!.id], { ripple: true })(scene), closeGaps('C1')],
    ['넷 다섯 여섯.', '일곱 여덟.'],
  ],
  [
    'a change of their own beginning',
    [
      scene => remove([captionsOf(scene)[0]!.id])(scene),
      scene => trim(captionsOf(scene)[0]!.id, { edge: 'start', by: -5 }, () => undefined)(scene),
    ],
    ['넷 다섯 여섯.', '일곱 여덟.'],
  ],
  ['the removal of their file', [removeFile('m')], []],
])('captions stay on their words after %s', (_, edits, left) => {
  const { heard, scene } = film('하나 둘 셋. 넷 다섯 여섯. 일곱 여덟.')
  const [sound] = scene.tracks
  const picture: Clip = { ...sound!, id: 'picture', kind: 'media', module_id: 'media', layer: 1 }
  const linked = [picture, sound!].map(clip => ({ ...clip, link_id: 'film' }))
  const before: Scene = { ...scene, tracks: [...linked, ...scene.tracks.slice(1)] }
  const after = edits.reduce((scene, edit) => settled(scene, edit(scene)), before)
  expect(told(after)).toEqual(left)
  const said = new Map(heardIn(after, heard).map(({ text, from }) => [text, from]))
  for (const { text, from } of captionsOf(after).flatMap(clip => spokenIn(clip, fps)))
    expect(Math.abs(from - said.get(text)!), text).toBeLessThan(1)
})

test('a word stays where it is when its speech is cut, also if that ends before the word does', () => {
  const params = { text: '하나 둘 셋', times: '0-2 2-4 4-5.6', speech: 'm' }
  const caption = { ...newClip('anim-plugin', 'caption', '', 0, 56), params }
  const before = { ...blank(''), fps, tracks: [voice({ end_frame: 48, source_span: 4.8 }), caption] }
  const after = settled(before, split(['voice'], 38)(before))
  const froms = captionsOf(after).flatMap(clip => spokenIn(clip, fps).map(({ from }) => Math.round(from)))
  expect(froms).toEqual([0, 20, 40])
})

test('a caption lasts as long as its last word, also if only that is played more slowly', () => {
  const params = { text: '하나 둘', times: '0-2 2-4', speech: 'm' }
  const caption = { ...newClip('anim-plugin', 'caption', '', 0, 40), params }
  const whole = { ...blank(''), fps, tracks: [voice({ end_frame: 40, source_span: 4 }), caption] }
  const before = settled(whole, split(['voice'], 20)(whole))
  const last = before.tracks.find(({ kind, start_frame }) => kind === 'audio' && start_frame === 20)!
  expect(captionsOf(settled(before, setSpeed([last.id], { speed: 0.5 })(before))).at(-1)!.end_frame).toBe(60)
})

test('a caption that is added by hand looks like the others, but says its own words', () => {
  const { scene } = film('하나 둘 셋')
  const fresh = { ...newClip('anim-plugin', 'caption', '새', 200, 230), params: { text: '새', times: '', size: 7.8 } }
  const { layer, params } = likeOthers(fresh, scene, { size: 5 })
  expect([layer, params]).toEqual([captionsOf(scene)[0]!.layer, { text: '새', times: '', size: 9 }])
  expect(likeOthers(fresh, blank(''), { size: 5 }).params.size).toBe(5)
})
