// The sections of a film, as named in the storyboard, and the clips that belong to each. They hold clips together in
// films that consist of modules, which have no main lane.
import { isSound, together } from '../clips'
import { heldIn } from '../locks'
import type { Clip, Scene, Screen } from '../scene'
import { closing, marksMoved, shortened } from './closing'
import { filmLane, goesOn } from './ripple'
import { shifted } from './shift'

// Returns the section that a clip names, or the one it is in. Clips much longer than their section belong to the whole
// film.
function sectionOf({ screens }: Scene, clip: Clip): Screen | undefined {
  const own = screens.find(({ id }) => id === clip.screen_id)
  if (own || goesOn(clip)) return own
  const middle = (clip.start_frame + clip.end_frame) / 2
  const found = screens.find(({ start_frame, end_frame }) => start_frame <= middle && middle < end_frame)
  const long = (one: { start_frame: number; end_frame: number }) => one.end_frame - one.start_frame
  return found && long(clip) <= 1.5 * long(found) ? found : undefined
}

export const clipsIn = (scene: Scene, section: Screen | undefined): Clip[] =>
  section ? scene.tracks.filter(clip => sectionOf(scene, clip)?.id === section.id) : []
export const inSameSection = (scene: Scene, clip: Clip): Clip[] => clipsIn(scene, sectionOf(scene, clip))

// Removes sections without clips, together with their time. `before` is the scene with all clips.
export function closeSections(before: Scene, left: Scene): Scene {
  // Linked clips are in the section of their picture.
  const sections = new Map(
    together(before.tracks).flatMap(clips => {
      const section = sectionOf(before, clips.find(clip => !isSound(clip)) ?? clips[0]!)
      return clips.map(({ id }) => [id, section] as const)
    }),
  )
  const isHeld = heldIn(before)
  // In films with a main lane, a section only counts as filled by clips that name it.
  const film = filmLane(before)
  const stands = ({ id, screen_id }: Clip) => (film && !screen_id ? undefined : sections.get(id))
  const had = new Set(before.tracks.map(stands))
  const kept = new Set(left.tracks.map(({ id }) => sections.get(id)))
  const gone = before.screens.filter(section => had.has(section) && !kept.has(section))
  if (gone.length === before.screens.length) return left
  return gone.reduceRight((scene, { start_frame: from, end_frame }) => {
    // The clips of the next section may begin before it does.
    const isLater = ({ id }: Clip) => (sections.get(id)?.start_frame ?? 0) > from
    const to = Math.max(from, Math.min(end_frame, ...scene.tracks.filter(isLater).map(clip => clip.start_frame)))
    const next = new Map<Clip, Clip | null>()
    for (const clips of together(scene.tracks.filter(clip => !isHeld(clip)))) {
      const section = sections.get(clips[0]!.id)
      if (section && section.start_frame < from) continue
      const are = section
        ? clips.map(clip => shifted(clip, from - to))
        : clips.every(isSound)
          ? clips
          : shortened(clips, [[from, to]], scene.fps)
      are.forEach((clip, index) => next.set(clips[index]!, clip))
    }
    const tracks = scene.tracks.flatMap(clip => (next.has(clip) ? (next.get(clip) ?? []) : clip))
    return { ...scene, ...marksMoved(scene, closing([[from, to]])), tracks }
  }, left)
}
