// Music goes on until the next song or the end of the film, as far as its file reaches.
import { isSound, mapClips } from '../clips'
import { laneKey } from '../lanes'
import type { Clip, Scene } from '../scene'
import { endedAt, isSong } from './closing'
import { fitted } from './length'
import { reach, withEnds, type LengthOf } from './source'
import { seenEnd, soundRuns } from './story'

// Songs are made up to a tenth of a second longer than their films (`musicKey`), which isn't music that could go on.
const rest = 0.1

// When an edit has made room behind a song that had none, the song gets longer. A song that ended with the film also gets
// shorter, if what is seen last was trimmed. If that was deleted, something else may come there.
export function musicReaches(before: Scene, after: Scene, lengthOf: LengthOf): Scene {
  if (after.tracks === before.tracks || after.fps !== before.fps) return after
  const olds = new Map(before.tracks.map(clip => [clip.id, clip]))
  const isSame = (clip: Clip) => {
    const old = olds.get(clip.id)
    return !!old && clip.end_frame - clip.start_frame === old.end_frame - old.start_frame
  }
  const songs = before.tracks.filter(isSong)
  const [end, newEnd] = [seenEnd(before), seenEnd(after)]
  const isTrimmed =
    newEnd < end &&
    after.tracks.some(clip => {
      const old = olds.get(clip.id)
      return !isSound(clip) && old?.end_frame === end && old.start_frame === clip.start_frame
    })
  // In a short film, music may be as short as other sounds.
  const short = newEnd === end ? [] : soundRuns(before).flatMap(({ clips, isMusic }) => (isMusic ? clips : []))
  const isLast = (clip: Clip) => !clip.link_id && short.some(({ id, end_frame }) => id === clip.id && end_frame === end)
  const reached = mapClips(after, clip => {
    if (!(isSong(clip) || isLast(clip)) || clip.locked || !isSame(clip)) return clip
    const old = olds.get(clip.id)!
    if (isTrimmed && old.end_frame === end && clip.end_frame === end) return endedAt(clip, newEnd, after.fps) ?? clip
    // Songs in different lanes may be heard together for a while.
    const next = songs.find(
      song => song.start_frame > old.start_frame && song.start_frame <= old.end_frame && song.end_frame > old.end_frame,
    )
    const [was, is] = next
      ? [next.start_frame, after.tracks.find(({ id }) => id === next.id)?.start_frame ?? 0]
      : [end, old.end_frame === end ? newEnd : 0]
    if (is <= was) return clip // at most, the song itself was moved away from what follows
    const wanted = old.end_frame + is - was
    const others = after.tracks.filter(other => laneKey(other) === laneKey(clip) && other.start_frame >= clip.end_frame)
    const { end: last } = reach(clip, after.fps, lengthOf)
    if (last < wanted && last - clip.end_frame <= rest * after.fps) return clip
    const to = Math.min(wanted, last, ...others.map(({ start_frame }) => start_frame))
    return to > clip.end_frame ? withEnds(clip, clip.start_frame, to, after.fps) : clip
  })
  return isTrimmed ? fitted(before, reached) : reached
}
