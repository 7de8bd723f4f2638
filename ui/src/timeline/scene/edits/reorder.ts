// Lets clips change places with others. What is over them, and what is said about them, goes along.
import { isCaption, isSound, lastOf, linkedWith, mapClips, startOf, together } from '../clips'
import { laneKey, lanesOf } from '../lanes'
import { heldIn, lockFault } from '../locks'
import type { Clip, Edit, Scene } from '../scene'
import { linkedAlong, shift } from './along'
import { isSong } from './closing'
import { split } from './cut'
import { move } from './place'
import { byStart, freeToGo, inTurn } from './ripple'
import { shifted } from './shift'
import { withEnds } from './source'
import { soundRuns, speakers, storyOf, type Run } from './story'

// When parts of the story change places, whatever is over one for most of its time goes along.
function rearranged(scene: Scene, ways: ReadonlyMap<string, number>): Scene {
  freeToGo(scene, ways)
  const moves = linkedAlong(scene, ways)
  const isHeld = heldIn(scene)
  const isFree = (clip: Clip) => !moves.has(clip.id) && !isHeld(clip)
  const pictures = storyOf(scene).flatMap(({ clips }) => clips.filter(({ id }) => moves.has(id)))
  const speakerOf = speakers(scene)
  const seen = scene.tracks.filter(
    clip => isFree(clip) && !(isSound(clip) && !clip.link_id) && !(isCaption(clip) && speakerOf(clip)),
  )
  const voices = soundRuns(scene).flatMap(({ clips, isMusic }) => (isMusic || !clips.every(isFree) ? [] : [clips]))
  for (const clips of [...together(seen), ...voices]) {
    const [start, end] = [startOf(clips), lastOf(clips)]
    const under = pictures.findLast(picture => picture.start_frame <= start)
    const by = under && moves.get(under.id)
    // A freeze or a split leaves a film in pieces. A title over several of them stays there if they stay together.
    const all = pictures.filter(picture => picture.start_frame < end && picture.end_frame > start)
    const last = all.every(({ id }) => moves.get(id) === by) ? all.at(-1) : under
    if (by !== undefined && last && start + end < 2 * last.end_frame) for (const { id } of clips) moves.set(id, by)
  }
  const free = new Set(voices.flat())
  const now = (clip: Clip) => shifted(clip, moves.get(clip.id) ?? 0)
  const sounds = scene.tracks.filter(isSound).sort((a, b) => byStart(now(a), now(b)))
  const wait = (clip: Clip, by: number) => free.has(clip) && moves.set(clip.id, (moves.get(clip.id) ?? 0) + by)
  inTurn(sounds, scene.fps, now, wait)
  const starts = new Map(pictures.map(({ id, start_frame }) => [start_frame, moves.get(id)!]))
  return takenOver(
    shift(scene, moves),
    seen.filter(({ id }) => !moves.get(id)),
    starts,
  )
}
// Where one title takes over from another together with a picture, as scores do, it still does.
function takenOver(scene: Scene, titles: readonly Clip[], starts: ReadonlyMap<number, number>): Scene {
  const ends = new Map(titles.map(({ id, start_frame, end_frame }) => [id, [start_frame, end_frame]]))
  for (const next of titles) {
    const last = titles.find(clip => clip.end_frame === next.start_frame && laneKey(clip) === laneKey(next))
    const at = next.start_frame + (starts.get(next.start_frame) ?? 0)
    if (!last || at <= ends.get(last.id)![0]! || at >= ends.get(next.id)![1]!) continue
    ends.get(last.id)![1] = ends.get(next.id)![0] = at
  }
  return mapClips(scene, clip => {
    const [start, end] = ends.get(clip.id) ?? []
    return start === undefined || (start === clip.start_frame && end === clip.end_frame)
      ? clip
      : withEnds(clip, start, end!, scene.fps)
  })
}

// Marked pieces of music go with the pictures above them and change places with what is heard there, which is cut where the
// others begin and end. Music that isn't marked plays on.
function withMusic(
  scene: Scene,
  changed: readonly Clip[],
  ways: Map<string, number>,
  marked: readonly string[],
): Scene {
  const end = lastOf(changed)
  const wayAt = (frame: number) =>
    frame < end ? (ways.get(changed.findLast(({ start_frame }) => start_frame <= frame)?.id ?? '') ?? 0) : 0
  const isMarked = ({ id }: Clip) => marked.includes(id)
  const isPiece = ({ clips, isMusic }: Run) => isMusic || clips.some(clip => isSong(clip) || !isMarked(clip))
  const pieces = soundRuns(scene).flatMap(run => (isPiece(run) ? run.clips.filter(isMarked) : []))
  const lanes = new Set(pieces.flatMap(clip => (wayAt(clip.start_frame) ? laneKey(clip) : [])))
  if (!lanes.size) return scene
  const isHeard = (clip: Clip) => isSound(clip) && !clip.link_id && lanes.has(laneKey(clip))
  const borders = [...changed.map(({ start_frame }) => start_frame), end]
  const cut = borders.reduce((scene, frame) => {
    const isParted = wayAt(frame) !== wayAt(frame - 1)
    const ids = scene.tracks.flatMap(clip => (isParted && isHeard(clip) ? clip.id : []))
    return split(ids, frame)(scene)
  }, scene)
  for (const clip of cut.tracks)
    if (isHeard(clip) && wayAt(clip.start_frame)) ways.set(clip.id, wayAt(clip.start_frame))
  return cut
}

// Moves clips to another place among the clips of their lane, in one piece. The gaps between them stay where they are.
// `marked` may also hold what is above and below them.
export const reorder =
  (ids: readonly string[], index: number, marked = ids): Edit =>
  scene => {
    const lane = lanesOf(scene).find(({ clips }) => clips.some(clip => ids.includes(clip.id)))
    if (!lane) return scene
    const wanted = new Set(linkedWith(scene, ids))
    const clips = lane.clips.filter(({ id }) => wanted.has(id))
    // Sounds change places with their pictures.
    const isSeen = (clip: Clip) => !isSound(clip) && !clip.params.ground
    const [picture, other] = [clips[0]!, lane.clips[index]].map(
      one => one?.link_id && isSound(one) && scene.tracks.find(seen => seen.link_id === one.link_id && isSeen(seen)),
    )
    if (picture && other && laneKey(picture) === laneKey(other)) {
      const pictures = lanesOf(scene).find(({ clips }) => clips.includes(picture))!.clips
      return reorder([picture.id], pictures.indexOf(other), marked)(scene)
    }
    const others = lane.clips.filter(clip => !clips.includes(clip))
    // They don't come between clips that are linked.
    const isLinked = (at: number) => !!others[at]?.link_id && others[at]?.link_id === others[at - 1]?.link_id
    const step = index < lane.clips.indexOf(clips[0]!) ? -1 : 1
    while (isLinked(index)) index += step
    const order = [...others.slice(0, index), ...clips, ...others.slice(index)]
    const changed = lane.clips.filter((clip, at) => clip !== order[at])
    if (!changed.length) return scene
    const story = storyOf(scene)
    const isStory = changed.every(clip => story.some(({ clips }) => clips.length === 1 && clips[0] === clip))
    // In the story, clips of other lanes may come between them. What lies whole on another one goes with that.
    const isOn = (clip: Clip) => (other: Clip) =>
      other !== clip && other.start_frame <= clip.start_frame && clip.end_frame <= other.end_frame
    const all = isStory
      ? story.map(({ clips }) => clips[0]!).filter(clip => changed.includes(clip) || !changed.some(isOn(clip)))
      : lane.clips
    const next = order.filter(clip => changed.includes(clip))
    let at = all[0]!.start_frame
    const ways = new Map<string, number>()
    all.forEach((was, place) => {
      const gap = place ? was.start_frame - all[place - 1]!.end_frame : 0
      const clip = changed.includes(was) ? next.shift()! : was
      ways.set(clip.id, at + gap - clip.start_frame)
      at += gap + clip.end_frame - clip.start_frame
    })
    const isHeld = heldIn(scene)
    const held = scene.tracks.find(clip => ways.get(clip.id) && isHeld(clip))
    if (held) throw lockFault(scene, held)
    // In a film from a template, the rest of a section doesn't belong to one of its clips.
    const isPart = (clip: Clip) => story.some(({ clips }) => clips.length > 1 && clips.includes(clip))
    return changed.some(isPart) ? shift(scene, ways) : rearranged(withMusic(scene, changed, ways, marked), ways)
  }

// Moves films or pictures that lie side by side along their lane. Where others are in the way, they change places with
// those of which they cover more than half, or stop beside them. `all` also holds what was marked above and below them.
export const moveAmong =
  (ids: readonly string[], by: number, all = ids): Edit =>
  scene => {
    const lane = lanesOf(scene).find(({ clips }) => clips.some(clip => ids.includes(clip.id)))
    if (!lane) return scene
    const at = lane.clips.findIndex(({ id }) => ids.includes(id))
    const last = lane.clips.findLastIndex(({ id }) => ids.includes(id))
    const [start, end] = [lane.clips[at]!.start_frame, lane.clips[last]!.end_frame]
    const middle = (clip: Clip) => (clip.start_frame + clip.end_frame) / 2
    const passed = lane.clips.filter((clip, index) =>
      index < at ? start + by < middle(clip) : index > last && end + by > middle(clip),
    )
    if (passed.length) return reorder(ids, at + Math.sign(by) * passed.length, all)(scene)
    const least = (lane.clips[at - 1]?.end_frame ?? 0) - start
    const most = (lane.clips[last + 1]?.start_frame ?? Infinity) - end
    return move(all, { by: Math.max(least, Math.min(most, by)) })(scene)
  }
