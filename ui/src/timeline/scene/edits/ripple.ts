// Opens or closes time in a lane. In the main lane of the film, everything above its pictures moves along: titles,
// other pictures and sound effects. Music and speech continue unchanged, but end with the film.
import { isCaption, isSound, mapClips } from '../clips'
import { isFilm, isLong, laneKey } from '../lanes'
import type { Stretch } from '../../transcript/words'
import type { Clip, Scene } from '../scene'
import { closing, marksMoved, shortened } from './closing'
import { alongWith, shift, shifted } from './shift'
import { spanOf, withEnds } from './source'

type Lane = string | undefined // from `laneKey`; undefined in films that have only text and cards

// Returns the main lane: the lowest one with films or pictures.
export function filmLane({ tracks }: Scene): Lane {
  let lowest: Clip | undefined
  for (const clip of tracks) if (!(lowest && lowest.layer <= clip.layer) && isFilm(clip)) lowest = clip
  return lowest && laneKey(lowest)
}
// Returns the lane in which time is opened or closed for linked clips. Sounds follow their pictures.
export const leadingLane = (clips: readonly Clip[]) => laneKey(clips.find(clip => !isSound(clip)) ?? clips[0]!)

export const isEffect = (clip: Clip) =>
  isSound(clip) && !clip.link_id && (clip.sound ? clip.sound.role === 'sfx' : !isLong(clip))

// Music and speech without a picture continue whatever is cut.
export const goesOn = (clip: Clip) => isSound(clip) && !clip.link_id && !isEffect(clip)

// Returns the parts of music that was only split. They continue like the whole, however short they are.
function musicParts({ tracks, fps }: Scene): ReadonlySet<Clip> {
  const runs = new Map<string, Clip[]>() // by their lane, file and end
  const sounds = tracks.filter(clip => isSound(clip) && !clip.link_id && !clip.sound)
  for (const clip of sounds.sort((a, b) => a.start_frame - b.start_frame)) {
    const key = (frame: number) => `${laneKey(clip)} ${clip.params.media_id} ${frame}`
    const before = runs.get(key(clip.start_frame))
    const last = before?.at(-1)
    const gap = last && (clip.source_offset ?? 0) - (last.source_offset ?? 0) - spanOf(last, fps)
    const run = before && Math.abs(gap!) < 1 / fps ? before : []
    run.push(clip)
    runs.set(key(clip.end_frame), run)
  }
  const length = (run: Clip[]) => run.reduce((all, clip) => all + spanOf(clip, fps), 0)
  return new Set([...runs.values()].filter(run => isLong({ source_span: length(run) })).flat())
}

// Returns the end of the last visible clip. Sounds may be longer.
export const seenEnd = ({ tracks }: Scene) =>
  tracks.reduce((end, clip) => (isSound(clip) ? end : Math.max(end, clip.end_frame)), 0)
// If the last picture ends earlier than before, music that ended with it is shortened too.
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

// Returns whether a clip is above the film's pictures and moves with them. Clips linked to the pictures move anyway,
// and captions follow their speech.
function standing(scene: Scene, lane: Lane): (clip: Clip) => boolean {
  const linked = new Set(scene.tracks.flatMap(clip => (clip.link_id && laneKey(clip) === lane ? clip.link_id : [])))
  const music = musicParts(scene)
  return clip =>
    !clip.locked &&
    laneKey(clip) !== lane &&
    !(clip.link_id && linked.has(clip.link_id)) &&
    !(isCaption(clip) && clip.params.speech) &&
    !goesOn(clip) &&
    !music.has(clip)
}

// Refuses the edit if something can't move along. Otherwise clips would overlap, or sounds would lose their pictures.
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
  but?: ReadonlySet<string> // clips that don't move
  at: (frame: number) => number // returns where a frame is afterwards
  over: (clip: Clip) => Clip | null // returns what a clip above the film becomes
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

// Moves everything that begins at or after a frame back to make room.
export function openUp(scene: Scene, lane: Lane, from: number, by: number, but?: ReadonlySet<string>): Scene {
  // A film above others moves together with its sound, whichever begins first.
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

// Removes stretches in which the lane is empty. `stays` moves titles that were entirely within one. Without it they are
// removed.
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
    // A sound effect isn't shortened and stays on the cut that it was made for.
    if (isEffect(clip) && at(start) < at(end))
      return shifted(clip, goes(start) ? Math.max(-start, at(end) - end) : at(start) - start)
    return shortened(clip, stretches, scene.fps) ?? stays(clip)
  }
  return rippled(scene, { lane, at, over })
}

// When clips of a lane change places, whatever is above them for most of its time moves along.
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
