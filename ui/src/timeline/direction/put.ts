// Adds the film's music, or effects at its moments, as a single edit.
import { musicKey } from '../../sound/sounds'
import { isCaption, isSound, mapClips } from '../scene/clips'
import { duckMusic } from '../scene/edits/ducking'
import { endOf } from '../scene/edits/length'
import type { LengthOf } from '../scene/edits/source'
import { seenEnd } from '../scene/edits/story'
import type { Clip, Edit, Scene } from '../scene/scene'
import { relay, soundClip, type Found, type LayingSpot } from './laying'

export type Music = Partial<Pick<LayingSpot, 'skip' | 'volume' | 'fade_in' | 'fade_out'>> & {
  mood?: string
  key?: string // a certain sound from the library instead of a mood
}
export interface Effect extends Pick<LayingSpot, 'volume' | 'offset_ms' | 'trigger' | 'cue'> {
  key: string
  frame: number
}

// Built-in music is made for the film's length and has an ending.
export const keyOf = ({ mood = 'bright', key }: Music, { total_frames, fps }: Pick<Scene, 'total_frames' | 'fps'>) =>
  key ?? musicKey(mood, total_frames / fps)

// Returns the film with the length that it has without added music, which may have been longer.
export function withoutMusic(scene: Scene): Scene {
  const old = scene.tracks.find(({ sound, locked }) => sound?.role === 'bgm' && sound.laid && !locked)
  const rest = relay('bgm', [])(scene)
  const end = endOf(rest)
  return old && end ? { ...rest, total_frames: end + (old.sound!.tail ?? 0) } : rest
}
// The music is quieter during speech, and stays so when the speech is moved.
export const putMusic =
  (found: Found, { skip, volume, fade_in, fade_out }: Music): Edit =>
  before => {
    const scene = withoutMusic(before)
    const clip = soundClip(found, { role: 'bgm', at: 0, skip, laid: true, volume, fade_in, fade_out }, scene)
    const tail = Math.max(0, scene.total_frames - endOf(scene))
    return duckMusic([clip.id])(relay('bgm', [tail ? { ...clip, sound: { ...clip.sound!, tail } } : clip])(scene))
  }
// What is seen last stays until everything has been read, except films, which would show what was cut off.
export const putVoice =
  (clips: readonly Clip[], lengthOf: LengthOf): Edit =>
  scene => {
    const end = seenEnd(scene)
    const read = Math.max(end, ...clips.map(({ end_frame }) => end_frame))
    const stays = (clip: Clip) =>
      clip.end_frame === end && !isSound(clip) && !isCaption(clip) && !clip.locked && !lengthOf(clip)
    return relay('voice', clips)(mapClips(scene, clip => (stays(clip) ? { ...clip, end_frame: read } : clip)))
  }
export const putEffects =
  (found: ReadonlyMap<string, Found>, effects: readonly Effect[]): Edit =>
  scene =>
    relay(
      'sfx',
      effects.flatMap(({ key, frame, ...rest }) => {
        const sound = found.get(key)
        return sound ? [soundClip(sound, { role: 'sfx', at: frame, laid: true, ...rest }, scene)] : []
      }),
    )(scene)
