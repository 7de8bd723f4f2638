// The length of the film. It ends with its last clip, unless somebody has made it longer.
import { captionsFollow } from '../../captions/follow'
import { maxFrames } from '../limits'
import type { Scene } from '../scene'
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
function fitted(before: Scene, after: Scene): Scene {
  if (after.tracks === before.tracks || after.total_frames !== before.total_frames) return after
  const [was, is] = [endOf(before), endOf(after)]
  if (!is) return { ...after, total_frames: emptyLength(after) }
  const follows = was ? was >= before.total_frames : before.total_frames === emptyLength(before)
  const total_frames = Math.min(maxFrames, follows ? is : Math.max(is, before.total_frames))
  return total_frames === after.total_frames ? after : { ...after, total_frames }
}
export const setLength =
  (frames?: number) =>
  (scene: Scene): Scene => ({
    ...scene,
    total_frames: Math.max(1, Math.min(maxFrames, Math.round(frames ?? (endOf(scene) || scene.total_frames)))),
  })
