// The length of the film. It ends with its last clip, unless somebody has set another length.
import { captionsFollow } from '../../captions/follow'
import { maxFrames } from '../limits'
import type { Clip, Scene } from '../scene'
import { followSpeech } from './ducking'
import { namesFollow } from './layers'
import { withRoom } from './room'
import { keptTransitions } from './transitions'

// The length of a film without clips.
export const emptyLength = ({ fps }: Pick<Scene, 'fps'>): number => Math.round(9 * fps)
export const endOf = ({ tracks }: Scene): number => tracks.reduce((end, clip) => Math.max(end, clip.end_frame), 0)

// Agents may set fractions of frames. Versions with such a length would be missing from the list.
export const wholeLength = (scene: Scene): Scene => {
  const total_frames = Math.max(1, Math.min(maxFrames, Math.round(scene.total_frames)))
  return total_frames === scene.total_frames ? scene : { ...scene, total_frames }
}
// A range that would lie behind the film's end is given up.
const rangeWithin = (scene: Scene): Scene => {
  const { range, total_frames: end } = scene
  return !range || range[1] <= end ? scene : { ...scene, range: range[0] < end ? [range[0], end] : null }
}

// Makes the adjustments that follow every edit. If the edit itself set the film's length, that is kept.
export const settled = (before: Scene, after: Scene): Scene =>
  after === before
    ? after
    : rangeWithin(
        wholeLength(
          [captionsFollow, withRoom, keptTransitions, namesFollow, followSpeech, fitted].reduce(
            (after, adjusted) => adjusted(before, after),
            after,
          ),
        ),
      )
// A film is as long as its clips, unless somebody has set its length. Then only clips that newly reach over its end make it
// longer.
export function fitted(before: Scene, after: Scene): Scene {
  if (after.tracks === before.tracks || after.total_frames !== before.total_frames) return after
  const [was, is, set] = [endOf(before), endOf(after), before.total_frames]
  if (!is) return { ...after, total_frames: emptyLength(after) }
  const isSet = set !== (was || emptyLength(before))
  const over = before.tracks.filter(clip => clip.end_frame > set)
  // Clips that were split still end where they did.
  const isOver = ({ id, end_frame: end }: Clip) => over.some(clip => clip.id === id || clip.end_frame === end)
  const ends = after.tracks.map(clip => (isSet && isOver(clip) ? 0 : clip.end_frame))
  const total_frames = Math.min(maxFrames, isSet ? Math.max(set, ...ends) : is)
  return total_frames === after.total_frames ? after : { ...after, total_frames }
}
export const setLength =
  (frames?: number) =>
  (scene: Scene): Scene => ({
    ...scene,
    total_frames: Math.max(1, Math.min(maxFrames, Math.round(frames ?? (endOf(scene) || scene.total_frames)))),
  })
