// The lanes that show the clips, one for each layer in use: captions at the top, then pictures, then sounds.
import { isLogo } from '../../brand/logo'
import { laneKey, laneKind, type LaneKind } from './clips'
import type { Clip, Scene, SoundNote } from './scene'

export { laneKey, laneKind, type LaneKind }
export interface Lane {
  id: string // "C1", "V2" or "A1", as users and agents call it
  kind: LaneKind
  layer: number
  name: string
  media: boolean // has films or pictures, whose pictures it shows
  clips: readonly Clip[] // sorted by time
}

// Films and pictures that the user put there, as opposed to logos and blurred backgrounds.
export const isFilm = (clip: Clip) => clip.kind === 'media' && !clip.params.ground && !isLogo(clip)

const letters = { caption: 'C', picture: 'V', sound: 'A' } as const
const byTime = (a: Clip, b: Clip) => a.start_frame - b.start_frame

const roleNames: Record<SoundNote['role'], string> = { voice: '말소리', bgm: '음악', sfx: '효과음' }
// Only music and speech are this long, not sound effects.
export const isLong = ({ source_span = 0 }: Pick<Clip, 'source_span'>) => source_span >= 15
// Long sounds that nobody has classified and that belong to no film are music too.
export const isMusic = (clip: Clip) =>
  clip.kind === 'audio' && (clip.sound ? clip.sound.role === 'bgm' : !clip.link_id && isLong(clip))

function usualName(kind: LaneKind, clips: readonly Clip[]): string {
  const all = (kind: Clip['kind']) => clips.every(clip => clip.kind === kind)
  if (kind === 'caption') return '자막'
  const role = clips[0]!.sound?.role
  if (kind === 'sound' && role && clips.every(({ sound }) => sound?.role === role)) return roleNames[role]
  if (kind === 'sound')
    return clips.some(clip => clip.link_id) ? '영상 소리' : clips.some(clip => isLong(clip)) ? '음악' : '소리'
  return clips.some(clip => clip.kind === 'media')
    ? '영상'
    : all('camera')
      ? '카메라'
      : all('transition')
        ? '전환'
        : // If all clips are the same, the lane is named after them.
          clips.every(({ module_id, label }) => module_id === clips[0]!.module_id && label === clips[0]!.label)
          ? clips[0]!.label
          : '모듈'
}

// Models sometimes put overlapping clips on one layer. They are shown in separate lanes, the topmost clip in the upper
// one.
function apart(clips: readonly Clip[]): Clip[][] {
  const inTime = [...clips].sort(byTime)
  if (inTime.every((clip, at) => !at || inTime[at - 1]!.end_frame <= clip.start_frame)) return [inTime]
  const lanes: Clip[][] = []
  for (const clip of clips) {
    const free = lanes.findIndex((lane, at) =>
      lanes
        .slice(at)
        .every(lane => lane.every(other => other.end_frame <= clip.start_frame || other.start_frame >= clip.end_frame)),
    )
    if (free < 0) lanes.push([clip])
    else lanes[free]!.push(clip)
  }
  return lanes.map(lane => lane.sort(byTime))
}

// Returns the lanes from top to bottom. V1 is the lowest lane with pictures, A1 the highest one with sound.
export function lanesOf({ tracks, lane_names }: Pick<Scene, 'tracks' | 'lane_names'>): Lane[] {
  const groups = new Map<string, Clip[]>()
  for (const clip of tracks) {
    const key = laneKey(clip)
    const group = groups.get(key)
    if (group) group.push(clip)
    else groups.set(key, [clip])
  }
  const of = (kind: LaneKind): Lane[] =>
    [...groups.values()]
      .filter(clips => laneKind(clips[0]!) === kind)
      .sort((a, b) => a[0]!.layer - b[0]!.layer)
      .flatMap(clips => apart(clips))
      .map((clips, at) => {
        const id = `${letters[kind]}${at + 1}`
        const name = lane_names?.[id] || usualName(kind, clips)
        return { id, kind, layer: clips[0]!.layer, name, media: clips.some(clip => clip.kind === 'media'), clips }
      })
  return [...of('caption').reverse(), ...of('picture').reverse(), ...of('sound')]
}
