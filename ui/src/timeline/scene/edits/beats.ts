// Moves cuts onto the beats of the music.
import { lanesOf } from '../lanes'
import type { Clip, Edit, MediaParams } from '../scene'
import { rippleReach, rollAll, trim } from './cut'
import { musicReaches } from './music'
import type { LengthOf } from './source'

export interface Beats {
  bpm: number
  offset: number // seconds into the music of the first beat of a bar
  sure: number // certainty, from 0 to 1
}

// Returns the frames of the scene with a beat of the clip's music. Every fourth beat begins a bar.
export function beatsIn(clip: Clip, { bpm, offset }: Beats, fps: number): { frame: number; bar: boolean }[] {
  const { speed = 1, ramp, reverse } = clip.params as MediaParams
  if (ramp?.length || reverse) return []
  const from = clip.source_offset ?? 0
  const length = ((clip.end_frame - clip.start_frame) / fps) * speed
  const first = Math.ceil(((from - offset) * bpm) / 60 - 1e-6)
  const last = Math.floor(((from + length - offset) * bpm) / 60 + 1e-6)
  return Array.from({ length: Math.max(0, last - first + 1) }, (_, at) => {
    const beat = first + at
    const seconds = (offset + (beat * 60) / bpm - from) / speed
    return { frame: Math.round(clip.start_frame + seconds * fps), bar: beat % 4 === 0 }
  })
}

// Returns every second beat, for example, counted from the beginning of a bar.
export function everyBeat(beats: readonly { frame: number; bar: boolean }[], every: number): number[] {
  const bar = beats.findIndex(({ bar }) => bar)
  return beats.filter((_, at) => (((at - bar) % every) + every) % every === 0).map(({ frame }) => frame)
}

// Moves each cut between films and pictures onto the beat nearest to where it is. Where the sources don't reach that far, what
// follows moves instead, but the film stays about as long as it was. Cuts before or after the music stay.
export const cutToBeats =
  (beats: readonly number[], lengthOf: LengthOf): Edit =>
  scene => {
    const lane = lanesOf(scene).findLast(({ media }) => media)
    if (!lane || !beats.length) return scene
    const [first, last] = [beats[0]!, beats.at(-1)!]
    const near = (last - first) / Math.max(1, beats.length - 1) / 2
    return lane.clips.slice(0, -1).reduce((scene, { id, end_frame: wanted }, at) => {
      const clip = scene.tracks.find(clip => clip.id === id)!
      const next = scene.tracks.find(other => other.id === lane.clips[at + 1]!.id)!
      if (next.start_frame !== clip.end_frame || wanted < first - near || wanted > last + near) return scene
      const nearest = (beats: readonly number[]) =>
        beats.reduce((best, beat) => (Math.abs(beat - wanted) < Math.abs(best - wanted) ? beat : best))
      const rolled = rollAll(scene, clip.end_frame, nearest(beats) - clip.end_frame, lengthOf)
      if (rolled) return rolled
      const [least, most] = rippleReach(scene, id, 'end', lengthOf)
      const ends = beats.filter(beat => beat >= clip.end_frame + least && beat <= clip.end_frame + most)
      if (!ends.length) return scene
      const cut = trim(id, { edge: 'end', by: nearest(ends) - clip.end_frame, ripple: true }, lengthOf)(scene)
      return musicReaches(scene, cut, lengthOf) // a later cut gives back what this one takes from the music
    }, scene)
  }
