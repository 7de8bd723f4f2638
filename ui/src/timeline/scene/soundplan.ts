// Describes the sound of a scene for the sound engine and for exports. All times are in seconds.
import { keyedAt } from '../../frames/player/transform'
import { playedIn, playingTime } from '../../frames/player/source'
import type { EditorMediaEntry } from '../../native/commands'
import type { Clip, MediaParams, Scene } from './scene'

export interface AudioClip {
  media_id: string
  at: number
  source_in: number
  source_len: number
  speed: number
  volume: number
  fade_in: number
  fade_out: number
  gain: [time: number, factor: number][]
  reverse: boolean
  seam: boolean // a piece of a clip whose speed changes
}
export interface Voice {
  media_id: string
  stamp: string
  at: number
  end: number
  volume: number
  fade_in: number
  fade_out: number
  gain: [time: number, factor: number][]
  source_in: number
  reverse: boolean
  warp: string | null
  offset: number
}
export interface Plan {
  voices: Voice[]
  warps: Record<string, AudioClip[]> // sounds with changed speeds, by a key made from all that they depend on
}

const round = (value: number) => Math.round(value * 1e6) / 1e6

// Approximates the curve between volume keys by straight pieces of a twentieth of a second.
function gainOf({ keyframes, start_frame, end_frame }: Clip, fps: number): [number, number][] {
  const keys = keyframes.filter(key => key.prop === 'volume').sort((a, b) => a.frame - b.frame)
  if (!keys.length) return []
  const frames = new Set([start_frame, end_frame])
  const step = Math.max(1, Math.round(fps / 20))
  keys.forEach((key, at) => {
    frames.add(key.frame)
    const next = keys[at + 1]
    if (next && next.value !== key.value) for (let f = key.frame + step; f < next.frame; f += step) frames.add(f)
  })
  return [...frames]
    .filter(frame => frame >= start_frame && frame <= end_frame)
    .sort((a, b) => a - b)
    .map(frame => [round((frame - start_frame) / fps), round(keyedAt(keys, frame))])
}

// Returns the part of the source that a clip plays. If its speed changes, it is split into many pieces that last equally
// long, so that each begins together with its picture, however slow or fast it is.
function played(clip: Clip, span: number): AudioClip[] {
  const { media_id, speed = 1, ramp, reverse = false } = clip.params as MediaParams
  const from = clip.source_offset ?? 0
  const piece = { media_id, volume: 1, fade_in: 0, fade_out: 0, gain: [], reverse }
  if (!ramp?.length) return [{ ...piece, at: 0, source_in: from, source_len: span, speed, seam: false }]
  const length = playingTime(span, { ramp })
  // Of a shorter piece in slow motion, almost nothing would be left to hear.
  const count = Math.max(1, Math.min(256, Math.floor(length * 8)))
  const time = length / count
  return Array.from({ length: count }, (_, index) => {
    const [first, last] = [index, index + 1].map(at => playedIn(span, { ramp }, at * time)) as [number, number]
    return {
      ...piece,
      at: round(index * time),
      source_in: round(reverse ? from + span - last : from + first),
      source_len: round(last - first),
      speed: round((last - first) / time),
      seam: true,
    }
  })
}

const isPlain = ({ speed = 1, ramp }: Partial<MediaParams>) => speed === 1 && !ramp?.length

export function soundPlan(scene: Scene, mediaOf: (clip: Clip) => EditorMediaEntry | undefined): Plan {
  const warps: Plan['warps'] = {}
  const sounds = scene.tracks.filter(clip => clip.kind === 'audio')
  const solo = sounds.some(clip => clip.solo)
  const voices = sounds.flatMap((clip): Voice[] => {
    const media = mediaOf(clip)
    if (clip.muted || (solo && !clip.solo) || !media?.has_audio || media.missing) return []
    const params = clip.params as MediaParams
    const { source_offset: from = 0, start_frame, end_frame } = clip
    const length = (end_frame - start_frame) / scene.fps
    const span = clip.source_span ?? length
    let warp: string | null = null
    if (!isPlain(params)) {
      const clips = played(clip, span)
      warp = JSON.stringify([media.id, from, span, params.speed, params.ramp, !!params.reverse])
      warps[warp] = clips
    }
    return [
      {
        media_id: media.id,
        stamp: media.path,
        at: start_frame / scene.fps,
        end: end_frame / scene.fps,
        volume: params.volume ?? 1,
        fade_in: (clip.fade_in ?? 0) / scene.fps,
        fade_out: (clip.fade_out ?? 0) / scene.fps,
        gain: gainOf(clip, scene.fps),
        source_in: params.reverse ? from + span : from, // clips that play backwards begin at the end
        reverse: !warp && !!params.reverse,
        warp,
        offset: 0,
      },
    ]
  })
  return { voices, warps }
}
