// Time that opens or closes up in a lane. In the one that carries the film all that stands over its pictures goes along:
// titles, other pictures, the sounds of effects. Music and speech go on as they were, but end with the film.
import { isCaption, isSound, mapClips } from '../clips'
import { isFilm, isLong, laneKey } from '../lanes'
import type { Stretch } from '../../transcript/words'
import type { Clip, Scene } from '../scene'
import { closing, marksMoved, shortened } from './closing'
import { alongWith, shift, shifted } from './shift'
import { withEnds } from './source'

type Lane = string | undefined // by `laneKey`; none: a film of words and cards, which no lane carries

// The lowest with films or pictures.
export function filmLane({ tracks }: Scene): Lane {
  let lowest: Clip | undefined
  for (const clip of tracks) if (!(lowest && lowest.layer <= clip.layer) && isFilm(clip)) lowest = clip
  return lowest && laneKey(lowest)
}
// Where clips that belong together open or close time: sounds go with their pictures.
export const leadingLane = (clips: readonly Clip[]) => laneKey(clips.find(clip => !isSound(clip)) ?? clips[0]!)

export const isEffect = (clip: Clip) =>
  isSound(clip) && !clip.link_id && (clip.sound ? clip.sound.role === 'sfx' : !isLong(clip))

// Music and speech that belong to no picture: they go on whatever is cut.
export const goesOn = (clip: Clip) => isSound(clip) && !clip.link_id && !isEffect(clip)

// Behind this nothing is seen. Sounds may go on.
export const seenEnd = ({ tracks }: Scene) =>
  tracks.reduce((end, clip) => (isSound(clip) ? end : Math.max(end, clip.end_frame)), 0)
// Music that ended with the last picture still does when that comes earlier.
export function musicFollows(before: Scene, after: Scene): Scene {
  const [was, is] = [seenEnd(before), seenEnd(after)]
  return is >= was
    ? after
    : mapClips(after, clip =>
        isSound(clip) && !clip.link_id && !clip.locked && clip.start_frame < is && clip.end_frame === was
          ? withEnds(clip, clip.start_frame, is, after.fps)
          : clip,
      )
}

// Whether a clip stands over the film's pictures. What is linked to them goes with them anyway, and captions with the speech
// that they were made from.
function standing(scene: Scene, lane: Lane): (clip: Clip) => boolean {
  const linked = new Set(scene.tracks.flatMap(clip => (clip.link_id && laneKey(clip) === lane ? clip.link_id : [])))
  return clip =>
    !clip.locked &&
    laneKey(clip) !== lane &&
    !(clip.link_id && linked.has(clip.link_id)) &&
    !(isCaption(clip) && clip.params.speech) &&
    !goesOn(clip)
}

// What can't go along stops it all: else clips would come to lie over one another, or sounds beside their pictures.
function freeToGo(scene: Scene, clips: readonly Clip[]) {
  const links = new Set(clips.flatMap(({ link_id }) => link_id ?? []))
  const linked = scene.tracks.filter(clip => clip.link_id && links.has(clip.link_id))
  const locked = [...clips, ...linked].find(clip => clip.locked)
  if (locked) throw new Error(`“${locked.label}” 클립이 잠겨 있어서 뒤를 함께 옮길 수 없습니다. 먼저 잠금을 푸세요`)
  if (clips.some(isSound) && linked.some(clip => !isSound(clip)))
    throw new Error('영상과 묶인 소리는 따로 당기거나 밀 수 없습니다. 먼저 묶음을 푸세요')
}

interface Ripple {
  lane: Lane
  but?: ReadonlySet<string> // clips that stay
  at: (frame: number) => number // where a time comes to lie
  over: (clip: Clip) => Clip | null // what becomes of a clip that stands over the film
}
function rippled(scene: Scene, { lane, but, at, over }: Ripple): Scene {
  const way = ({ start_frame }: Clip) => at(start_frame) - start_frame
  const behind = scene.tracks.filter(clip => laneKey(clip) === lane && way(clip) && !but?.has(clip.id))
  freeToGo(scene, behind)
  const film = filmLane(scene)
  const moves = alongWith(scene, new Map(behind.map(clip => [clip.id, way(clip)])))
  const stands = lane === film && standing(scene, lane)
  const tracks = scene.tracks.flatMap(clip =>
    stands && stands(clip) ? (over(clip) ?? []) : shifted(clip, Math.max(-clip.start_frame, moves.get(clip.id) ?? 0)),
  )
  return { ...scene, ...(lane === film && marksMoved(scene, frame => frame && at(frame))), tracks }
}

// All that begins at or behind a frame makes room.
export function openUp(scene: Scene, lane: Lane, from: number, by: number, but?: ReadonlySet<string>): Scene {
  // A film over others keeps its sound, wherever that begins.
  const begins = new Map<string, number>()
  for (const { link_id, start_frame } of scene.tracks)
    if (link_id) begins.set(link_id, Math.min(start_frame, begins.get(link_id) ?? Infinity))
  const beginOf = ({ link_id, start_frame }: Clip) => (link_id ? begins.get(link_id)! : start_frame)
  return rippled(scene, {
    lane,
    but,
    at: frame => (frame >= from ? frame + by : frame),
    over: clip => shifted(clip, beginOf(clip) >= from ? by : 0),
  })
}

// Stretches in which the lane is empty go. `stays` says where a title comes to stand that lay wholly within one; without that
// it goes, too.
export function closeUp(
  scene: Scene,
  lane: Lane,
  stretches: readonly Stretch[],
  stays: (clip: Clip) => Clip | null = () => null,
): Scene {
  const at = closing(stretches)
  const goes = (frame: number) => stretches.some(([from, to]) => from <= frame && frame < to)
  const over = (clip: Clip) => {
    const { start_frame: start, end_frame: end } = clip
    // An effect is heard whole, at the cut on which it was laid.
    if (isEffect(clip) && at(start) < at(end))
      return shifted(clip, goes(start) ? Math.max(-start, at(end) - end) : at(start) - start)
    return shortened(clip, stretches, scene.fps) ?? stays(clip)
  }
  return rippled(scene, { lane, at, over })
}

// Clips of one lane that change places take along what stands over them for most of its time.
export function rearranged(scene: Scene, lane: string, moves: ReadonlyMap<string, number>): Scene {
  freeToGo(
    scene,
    scene.tracks.filter(({ id }) => moves.get(id)),
  )
  const pictures = scene.tracks.filter(clip => laneKey(clip) === lane).sort((a, b) => a.start_frame - b.start_frame)
  const stands = lane === filmLane(scene) && standing(scene, lane)
  const all = new Map(moves)
  for (const clip of scene.tracks) {
    const under = stands && stands(clip) && pictures.findLast(picture => picture.start_frame <= clip.start_frame)
    const by = under && clip.start_frame + clip.end_frame < 2 * under.end_frame ? moves.get(under.id) : undefined
    if (by !== undefined) all.set(clip.id, by)
  }
  return shift(scene, all)
}
