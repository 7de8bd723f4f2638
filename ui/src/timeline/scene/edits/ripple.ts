// Time that opens or closes up in some lanes. Where the lane that carries the film is among them, all that stands over its
// pictures goes along: titles, other pictures, the sounds of effects. Music and speech go on as they were, but end with the film.
import { isCaption, isSound, mapClips } from '../clips'
import { isFilm, isLong, laneKey, laneKind } from '../lanes'
import type { Stretch } from '../../transcript/words'
import type { Clip, Scene } from '../scene'
import { closing, marksMoved, shortened } from './closing'
import { alongWith, shift, shifted } from './shift'
import { withEnds } from './source'

type Lanes = ReadonlySet<string>

// The lowest with films or pictures.
export function filmLane({ tracks }: Scene): string | undefined {
  let lowest: Clip | undefined
  for (const clip of tracks) if (isFilm(clip) && !(lowest && lowest.layer <= clip.layer)) lowest = clip
  return lowest && laneKey(lowest)
}
// Whether these lanes carry it. Without films and pictures all lanes of words and cards do together.
function carriesFilm(scene: Scene, lanes: Lanes): boolean {
  const film = filmLane(scene)
  return film ? lanes.has(film) : scene.tracks.every(clip => laneKind(clip) !== 'picture' || lanes.has(laneKey(clip)))
}
export const isEffect = (clip: Clip) =>
  isSound(clip) && !clip.link_id && (clip.sound ? clip.sound.role === 'sfx' : !isLong(clip))

// Music that ended with the last picture still does when that comes earlier.
export function musicFollows(before: Scene, after: Scene): Scene {
  const endOf = ({ tracks }: Scene) =>
    tracks.reduce((end, clip) => (isSound(clip) ? end : Math.max(end, clip.end_frame)), 0)
  const [was, is] = [endOf(before), endOf(after)]
  return is >= was
    ? after
    : mapClips(after, clip =>
        isSound(clip) && !clip.link_id && !clip.locked && clip.start_frame < is && clip.end_frame === was
          ? withEnds(clip, clip.start_frame, is, after.fps)
          : clip,
      )
}

// Whether a clip stands over pictures in these lanes. What is linked to them goes with them anyway, and captions with the
// speech that they were made from.
function standing(scene: Scene, lanes: Lanes): (clip: Clip) => boolean {
  if (!carriesFilm(scene, lanes)) return () => false
  const linked = new Set(scene.tracks.flatMap(clip => (clip.link_id && lanes.has(laneKey(clip)) ? clip.link_id : [])))
  return clip =>
    !clip.locked &&
    !lanes.has(laneKey(clip)) &&
    !(clip.link_id && linked.has(clip.link_id)) &&
    !(isCaption(clip) && clip.params.speech) &&
    (!isSound(clip) || !!clip.link_id || isEffect(clip))
}

// What can't go along stops it all: else clips would come to lie over one another, or sounds beside their pictures.
function freeToGo(scene: Scene, lanes: Lanes, clips: readonly Clip[]) {
  const links = new Set(clips.flatMap(({ link_id }) => link_id ?? []))
  const linked = scene.tracks.filter(clip => links.has(clip.link_id!))
  const locked = [...clips, ...linked].find(clip => clip.locked)
  if (locked) throw new Error(`“${locked.label}” 클립이 잠겨 있어서 뒤를 함께 옮길 수 없습니다. 먼저 잠금을 푸세요`)
  if (!carriesFilm(scene, lanes) && linked.some(clip => laneKey(clip) === filmLane(scene)))
    throw new Error('영상과 묶인 소리는 따로 당기거나 밀 수 없습니다. 먼저 묶음을 푸세요')
}

interface Ripple {
  lanes: Lanes
  from: number
  by: number
  but?: Lanes
  at: (frame: number) => number // where the film's time goes
  over: (clip: Clip) => Clip | null // what becomes of a clip that stands over the film
}
function rippled(scene: Scene, { lanes, from, by, but, at, over }: Ripple): Scene {
  const behind = scene.tracks.filter(clip => clip.start_frame >= from && lanes.has(laneKey(clip)) && !but?.has(clip.id))
  freeToGo(scene, lanes, behind)
  const moves = alongWith(scene, new Map(behind.map(clip => [clip.id, by])))
  const stands = standing(scene, lanes)
  const tracks = scene.tracks.flatMap(clip =>
    stands(clip) ? (over(clip) ?? []) : shifted(clip, Math.max(-clip.start_frame, moves.get(clip.id) ?? 0)),
  )
  return { ...scene, ...(carriesFilm(scene, lanes) && marksMoved(scene, at)), tracks }
}

// All that begins at or behind a frame makes room.
export function openUp(scene: Scene, lanes: Lanes, from: number, by: number, but?: Lanes): Scene {
  // A film over others keeps its sound, wherever that begins.
  const begins = new Map<string, number>()
  for (const { link_id, start_frame } of scene.tracks)
    if (link_id) begins.set(link_id, Math.min(start_frame, begins.get(link_id) ?? Infinity))
  const beginOf = ({ link_id, start_frame }: Clip) => (link_id ? begins.get(link_id)! : start_frame)
  const at = (frame: number) => (frame && frame >= from ? frame + by : frame)
  return rippled(scene, { lanes, from, by, but, at, over: clip => shifted(clip, beginOf(clip) >= from ? by : 0) })
}

// A stretch in which these lanes are empty goes. `stays` says where a title comes to stand that lay wholly within it;
// without that it goes, too.
export function closeUp(
  scene: Scene,
  lanes: Lanes,
  stretch: Stretch,
  stays: (clip: Clip) => Clip | null = () => null,
): Scene {
  const [from, to] = stretch
  const over = (clip: Clip) =>
    isSound(clip) && clip.start_frame < to && clip.end_frame > to && !clip.link_id
      ? clip
      : (shortened(clip, [stretch], scene.fps) ?? stays(clip))
  return rippled(scene, { lanes, from: to, by: from - to, at: closing([stretch]), over })
}

// Clips of one lane that change places take along what stands over them for most of its time.
export function rearranged(scene: Scene, lane: string, moves: ReadonlyMap<string, number>): Scene {
  const pictures = scene.tracks.filter(clip => laneKey(clip) === lane).sort((a, b) => a.start_frame - b.start_frame)
  const stands = standing(scene, new Set([lane]))
  const all = new Map(moves)
  for (const clip of scene.tracks) {
    const under = stands(clip) && pictures.findLast(picture => picture.start_frame <= clip.start_frame)
    const by = under && clip.start_frame + clip.end_frame < 2 * under.end_frame ? moves.get(under.id) : undefined
    if (by !== undefined) all.set(clip.id, by)
  }
  return shift(scene, all)
}
