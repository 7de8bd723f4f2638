// The lanes in which clips are seen: one for each layer that has any, captions above, then pictures, then sounds.
import { isLogo } from '../../brand/logo'
import { isCaption, isSound } from './clips'
import type { Clip, Scene, SoundNote } from './scene'

export type LaneKind = 'caption' | 'picture' | 'sound'
export interface Lane {
  id: string // "C1", "V2", "A1", as the user and agents call it
  kind: LaneKind
  layer: number
  name: string
  media: boolean // it carries films or pictures, and shows them
  clips: readonly Clip[] // by time
}

export const laneKind = (clip: Clip): LaneKind => (isSound(clip) ? 'sound' : isCaption(clip) ? 'caption' : 'picture')
// What the film is cut from; a brand's logo and blurred grounds only come along.
export const isFilm = (clip: Clip) => clip.kind === 'media' && !clip.params.ground && !isLogo(clip)
// Clips in one lane, however it is called.
export const laneKey = (clip: Clip) => `${laneKind(clip)} ${clip.layer}`

const letters = { caption: 'C', picture: 'V', sound: 'A' } as const
const byTime = (a: Clip, b: Clip) => a.start_frame - b.start_frame

const roleNames: Record<SoundNote['role'], string> = { voice: '말소리', bgm: '음악', sfx: '효과음' }
// Only music lasts so long.
export const isLong = ({ source_span = 0 }: Pick<Clip, 'source_span'>) => source_span >= 15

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
        : // What is all of a kind is called so.
          clips.every(({ module_id, label }) => module_id === clips[0]!.module_id && label === clips[0]!.label)
          ? clips[0]!.label
          : '모듈'
}

// Scenes of models lay clips over one another on one layer: there each gets a lane, the upper one for what lies above.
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

// From the top of the window to its end. The lowest picture is V1, the highest sound A1.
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
