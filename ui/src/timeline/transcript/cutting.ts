// Cuts stretches of speech out of the film, together with the pictures that belong to it. Everything else continues
// across the cuts and ends earlier, so that music doesn't jump and captions stay on their words.
import { withoutCuts } from '../captions/clips'
import { isCaption, linkedWith } from '../scene/clips'
import { closing, joined, marksMoved, shortened } from '../scene/edits/closing'
import { split } from '../scene/edits/cut'
import { laneKey } from '../scene/lanes'
import type { Clip, Edit, Scene } from '../scene/scene'
import type { Stretch } from './words'

// The remaining parts take over the transition and fades of the parts that were cut off.
function inherited(tracks: readonly Clip[], gone: readonly Clip[]): Clip[] {
  const place = (clip: Clip, frame: number) => `${laneKey(clip)} ${clip.params.media_id} ${frame}`
  const behind = new Map(gone.map(clip => [place(clip, clip.end_frame), clip]))
  const before = new Map(gone.map(clip => [place(clip, clip.start_frame), clip]))
  return tracks.flatMap(clip => {
    if (gone.includes(clip)) return []
    const { transition_in, fade_in } = behind.get(place(clip, clip.start_frame)) ?? {}
    const { fade_out } = before.get(place(clip, clip.end_frame)) ?? {}
    if (!transition_in && !fade_in && !fade_out) return clip
    return {
      ...clip,
      ...(transition_in && { transition_in }),
      ...(fade_in && { fade_in }),
      ...(fade_out && { fade_out }),
    }
  })
}

function cutSpeech(scene: Scene, ids: readonly string[], stretches: readonly Stretch[]): Scene {
  const targets = new Set(linkedWith(scene, ids))
  let next = scene
  for (const [from, to] of [...stretches].reverse()) {
    next = split([...targets], to)(next)
    const known = new Set(next.tracks.map(({ id }) => id))
    next = split([...targets], from)(next)
    const gone = next.tracks.filter(
      clip =>
        !clip.locked &&
        (targets.has(clip.id) || !known.has(clip.id)) &&
        clip.start_frame >= from &&
        clip.end_frame <= to,
    )
    if (gone.length) next = { ...next, tracks: inherited(next.tracks, gone) }
  }
  return next
}

export const cutOut =
  (ids: readonly string[], wanted: readonly Stretch[]): Edit =>
  scene => {
    const speech = scene.tracks.filter(clip => ids.includes(clip.id) && !clip.locked)
    const stretches = joined(wanted).filter(([from, to]) =>
      speech.some(clip => clip.start_frame < to && clip.end_frame > from),
    )
    if (!stretches.length) return scene
    const at = closing(stretches)
    const cut = cutSpeech(scene, ids, stretches)
    const { range, total_frames } = scene
    return {
      ...cut,
      total_frames: Math.max(1, at(total_frames)),
      tracks: cut.tracks.flatMap(clip => {
        const rest = clip.locked ? clip : shortened(clip, stretches, scene.fps)
        if (!rest || rest === clip) return rest ?? []
        return (isCaption(clip) ? withoutCuts(clip, rest, stretches, at, scene.fps) : rest) ?? []
      }),
      ...marksMoved(scene, at),
      ...(range && { range: at(range[1]) > at(range[0]) ? ([at(range[0]), at(range[1])] as const) : null }),
    } as Scene
  }
