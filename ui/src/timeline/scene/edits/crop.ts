// Reduces the film to the chosen range. This also cuts locked clips: locks only prevent accidental edits.
import type { Edit, Marker, Scene } from '../scene'
import { split } from './cut'
import { shifted } from './shift'

export const cropToRange: Edit = scene => {
  if (!scene.range) return scene
  const [from, to] = scene.range
  const all = ({ tracks }: Scene) => tracks.map(({ id }) => id)
  const cut = [to, from].reduce((scene, at) => split(all(scene), at, true)(scene), scene)
  const marks = (marks: Marker[]) =>
    marks.filter(({ frame }) => frame >= from && frame < to).map(mark => ({ ...mark, frame: mark.frame - from }))
  return {
    ...cut,
    range: null,
    total_frames: to - from,
    ...(scene.markers && { markers: marks(scene.markers) }),
    screens: scene.screens
      .filter(screen => screen.end_frame > from && screen.start_frame < to)
      .map(screen => ({
        ...screen,
        start_frame: Math.max(0, screen.start_frame - from),
        end_frame: Math.min(to, screen.end_frame) - from,
      })),
    tracks: cut.tracks
      .filter(clip => clip.start_frame >= from && clip.end_frame <= to)
      .map(clip => shifted(clip, -from)),
  }
}
