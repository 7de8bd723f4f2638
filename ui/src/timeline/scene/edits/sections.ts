// The sections of a film, as named in the storyboard, and the clips that belong to each.
import { isSound } from '../clips'
import type { Clip, Scene, Screen } from '../scene'
import { isEffect } from './story'

// Returns the section that a clip names, or the one it is in. Clips much longer than their section belong to the whole
// film.
export function sectionOf({ screens }: Scene, clip: Clip): Screen | undefined {
  const own = screens.find(({ id }) => id === clip.screen_id)
  if (own || (isSound(clip) && !clip.link_id && !isEffect(clip))) return own
  const middle = (clip.start_frame + clip.end_frame) / 2
  const found = screens.find(({ start_frame, end_frame }) => start_frame <= middle && middle < end_frame)
  const long = (one: { start_frame: number; end_frame: number }) => one.end_frame - one.start_frame
  return found && long(clip) <= 1.5 * long(found) ? found : undefined
}

export const clipsIn = (scene: Scene, section: Screen | undefined): Clip[] =>
  section ? scene.tracks.filter(clip => sectionOf(scene, clip)?.id === section.id) : []
export const inSameSection = (scene: Scene, clip: Clip): Clip[] => clipsIn(scene, sectionOf(scene, clip))
