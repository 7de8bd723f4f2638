// Opens or closes time in a lane. In the main lane of the film, everything above its pictures moves along: titles,
// other pictures and sound effects. Music and speech continue unchanged, but end with the film.
import { isCaption, isSound, lastOf, mapClips, startOf, together } from '../clips'
import { isFilm, isLong, laneKey } from '../lanes'
import { heldIn, lockedName } from '../locks'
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
  const isHeld = heldIn(scene)
  return clip =>
    laneKey(clip) !== lane &&
    !(clip.link_id && linked.has(clip.link_id)) &&
    !(isCaption(clip) && clip.params.speech) &&
    !goesOn(clip) &&
    !music.has(clip) &&
    !isHeld(clip)
}

export class CantFollow extends Error {}
// Refuses the edit if something can't move along. Otherwise clips would overlap, or sounds would lose their pictures.
function freeToGo(scene: Scene, clips: readonly Clip[]) {
  const links = new Set(clips.flatMap(({ link_id }) => link_id ?? []))
  const linked = scene.tracks.filter(clip => clip.link_id && links.has(clip.link_id))
  const locked = [...clips, ...linked].find(clip => clip.locked)
  if (locked)
    throw new CantFollow(`${lockedName(scene, locked)} 잠겨 있어서 뒤를 함께 옮길 수 없습니다. 먼저 잠금을 푸세요`)
  if (clips.some(isSound) && linked.some(clip => !isSound(clip)))
    throw new CantFollow('영상과 묶인 소리는 따로 당기거나 밀 수 없습니다. 먼저 묶음을 푸세요')
}

interface Ripple {
  lane: Lane
  but?: ReadonlySet<string> // clips that don't move
  at: (frame: number) => number // returns where a frame is afterwards
  over: (clips: readonly Clip[]) => readonly (Clip | null)[] // returns what linked clips above the film become
}
function rippled(scene: Scene, { lane, but, at, over }: Ripple): Scene {
  const own = scene.tracks.filter(clip => laneKey(clip) === lane)
  const ways = new Map(own.map(({ id, start_frame: start }) => [id, but?.has(id) ? 0 : at(start) - start]))
  freeToGo(
    scene,
    own.filter(({ id }) => ways.get(id)),
  )
  const moves = alongWith(scene, ways)
  const isFilms = lane === filmLane(scene)
  const above = new Map<Clip, Clip | null>()
  for (const clips of isFilms ? together(scene.tracks.filter(standing(scene, lane))) : [])
    over(clips).forEach((clip, index) => above.set(clips[index]!, clip))
  const tracks = scene.tracks.flatMap(clip =>
    above.has(clip) ? (above.get(clip) ?? []) : shifted(clip, moves.get(clip.id) ?? 0),
  )
  return { ...scene, ...(isFilms && marksMoved(scene, frame => frame && at(frame))), tracks }
}

// Moves everything that begins at or after a frame back to make room.
export const openUp = (scene: Scene, lane: Lane, from: number, by: number, but?: ReadonlySet<string>): Scene =>
  rippled(scene, {
    lane,
    but,
    at: frame => (frame >= from ? frame + by : frame),
    over: clips => clips.map(clip => shifted(clip, startOf(clips) >= from ? by : 0)),
  })

// Tells what becomes of titles and other clips above a stretch that is removed.
interface Above {
  place: (start: number, length: number, isRead: boolean) => [start: number, end: number] // where a clip goes instead
  least: number // the part of its length that one must keep, or else it goes there
}
const isRead = ({ kind }: Clip) => kind === 'ui-component' || kind === 'anim-plugin' || kind === 'three-3d'
const shortest = 0.25 // seconds: a shorter rest of a title isn't worth keeping

// Removes stretches in which the lane is empty. Without `above`, titles within one go with it.
export function closeUp(scene: Scene, lane: Lane, stretches: readonly Stretch[], above?: Above): Scene {
  const at = closing(stretches)
  const { fps } = scene
  const goes = (frame: number) => stretches.some(([from, to]) => from <= frame && frame < to)
  const whole: Clip[] = []
  const over = (clips: readonly Clip[]): readonly (Clip | null)[] => {
    const [start, end] = [startOf(clips), lastOf(clips)]
    const [length, left] = [end - start, at(end) - at(start)]
    // A sound effect isn't shortened and stays on the cut that it was made for.
    if (isEffect(clips[0]!) && left > 0)
      return [shifted(clips[0]!, goes(start) ? Math.max(-start, at(end) - end) : at(start) - start)]
    if (!above && left < length / 3 && left < shortest * fps) return clips.map(() => null)
    // What begins before a stretch and ends after it belongs to more than the part that goes.
    const spans = stretches.some(([from, to]) => start < from && to < end)
    if (!above || left >= length * (spans ? 0.5 : above.least)) return shortened(clips, stretches, fps)
    const [first, last] = above.place(at(start), length, clips.some(isRead))
    const next = clips.map(clip => {
      const moved = shifted(clip, first - start)
      if (moved.end_frame <= last) return moved
      return moved.start_frame < last ? withEnds(moved, moved.start_frame, last, fps) : null
    })
    whole.push(...next.filter(clip => clip !== null))
    return next
  }
  return besideOthers(rippled(scene, { lane, at, over }), lane, whole)
}
// Clips that have moved as a whole go beside others of their lane if there is room nearby, and end with the film.
function besideOthers(scene: Scene, lane: Lane, moved: readonly Clip[]): Scene {
  const pictures = scene.tracks.filter(clip => laneKey(clip) === lane)
  const film = pictures.length ? lastOf(pictures) : Infinity // films of cards have no such lane
  return moved.reduce((scene, { id }) => {
    const clip = scene.tracks.find(clip => clip.id === id)!
    const length = clip.end_frame - clip.start_frame
    const others = scene.tracks.filter(other => other.id !== id && laneKey(other) === laneKey(clip))
    const wanted = Math.max(0, Math.min(clip.start_frame, film - length))
    const isFree = (start: number) =>
      start >= 0 && others.every(other => other.end_frame <= start || start + length <= other.start_frame)
    const near = others
      .flatMap(other => [other.end_frame, other.start_frame - length])
      .filter(start => Math.abs(start - wanted) <= length && start + length <= film && isFree(start))
      .sort((a, b) => Math.abs(a - wanted) - Math.abs(b - wanted))
    const start = isFree(wanted) || clip.link_id ? wanted : (near[0] ?? wanted)
    const by = start - clip.start_frame
    return by
      ? mapClips(scene, one =>
          one.id === id || (one.link_id && one.link_id === clip.link_id) ? shifted(one, by) : one,
        )
      : scene
  }, scene)
}

// When clips of a lane change places, whatever is above them for most of its time moves along.
export function rearranged(scene: Scene, lane: string, moves: ReadonlyMap<string, number>): Scene {
  freeToGo(
    scene,
    scene.tracks.filter(({ id }) => moves.get(id)),
  )
  const pictures = scene.tracks.filter(clip => laneKey(clip) === lane).sort((a, b) => a.start_frame - b.start_frame)
  const all = new Map(moves)
  const above = lane === filmLane(scene) ? scene.tracks.filter(standing(scene, lane)) : []
  for (const clips of together(above)) {
    const [start, end] = [startOf(clips), lastOf(clips)]
    const under = pictures.findLast(picture => picture.start_frame <= start)
    const by = under && start + end < 2 * under.end_frame ? moves.get(under.id) : undefined
    if (by !== undefined) for (const { id } of clips) all.set(id, by)
  }
  return shift(scene, all)
}
