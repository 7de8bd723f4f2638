// Prepares sounds for their pages: searching, grouping, and drawing to scale.
import { limits, type SoundEntry, type SoundList } from '../native/commands'
import type { Refusal } from '../native/errors'

export type Kind = 'sfx' | 'bgm' | 'voice'
export const kindNames: Record<Kind, string> = { sfx: '효과음', bgm: '음악', voice: '목소리' }

// Low enough that several sounds together rarely distort.
export const usualVolume: Record<Kind, number> = { voice: 1, bgm: 0.6, sfx: 0.7 }

export interface Sound {
  key: string
  kind: Kind
  title: string
  about: string // one line
  more: string // what else there is to say
  tags: string[]
  seconds: number
  hit: number
  bpm: number // 0: unknown
  made: number // ms; 0: included in the program
  own: boolean // can be renamed and deleted
  kept: boolean // music with a length that the user chose
}

// Splits texts such as "앱 · AI 기능 소개. 또렷한 아르페지오와 단단한 박자". The first sentence gives the purpose.
function sentences(about: string): [string, string] {
  const end = about.indexOf('. ')
  return end < 0 ? [about, ''] : [about.slice(0, end).replaceAll(' · ', ', '), about.slice(end + 2)]
}

const longest = limits.longest_music
// Rounds up, because music should rather be too long for a film than too short.
export const musicKey = (mood: string, seconds: number) =>
  `bgm:${mood}:${Math.ceil(Math.min(longest, Math.max(3, seconds)) * 10 - 1e-6) / 10}`

// Each piece starts with quiet bars, just when viewers decide whether to continue watching. So films start after them.
// The beats and the last chord are in the same places as in a piece without these bars.
export function withoutIntro(key: string, moods: SoundList['moods']): { key: string; skip: number } {
  const [, mood = '', length = 0] = key.split(':')
  const bpm = moods.find(({ id }) => id === mood)?.bpm ?? 0
  const bars = (+length * bpm) / 240 // with four beats each
  const skip = ((bars > 35 ? 8 : 4) * 240) / bpm
  return bars && +length + skip <= longest ? { key: musicKey(mood, +length + skip), skip } : { key, skip: 0 }
}
export const heardLength = 30 // for previews of moods, since each length is a separate file
// Music that the user keeps in this length needs a key of its own.
export const keptKey = (key: string) => (key.endsWith(`:${heardLength}`) ? `${key}.0` : key)

function saved(entry: SoundEntry): Sound {
  const { key, title, about, tags, seconds, hit, created_at } = entry
  // For generated sounds, the description is shown separately, so the row shows the date.
  return {
    key,
    kind: entry.kind as Kind,
    title,
    about: entry.source === 'own' ? '가져온 파일' : '',
    more: about === title ? '' : about,
    tags,
    seconds: seconds ?? 0,
    hit: hit ?? 0,
    bpm: 0,
    made: created_at,
    own: true,
    kept: false,
  }
}

// Generated music that films get in the length that they need.
export const isMood = ({ kind, own, kept }: Sound) => kind === 'bgm' && !own && !kept

// Music with other lengths has no rows. `lengths` contains its keys, which are sufficient, and `names` what the user
// calls it.
export function allSounds(list: SoundList, lengths: string[], names: Record<string, string> = {}): Sound[] {
  const effects = list.sfx.map((row): Sound => ({
    ...row,
    kind: 'sfx',
    more: '',
    bpm: 0,
    made: 0,
    own: false,
    kept: false,
  }))
  const music = (key: string, kept: boolean): Sound[] => {
    const [, id, seconds] = key.split(':')
    return list.moods
      .filter(mood => mood.id === id)
      .map(mood => {
        const [about, more] = sentences(mood.about)
        return {
          key,
          kind: 'bgm',
          title: (kept && names[key]) || mood.title,
          about,
          more,
          tags: mood.tags,
          seconds: Number(seconds),
          hit: 0,
          bpm: mood.bpm,
          made: 0,
          own: false,
          kept,
        }
      })
  }
  const moods = list.moods.flatMap(mood => music(musicKey(mood.id, heardLength), false))
  const others = lengths.flatMap(key => music(key, true))
  return [...list.saved.map(saved), ...others, ...effects, ...moods]
}

export function find(sounds: Sound[], words: string): Sound[] {
  const wanted = words.normalize('NFC').toLowerCase().split(/\s+/).filter(Boolean)
  if (!wanted.length) return sounds
  return sounds.filter(sound => {
    const text = [sound.title, sound.about, sound.more, ...sound.tags, kindNames[sound.kind]]
      .join(' ')
      .normalize('NFC')
      .toLowerCase()
    return wanted.every(word => text.includes(word))
  })
}

// ---- Time scales. Effects are aligned at their hits, and everything else at its start.

export interface Scale {
  from: number
  to: number
  marks: { at: number; text: string; strong?: boolean }[]
}
export const hitScale: Scale = {
  from: -2,
  to: 3.4,
  marks: [
    { at: -1, text: '−1초' },
    { at: 0, text: '맞는 순간', strong: true },
    ...[1, 2, 3].map(at => ({ at, text: `${at}초` })),
  ],
}

// Sounds longer than three minutes are cut off, or the others would be too small to see.
export function scaleOf(sounds: Sound[]): Scale {
  if (sounds.every(sound => sound.kind === 'sfx')) return hitScale
  const longest = Math.max(0, ...sounds.map(sound => sound.seconds))
  const to = [12, 60, 120, 180].find(most => longest <= most * 1.05) ?? 180
  const marks = Array.from({ length: 6 }, (_, index) => (index * to) / 6)
  return { from: 0, to, marks: marks.map(at => ({ at, text: at < 60 ? `${at}초` : clock(at) })) }
}
export const percent = (scale: Scale, seconds: number) => (seconds / (scale.to - scale.from)) * 100
export const placeOf = (scale: Scale, sound: Sound) => percent(scale, (scale.from < 0 ? -sound.hit : 0) - scale.from)

const two = (value: number) => `${value}`.padStart(2, '0')
export const clock = (seconds: number) => `${Math.floor(seconds / 60)}:${two(Math.floor(seconds % 60))}`
// Returns "0.90초", "7.4초", "30초" or "1:35".
export function lengthText({ seconds, kind }: Sound): string {
  if (seconds >= 59.95) return clock(Math.round(seconds))
  return `${seconds.toFixed(kind === 'sfx' && seconds < 10 ? 2 : seconds < 10 || (kind === 'bgm' && Math.round(seconds * 10) % 10) ? 1 : 0)}초`
}

// ---- Rows

export interface Group {
  title: string
  sounds: Sound[]
  jobs?: Job[]
  count?: number // how many there are on the group's own page
  link?: string
  column?: string
  scale: Scale
}
// Something that is being added to the library, or that failed.
export interface Job {
  id: number
  kind: Kind
  title: string
  about: string // shown while it is running
  failed: string // the reason if it failed
  since: number
  fault: Refusal | null
  again?: () => void
}

export type Line = { height: number; group: Group; id: string } & (
  { is: 'head' } | { is: 'job'; job: Job } | { is: 'sound'; sound: Sound }
)
export const rowHeight = 56
const headHeight = 48

export const linesOf = (groups: Group[]): Line[] =>
  groups.flatMap((group): Line[] => [
    { is: 'head', height: headHeight, group, id: `head ${group.title}` },
    ...(group.jobs ?? []).map((job): Line => ({ is: 'job', height: rowHeight, job, group, id: `job ${job.id}` })),
    ...group.sounds.map((sound): Line => ({
      is: 'sound',
      height: rowHeight,
      sound,
      group,
      id: `${group.title} ${sound.key}`,
    })),
  ])
