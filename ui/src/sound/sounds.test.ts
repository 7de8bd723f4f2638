import { expect, test } from 'vitest'
import type { SoundEntry, SoundList } from '../native/commands'
import {
  allSounds,
  clock,
  find,
  keptKey,
  lengthText,
  musicKey,
  percent,
  placeOf,
  scaleOf,
  withoutIntro,
  type Sound,
} from './sounds'
import { audioType, packed, peaks, unpacked, wavPeaks, wavePath, withoutTail } from './wave'

const entry = (part: Partial<SoundEntry>): SoundEntry => ({
  key: 'own:1',
  kind: 'sfx',
  source: 'own',
  title: '비',
  about: '',
  tags: [],
  path: '',
  seconds: 1,
  hit: 0,
  uses: 0,
  created_at: 5,
  ...part,
})
const list: SoundList = {
  sfx: [
    {
      key: 'sfx:pop',
      kind: 'sfx',
      source: 'builtin',
      title: '팝',
      about: '톡 튀어나올 때',
      tags: ['등장', 'pop'],
      seconds: 0.22,
      hit: 0.005,
    },
  ],
  moods: [
    { id: 'tech', title: '테크', about: '앱 · AI 기능 소개. 또렷한 아르페지오', tags: ['미래', 'tech'], bpm: 112 },
  ],
  saved: [
    entry({}),
    entry({ key: 'eleven:2', kind: 'voice', source: 'elevenlabs', title: '인사', about: '안녕하세요' }),
  ],
  eleven: false,
  cloud: { login: false, on: false },
}

test('one list of what is saved, kept and built in', () => {
  const sounds = allSounds(list, ['bgm:tech:45', 'bgm:gone:9'])
  expect(sounds.map(sound => sound.key)).toEqual(['own:1', 'eleven:2', 'bgm:tech:45', 'sfx:pop', 'bgm:tech:30'])
  expect(sounds[2]).toMatchObject({
    title: '테크',
    about: '앱, AI 기능 소개',
    more: '또렷한 아르페지오',
    seconds: 45,
    bpm: 112,
    kept: true,
  })
  const twice = allSounds(list, [keptKey('bgm:tech:30')]).filter(sound => sound.seconds === 30)
  expect(twice.map(sound => sound.key)).toEqual(['bgm:tech:30.0', 'bgm:tech:30'])
  expect(allSounds(list, ['bgm:tech:45'], { 'bgm:tech:45': '징글' })[2]!.title).toBe('징글')
  const found = (words: string) => find(sounds, words).map(sound => sound.title)
  expect(found(' POP 효과음')).toEqual(['팝'])
  expect(found('안녕')).toEqual(['인사'])
  expect(found('팝 음악')).toEqual([])
  expect([musicKey('tech', 1), musicKey('tech', 12.34), musicKey('tech', 10.1), musicKey('tech', 9999)]).toEqual([
    'bgm:tech:3',
    'bgm:tech:12.4',
    'bgm:tech:10.1',
    'bgm:tech:600',
  ])
})

test('films begin behind the quiet bars of a piece, and end with it', () => {
  const moods = [{ id: 'tech', bpm: 120 }] as SoundList['moods']
  expect(withoutIntro('bgm:tech:15', moods)).toEqual({ key: 'bgm:tech:23', skip: 8 })
  // long pieces start with eight quiet bars
  expect(withoutIntro('bgm:tech:90', moods)).toEqual({ key: 'bgm:tech:106', skip: 16 })
  // Music can't be longer than ten minutes.
  for (const key of ['bgm:tech:595', 'bgm:other:15', 'own:a'])
    expect(withoutIntro(key, moods)).toEqual({ key, skip: 0 })
})

const sound = (part: Partial<Sound>): Sound => ({
  key: 'k',
  kind: 'sfx',
  title: '',
  about: '',
  more: '',
  tags: [],
  seconds: 1,
  hit: 0,
  bpm: 0,
  made: 0,
  own: true,
  kept: false,
  ...part,
})

test('effects stand where they hit, music at its beginning', () => {
  const scale = scaleOf([sound({})])
  expect(placeOf(scale, sound({ hit: 0.5 }))).toBeCloseTo(percent(scale, 1.5))
  expect(placeOf(scaleOf([sound({ kind: 'bgm', seconds: 30 })]), sound({ kind: 'bgm', hit: 9 }))).toBe(0)
  expect([5, 30, 61, 90, 900].map(seconds => scaleOf([sound({ kind: 'voice', seconds })]).to)).toEqual([
    12, 60, 60, 120, 180,
  ])
  expect(scaleOf([sound({ kind: 'bgm', seconds: 150 })]).marks.map(mark => mark.text)).toEqual([
    '0초',
    '30초',
    '1:00',
    '1:30',
    '2:00',
    '2:30',
  ])
  expect(
    [
      [0.9, 'sfx'],
      [7.42, 'voice'],
      [30, 'bgm'],
      [20.04, 'bgm'],
      [12.5, 'bgm'],
      [59.97, 'sfx'],
      [95, 'bgm'],
    ].map(([seconds, kind]) => lengthText(sound({ seconds, kind } as Partial<Sound>))),
  ).toEqual(['0.90초', '7.4초', '30초', '20초', '12.5초', '1:00', '1:35'])
  expect(clock(61.9)).toBe('1:01')
})

// Web views don't read a WAV file that has a single byte after its samples.
test('only samples at the end of WAV files', () => {
  const file = (text: string) => Uint8Array.from(text, letter => letter.charCodeAt(0)).buffer
  const head = 'RIFF\x30\0\0\0WAVELIST\x03\0\0\0abc\0'
  const samples = 'data\x05\0\0\0\x80\x81\x82\x83\x84'
  expect(withoutTail(file(`${head}${samples}\0`))).toEqual(file(head + samples))
  for (const whole of [head + samples, `${head}data\0\0\0\0\x80\x81`, 'OggS and more', head, 'RIFF'])
    expect(withoutTail(file(whole))).toEqual(file(whole))
})

test('outlines of WAV files and others', () => {
  const file = new ArrayBuffer(44 + 4000 * 4)
  const head = new DataView(file)
  for (const [at, text] of [
    [0, 'RIFF'],
    [12, 'fmt '],
    [36, 'data'],
  ] as const)
    [...text].forEach((letter, index) => head.setUint8(at + index, letter.charCodeAt(0)))
  head.setUint16(20, 1, true)
  head.setUint16(34, 16, true)
  for (let at = 4000; at < 8000; at++) head.setInt16(44 + at * 2, at % 2 ? 9000 : -9000, true)
  const found = wavPeaks(file)!
  expect([found[0], found[199], found[200], found[399]]).toEqual([0, 0, 1, 1])
  expect(unpacked(packed(found))).toEqual(found)
  expect(packed(found)).toHaveLength(400)
  expect(wavePath(found)).toMatch(/^M0 49L.*399 0L399 100L.*0 51Z$/)
  expect(wavPeaks(new ArrayBuffer(100))).toBeNull()
  expect(peaks(new Float32Array(3))).toHaveLength(400)
  expect(audioType(file)).toBe('audio/wav')
  expect(
    ['ID3', '\xff\xfb', '\xff\xf1', 'OggS', 'fLaC', '....ftypM4A '].map(text =>
      audioType(Uint8Array.from(text, letter => letter.charCodeAt(0)).buffer),
    ),
  ).toEqual(['audio/mpeg', 'audio/mpeg', 'audio/aac', 'audio/ogg', 'audio/flac', 'audio/mp4'])
})
