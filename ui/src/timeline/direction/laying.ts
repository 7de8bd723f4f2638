// Turns sounds from the library into clips. The loudest moment of an effect is placed at the given frame; everything
// else begins there.
import type { EditorMediaEntry } from '../../native/commands'
import { usualVolume } from '../../sound/sounds'
import { overlap } from '../scene/clips'
import { newClip } from '../scene/edits/media'
import { heldIn } from '../scene/locks'
import type { Clip, Edit, Scene, SoundNote } from '../scene/scene'

export type Role = SoundNote['role']

// A sound in the project's files.
export interface Found {
  media: EditorMediaEntry
  key: string
  title: string
  hit: number // seconds to its loudest moment
}
export interface LayingSpot {
  role: Role
  at: number // in frames
  skip?: number // seconds to skip at its start
  volume?: number
  fade_in?: number // in seconds
  fade_out?: number
  offset_ms?: number // later than `at`
  trigger?: string
  cue?: string
  laid?: boolean
}

// Effects and music end with the film, but speech is always played to its end.
export function soundClip(
  found: Found,
  spot: LayingSpot,
  { fps, total_frames }: Pick<Scene, 'fps' | 'total_frames'>,
): Clip {
  const { role, at, skip = 0, volume = usualVolume[role], offset_ms = 0, trigger, cue, laid } = spot
  const lead = role === 'sfx' ? found.hit * fps : 0
  const exact = at + (offset_ms / 1000) * fps - lead
  // A fraction of a frame may only be cut off while the sound is still getting louder.
  const start = Math.max(0, lead < 2 ? Math.round(exact) : Math.ceil(exact - 1e-6))
  const from = skip + (lead < 2 && start > 0 ? 0 : Math.max(0, start - exact) / fps)
  const whole = Math.max(1, Math.floor((found.media.duration - from) * fps + 1e-3))
  const end = role === 'voice' ? start + whole : Math.max(start + 1, Math.min(start + whole, total_frames))
  const isCut = role === 'bgm' && end - start < whole - fps / 2
  const fades = { fade_in: spot.fade_in ?? 0, fade_out: spot.fade_out ?? (isCut ? 1.5 : 0) }
  return {
    ...newClip('audio', 'audio', found.title, start, end),
    params: { media_id: found.media.id, volume },
    source_offset: from,
    source_span: (end - start) / fps,
    ...(fades.fade_in && { fade_in: Math.round(fades.fade_in * fps) }),
    ...(fades.fade_out && { fade_out: Math.round(fades.fade_out * fps) }),
    sound: { role, key: found.key, ...(laid && { laid }), ...(trigger && { trigger }), ...(cue && { cue }) },
  }
}

// Puts each on the first free lane that only contains clips of the same kind.
export const addSounds =
  (clips: readonly Clip[]): Edit =>
  scene => {
    const lanes = new Map<number, Clip[]>()
    for (const clip of scene.tracks)
      if (clip.kind === 'audio') lanes.set(clip.layer, [...(lanes.get(clip.layer) ?? []), clip])
    const added = clips.map(clip => {
      const fits = (lane: readonly Clip[]) =>
        lane.every(other => other.sound?.role === clip.sound?.role && overlap(other, clip) <= 0)
      let layer = 0
      while (!fits(lanes.get(layer) ?? [])) layer++
      const next = { ...clip, layer }
      lanes.set(layer, [...(lanes.get(layer) ?? []), next])
      return next
    })
    return added.length ? { ...scene, tracks: [...scene.tracks, ...added] } : scene
  }

// Replaces clips of this kind that were added earlier. Locked ones are kept, and aren't added a second time.
export const relay =
  (role: Role, clips: readonly Clip[]): Edit =>
  scene => {
    const isOld = ({ sound }: Clip) => sound?.role === role && !!sound.laid
    const isHeld = heldIn(scene)
    const kept = scene.tracks.filter(clip => isOld(clip) && isHeld(clip))
    const isTaken = (clip: Clip) =>
      kept.some(old => (role === 'sfx' ? old.start_frame === clip.start_frame : overlap(old, clip) > 0))
    const tracks = scene.tracks.filter(clip => !isOld(clip) || isHeld(clip))
    const rest = tracks.length === scene.tracks.length ? scene : { ...scene, tracks }
    return addSounds(clips.filter(clip => !isTaken(clip)))(rest)
  }
