// The speed of clips: constant, along a curve, backwards or frozen.
import { playingTime } from '../../../frames/player/source'
import { linkedWith, newId } from '../clips'
import { laneKey } from '../lanes'
import type { Clip, Edit, MediaParams, Scene } from '../scene'
import { onto, split } from './cut'
import { stretched } from './keys'
import { placeClips } from './place'
import { closeUp, leadingLane, musicFollows, openUp } from './ripple'
import { hasSource, spanOf } from './source'

type Ramp = [place: number, speed: number][]
export const ramps: Record<string, { name: string; points: Ramp }> = {
  montage: {
    name: '몽타주',
    points: [
      [0, 1],
      [0.25, 3],
      [0.5, 0.6],
      [0.75, 3],
      [1, 1],
    ],
  },
  hero: {
    name: '히어로',
    points: [
      [0, 2.5],
      [0.35, 2.5],
      [0.5, 0.4],
      [0.65, 0.4],
      [0.8, 2.5],
      [1, 2.5],
    ],
  },
  bullet: {
    name: '불릿',
    points: [
      [0, 1],
      [0.4, 0.25],
      [0.6, 0.25],
      [1, 3],
    ],
  },
  jump_cut: {
    name: '점프 컷',
    points: [
      [0, 1],
      [0.4, 1],
      [0.45, 6],
      [0.55, 6],
      [0.6, 1],
      [1, 1],
    ],
  },
  speed_up: {
    name: '서서히 빠르게',
    points: [
      [0, 0.5],
      [1, 3],
    ],
  },
  slow_down: {
    name: '서서히 느리게',
    points: [
      [0, 3],
      [1, 0.5],
    ],
  },
}

// Changes only the members that are given. The played part of the source stays the same, so the clip becomes longer or
// shorter.
export interface Speed {
  speed?: number // replaces a curve
  ramp?: Ramp | null
  reverse?: boolean
}
export const heldSpeed = (speed: number) => Math.max(0.25, Math.min(4, speed))
function sped(clip: Clip, fps: number, { speed, ramp, reverse }: Speed): Clip {
  const params: MediaParams = { ...(clip.params as MediaParams) }
  if (speed !== undefined || ramp !== undefined) delete params.ramp
  if (speed !== undefined) params.speed = heldSpeed(speed)
  if (ramp) params.ramp = ramp
  if (reverse !== undefined) params.reverse = reverse
  const source_span = spanOf(clip, fps)
  const length = Math.max(1, Math.round(playingTime(source_span, params) * fps))
  const by = length / (clip.end_frame - clip.start_frame)
  return {
    ...clip,
    params,
    source_span,
    end_frame: clip.start_frame + length,
    keyframes: by === 1 ? clip.keyframes : stretched(clip.keyframes, clip.start_frame, by),
  }
}

export const setSpeed =
  (ids: readonly string[], speed: Speed): Edit =>
  scene => {
    const wanted = new Set(linkedWith(scene, ids))
    const clips = scene.tracks
      .filter(clip => wanted.has(clip.id) && !clip.locked && hasSource(clip))
      .sort((a, b) => b.start_frame - a.start_frame)
    const groups = new Map<string, Set<string>>()
    for (const { id, link_id = id } of clips) groups.set(link_id, (groups.get(link_id) ?? new Set()).add(id))
    // Begins with the last clip, so that each longer clip pushes the following ones back only once.
    return [...groups.values()].reduce((scene, group) => {
      const own = scene.tracks.filter(({ id }) => group.has(id))
      const next = new Map(own.map(clip => [clip.id, sped(clip, scene.fps, speed)]))
      // Clips that become longer push the following ones back only as far as necessary.
      const behind = (clip: Clip) =>
        scene.tracks.filter(other => laneKey(other) === laneKey(clip) && other.start_frame >= clip.end_frame)
      const by = Math.max(
        ...own.map(clip => next.get(clip.id)!.end_frame - Math.min(...behind(clip).map(other => other.start_frame))),
      )
      const end = Math.min(...own.map(clip => clip.end_frame))
      const { tracks, ...rest } = by > 0 ? openUp(scene, leadingLane(own), end, by, group) : scene
      const after = { ...rest, tracks: tracks.map(clip => next.get(clip.id) ?? clip) }
      const lead = own.find(clip => laneKey(clip) === leadingLane(own))!
      const touched = behind(lead).some(other => other.start_frame === lead.end_frame)
      return touched ? pulled(after, next.get(lead.id)!, lead.end_frame) : after
    }, scene)
  }
// Pulls the following clips to one that has become shorter, or slower and faster again would leave a gap. If one of them
// is locked, all stay where they are.
function pulled(scene: Scene, clip: Clip, end: number): Scene {
  if (clip.end_frame >= end) return scene
  const stays = onto('end', clip.start_frame, clip.end_frame, scene.fps)
  try {
    return musicFollows(scene, closeUp(scene, laneKey(clip), [[clip.end_frame, end]], stays))
  } catch {
    return scene
  }
}

// Freezes the picture at a frame for a while and pushes the following clips back.
export const freeze =
  (id: string, frame: number, length?: number): Edit =>
  scene => {
    const clip = scene.tracks.find(clip => clip.id === id)
    if (!clip || clip.locked || clip.kind !== 'media' || frame < clip.start_frame || frame >= clip.end_frame)
      return scene
    const cut = split([id], frame)(scene)
    const behind = cut.tracks.find(one => one.start_frame === frame && laneKey(one) === laneKey(clip))!
    const { speed: _, ramp: __, reverse, ...params } = behind.params as MediaParams
    const { link_id: ___, fade_out: ____, transition_in: _____, source_span, ...rest } = behind
    const at = (behind.source_offset ?? 0) + (reverse ? (source_span ?? 0) : 0)
    const still: Clip = {
      ...rest,
      id: newId('media'),
      keyframes: [],
      end_frame: frame + Math.max(1, Math.round(length ?? 2 * scene.fps)),
      params: { ...params, freeze: at },
    }
    return placeClips([still], 'insert')(cut)
  }
