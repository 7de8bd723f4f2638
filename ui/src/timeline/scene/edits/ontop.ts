// Puts pictures above others.
import { isLogo } from '../../../brand/logo'
import { isSound, laneKind, lastOf, overlap, startOf } from '../clips'
import { isFilm } from '../lanes'
import type { Clip, Scene } from '../scene'

// Returns the clips above everything that is seen with them, in a lane that they only share with other films and pictures.
// Where nothing else is seen, they stay on their own layer.
export function onTop({ tracks }: Scene, clips: readonly Clip[]): readonly Clip[] {
  const [from, to] = [startOf(clips), lastOf(clips)]
  const others = tracks.filter(clip => laneKind(clip) === 'picture' && clip.kind !== 'camera' && !isLogo(clip))
  const isSeen = (clip: Clip) => clip.start_frame < to && clip.end_frame > from
  if (!others.some(isSeen)) return clips
  const isFixed = (clip: Clip) => isSeen(clip) || !isFilm(clip) || clip.screen_id
  const layer = 1 + Math.max(...others.filter(isFixed).map(({ layer }) => layer))
  return clips.map(clip => (isSound(clip) || clip.layer > layer ? clip : { ...clip, layer }))
}

// The clips of a template are a finished picture, in which new ones would be covered.
export const seenIn = (scene: Scene, clips: readonly Clip[]): readonly Clip[] =>
  clips.length && scene.tracks.some(({ screen_id }) => screen_id) ? onTop(scene, clips) : clips

// Returns a title or another module above the films that would cover it.
export function overFilms(scene: Scene, clip: Clip): Clip {
  const films = scene.tracks.filter(other => isFilm(other) && overlap(other, clip) > 0)
  const layer = Math.max(clip.layer, ...films.map(({ layer }) => layer + 1))
  return layer === clip.layer ? clip : { ...clip, layer }
}
