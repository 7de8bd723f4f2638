// Opens and closes time. In the story this is the time of the whole film, so that whatever stood together stays together:
// titles, captions, sounds and markers go with the clips that they belong to.
import type { Stretch } from '../stretches'
import { isCaption, isSound, isSpoken, lastOf, leadOf, startOf, together } from '../clips'
import { laneKey } from '../lanes'
import { heldIn, lockedName } from '../locks'
import type { Clip, Scene } from '../scene'
import { linkedAlong, shift } from './along'
import { closing, endedAt, isSong, marksMoved, shortened } from './closing'
import { broughtOnto } from './onto'
import { shifted } from './shift'
import { hasSource, withEnds } from './source'
import { emptyIn, isEffect, seenEnd, soundRuns, speakers, storyOf, type Part } from './story'

// Whose time is opened or closed: that of the film, that of a single lane (by its key), or none.
export type Time = 'film' | (string & {}) | null

// Clips of the story lead the whole film, others only what follows in their lane. Sounds follow their pictures, and
// captions their sounds. Clips that make up a section with others lead nothing, and neither do captions of speech.
export function timeOf(scene: Scene, clips: readonly Clip[]): Time {
  const own = clips.filter(clip => !isCaption(clip))
  const lead = leadOf(own.length ? own : clips)
  if (isSpoken(lead)) return null
  const part = storyOf(scene).find(({ clips }) => clips.includes(lead))
  return !part ? laneKey(lead) : part.clips.length > 1 ? null : 'film'
}
// Returns where the next clip begins, which in the story may be before this one ends, or Infinity after the last one.
export function nextStart(scene: Scene, time: Time, { start_frame: start, end_frame: end }: Clip): number {
  const starts =
    time === 'film'
      ? storyOf(scene).flatMap(part => (2 * part.start > start + end ? part.start : []))
      : scene.tracks.flatMap(clip => (laneKey(clip) === time && clip.start_frame >= end ? clip.start_frame : []))
  return Math.min(Infinity, ...starts)
}

// Returns the time that closes behind a clip when it ends earlier. What already began before its end still begins over it, but
// not before its middle.
export const lostBehind = ({ start_frame: start, end_frame: last }: Clip, end: number, next: number): Stretch => {
  const cut = Math.min(next, last)
  return [Math.max(cut + end - last, Math.floor((start + end) / 2) + 1), cut]
}

export const byStart = (a: Clip, b: Clip) => a.start_frame - b.start_frame

type Ways = Map<string, number> // how far clips move, by their ids
const noClips: ReadonlyMap<string, number> = new Map()

export class CantFollow extends Error {}
// Refuses the edit if something can't move along. Otherwise clips would overlap, or sounds would lose their pictures.
export function freeToGo(scene: Scene, ways: ReadonlyMap<string, number>) {
  const clips = scene.tracks.filter(({ id }) => ways.get(id))
  const links = new Set(clips.flatMap(({ link_id }) => link_id ?? []))
  const linked = scene.tracks.filter(clip => clip.link_id && links.has(clip.link_id))
  const locked = [...clips, ...linked].find(clip => clip.locked)
  if (locked)
    throw new CantFollow(`${lockedName(scene, locked)} 잠겨 있어서 뒤를 함께 옮길 수 없습니다. 먼저 잠금을 푸세요`)
  if (clips.some(isSound) && linked.some(clip => !isSound(clip) && !ways.has(clip.id)))
    throw new CantFollow('영상과 묶인 소리는 따로 당기거나 밀 수 없습니다. 먼저 묶음을 푸세요')
}
// Music from which a piece is removed closes up behind it, like everything else.
function between(clips: readonly Clip[], isGone: (clip: Clip) => boolean): Clip[][] {
  const parts: Clip[][] = [[]]
  for (const clip of clips)
    if (isGone(clip)) parts.push([])
    else parts.at(-1)!.push(clip)
  return parts
}
const breath = 0.5 // seconds: the longest pause that a voice keeps from the one that it waits for

// Two voices never speak at once: what follows a longer one in its lane waits until that has ended. Effects belong to their
// moment and wait for nothing.
export function inTurn(
  sounds: readonly Clip[],
  fps: number,
  now: (clip: Clip) => Clip | null,
  wait: (clip: Clip, by: number, before: Clip) => void,
  laneOf = laneKey,
) {
  const last = new Map<string, Clip>() // of each lane
  const late = new Set<Clip>()
  for (const clip of sounds) {
    const [before, is] = [last.get(laneOf(clip)), now(clip)]
    if (!is || clip.sound?.role === 'sfx') continue
    if (before) {
      const pause = clip.start_frame - before.end_frame
      const isTogether = pause < 0 && before.start_frame < clip.end_frame
      const by = now(before)!.end_frame - is.start_frame + (isTogether ? pause : 0)
      const kept = Math.max(0, Math.min(pause, Math.round(breath * fps)))
      if (by + (late.has(before) ? kept : 0) > 0 && (!isTogether || before.end_frame < clip.end_frame)) {
        wait(clip, by + kept, before)
        late.add(clip)
      }
    }
    // A song of which the next one has left nothing is gone.
    const was = before && now(before)
    if (!was || now(clip)!.end_frame >= was.end_frame) last.set(laneOf(clip), clip)
  }
}

// ---- The time of the film

// Returns whether a sound belongs to one of these films. What the user has linked to a picture doesn't.
function filmed(clips: readonly Clip[]) {
  const keyOf = ({ link_id, params }: Clip) => `${link_id} ${params.media_id}`
  const keys = new Set(clips.filter(clip => !isSound(clip)).map(keyOf))
  return (sound: Clip) => keys.has(keyOf(sound))
}

interface Change {
  at: (frame: number) => number // returns where a frame is afterwards
  story?: readonly Part[] // what moves in one piece
  cuts: readonly number[] // where time opens or closes
  own?: ReadonlyMap<string, number> // how far the clips move that the edit is about
  gone?: ReadonlySet<string> // clips that are removed
  heard: (sounds: readonly Clip[], isMusic: boolean) => number | null // how far sounds without a picture move, or null if they go
  seen: (clips: readonly Clip[]) => readonly (Clip | null)[] // what becomes of titles and whatever else isn't in the story
}
export function retimed(scene: Scene, change: Change): Scene {
  const { at, story = storyOf(scene), cuts, own = noClips, gone = new Set(), heard, seen } = change
  const way = (frame: number) => at(frame) - frame
  const ways: Ways = new Map(own)
  // Clips of a section may begin before it does, and go with it. A section may also have been split.
  for (const { clips, start } of story)
    for (const { id, start_frame } of clips)
      if (!own.has(id)) ways.set(id, gone.has(id) ? 0 : way(start) || Math.max(0, way(start_frame)))
  freeToGo(scene, ways)
  const moves = linkedAlong(scene, ways)
  const isHeld = heldIn(scene)
  const isFree = (clip: Clip) => !moves.has(clip.id) && !gone.has(clip.id) && !isHeld(clip)

  const next = new Map<Clip, Clip | null>()
  const now = (clip: Clip) => (next.has(clip) ? next.get(clip)! : shifted(clip, moves.get(clip.id) ?? 0))
  const put = (clips: readonly Clip[]) => seen(clips).forEach((clip, index) => next.set(clips[index]!, clip))

  const runs = soundRuns(scene, cuts).flatMap(({ clips, isMusic }) =>
    between(clips, ({ id }) => gone.has(id)).map(part => ({ clips: part.filter(isFree), isMusic })),
  )
  const sounds = new Set(runs.flatMap(({ clips }) => clips))
  const others = together(scene.tracks.filter(clip => isFree(clip) && !sounds.has(clip)))
  const isAlone = (clips: readonly Clip[]) => clips.length === 1 && isCaption(clips[0]!)
  others.filter(clips => !isAlone(clips)).forEach(put)
  for (const { clips, isMusic } of runs) {
    const by = clips.length ? heard(clips, isMusic) : 0
    for (const clip of clips) next.set(clip, by === null ? null : shifted(clip, by))
  }
  const left = scene.tracks.filter(clip => isSound(clip) && !gone.has(clip.id)).sort(byStart)
  // Sounds of films stay in time with these. What the user has linked to a picture waits like any other voice.
  const isFilmed = filmed(scene.tracks)
  const waits = (clip: Clip) =>
    sounds.has(clip) || (!!clip.link_id && !isFilmed(clip) && !own.has(clip.id) && !isHeld(clip))
  const wait = (clip: Clip, by: number, before: Clip) => {
    if (!waits(clip)) return
    const [is, was] = [now(clip)!, now(before)!]
    // A song begins with its scene, and ends the one before it.
    if (isSong(clip) && isSong(before) && sounds.has(before) && was.start_frame < is.start_frame)
      next.set(before, endedAt(was, was.end_frame - by, scene.fps))
    else next.set(clip, shifted(is, by))
  }
  inTurn(left, scene.fps, now, wait)
  inTurn(left.filter(isSong), scene.fps, now, wait, () => 'songs') // also if each has its own lane

  const speakerOf = speakers(scene)
  for (const clips of others.filter(isAlone)) {
    const [caption, speaker] = [clips[0]!, speakerOf(clips[0]!)]
    const said = speaker && !gone.has(speaker.id) && !own.has(speaker.id) && now(speaker)
    if (said) next.set(caption, saidAt(caption, said, said.start_frame - speaker.start_frame, at, scene.fps))
    else if (!speaker || caption.params.speech !== speaker.params.media_id) put(clips) // others follow their words
  }
  const tracks = scene.tracks.flatMap(clip => (gone.has(clip.id) ? [] : (now(clip) ?? [])))
  return { ...scene, ...marksMoved(scene, frame => frame && at(frame)), tracks }
}
// Captions stay with what is said, and end with it when the film is cut there.
function saidAt(caption: Clip, speaker: Clip, by: number, at: Change['at'], fps: number): Clip {
  const moved = shifted(caption, by)
  const end = Math.max(at(caption.end_frame), speaker.end_frame)
  return moved.start_frame < end && end < moved.end_frame ? withEnds(moved, moved.start_frame, end, fps) : moved
}

// ---- Opening and closing

// When a single lane opens or closes, only linked clips and captions go along. Clips of the story stay, also those to which
// a title is linked.
function laneRetimed(scene: Scene, lane: string, { at, own = noClips }: Pick<Change, 'at' | 'own'>): Scene {
  const clips = scene.tracks.filter(clip => laneKey(clip) === lane)
  const story = new Set(storyOf(scene).flatMap(part => part.clips))
  const links = new Set([...story].flatMap(({ link_id }) => link_id ?? []))
  const stays = (clip: Clip) => story.has(clip) || (!isSound(clip) && !!clip.link_id && links.has(clip.link_id))
  const isBehind = (clip: Clip) => stays(clip) && !own.has(clip.id) && at(clip.start_frame) !== clip.start_frame
  const end = Math.min(...clips.map(clip => (isBehind(clip) ? clip.start_frame : Infinity)))
  const way = ({ start_frame: start }: Clip) => (start < end ? at(start) - start : 0)
  const ways = new Map(clips.map(clip => [clip.id, own.get(clip.id) ?? way(clip)]))
  freeToGo(scene, ways)
  return shift(scene, ways)
}

// Moves everything that begins at or after a frame back to make room.
export function openUp(scene: Scene, time: Time, from: number, by: number, own?: Change['own']): Scene {
  const at = (frame: number) => (frame >= from ? frame + by : frame)
  if (time !== 'film') return time ? laneRetimed(scene, time, { at, own }) : scene
  const way = (clips: readonly Clip[]) => (startOf(clips) >= from ? by : 0)
  const next = new Set(scene.tracks.flatMap(({ id, start_frame }) => (start_frame >= from ? id : [])))
  const behind = storyOf(scene).find(({ start }) => start >= from)
  const starts = new Set(scene.tracks.map(clip => `${laneKey(clip)} ${clip.start_frame}`))
  const end = seenEnd(scene)
  // What also lies over the next picture, like a score or a logo, still lasts until what follows it or until the film ends.
  const lasts = (clip: Clip) => {
    const { start_frame: first, end_frame: last } = clip
    const isOver = first < from && !!behind && 2 * last > behind.start + behind.end
    const isNext = last >= end || starts.has(`${laneKey(clip)} ${last}`)
    return isOver && (isNext || last - first > by) && !(hasSource(clip) && clip.source_span !== undefined)
  }
  return retimed(scene, {
    at,
    cuts: [from],
    own,
    // The sound of a transition begins before its cut.
    heard: clips => (next.has(clips[0]!.sound?.cue ?? '') ? by : way(clips)),
    seen: clips =>
      clips.every(lasts)
        ? clips.map(clip => withEnds(clip, clip.start_frame, clip.end_frame + by, scene.fps))
        : clips.map(clip => shifted(clip, way(clips))),
  })
}

export interface Closing extends Pick<Change, 'own' | 'gone'> {
  // Where titles go of which too little would be left. Without it, they go with the time.
  onto?: Stretch
  faster?: boolean // nothing of the picture is lost, it only plays faster
  through?: boolean // also closes time within parts of the story
}
const leastRest = 0.25 // seconds: a shorter rest of something isn't worth keeping

// Removes stretches of time. What lies over one and goes on behind it becomes shorter, but sounds play on whole.
export function closeUp(
  scene: Scene,
  time: Time,
  wanted: readonly Stretch[],
  { own, gone, onto, faster, through }: Closing = {},
): Scene {
  if (time !== 'film') {
    const at = closing(wanted)
    const left = gone ? { ...scene, tracks: scene.tracks.filter(({ id }) => !gone.has(id)) } : scene
    return time ? laneRetimed(left, time, { at, own }) : left
  }
  const { fps } = scene
  const story = through ? [] : storyOf(scene)
  const stays = story.filter(({ clips }) => !clips.some(({ id }) => gone?.has(id) || own?.has(id)))
  const stretches = wanted.flatMap(stretch => emptyIn(stays, stretch))
  const at = closing(stretches)
  const goes = (frame: number) => stretches.some(([from, to]) => from <= frame && frame < to)
  // Behind the last part of the story nothing follows that others would have to stay with.
  const end = Math.max(...stretches.map(([, to]) => to))
  const goesOn = (clips: readonly Clip[]) =>
    !!onto && lastOf(clips) > end && !goes(startOf(clips)) && stays.every(({ start }) => start < end)
  const over: (readonly Clip[])[] = []
  const late: (readonly Clip[])[] = []
  const next = retimed(scene, {
    at,
    story,
    cuts: stretches.flat(),
    own,
    gone,
    heard: (clips, isMusic) => {
      const [first, last] = [startOf(clips), lastOf(clips)]
      const [to, rest] = [at(first), at(last) - at(first)]
      if (isMusic) return to - first
      // What is said about a section goes with it, even if it takes longer.
      if (through && goes(first) && !isEffect(clips[0]!)) return null
      if (!onto && rest < Math.min((last - first) / 3, leastRest * fps)) return null
      if (onto && !rest) return Math.max(onto[0], Math.min(to, onto[1] - last + first)) - first
      // An effect stays on the cut that it was made for.
      return isEffect(clips[0]!) && goes(first) ? Math.max(-first, at(last) - last) : to - first
    },
    seen: clips => {
      if (goesOn(clips)) return clips
      const [first, last] = [startOf(clips), lastOf(clips)]
      const rest = at(last) - at(first)
      const isLeft = rest >= Math.min((last - first) / 3, (onto ? 1 : leastRest) * fps)
      if (onto && (!isLeft || (onto[0] <= first && at(last) <= onto[1]))) over.push(clips)
      const isFilmed = filmed(clips)
      // Sounds without a picture of their own play on whole, also if they are linked to a title.
      const moved = (clip: Clip) =>
        onto && isSound(clip) && !isFilmed(clip) ? shifted(clip, at(clip.start_frame) - clip.start_frame) : null
      if (isLeft) return shortened(clips, stretches, fps, at).map((clip, index) => clip ?? moved(clips[index]!))
      if (!onto) return clips.map(() => null)
      late.push(clips)
      return clips.map(clip => shifted(clip, at(first) - first))
    },
  })
  return musicFollows(
    scene,
    late.length ? broughtOnto(next, { before: scene, over, late, onto: onto!, faster, at }) : next,
    at,
  )
}
// Music that ended with the film still does. A long recording without a note may be speech: captions tell.
export function musicFollows(before: Scene, after: Scene, at: (frame: number) => number): Scene {
  const end = seenEnd(before)
  const isHeld = heldIn(before)
  const said = new Set(before.tracks.filter(isSpoken).map(({ params }) => params.speech))
  const ids = new Set<string>()
  for (const { clips, isMusic } of soundRuns(before))
    if ((isMusic || clips.some(isSong)) && !said.has(clips[0]!.params.media_id) && clips.at(-1)!.end_frame <= end)
      for (const clip of clips) if (!isHeld(clip)) ids.add(clip.id)
  const ended = (clip: Clip) => (ids.has(clip.id) ? (endedAt(clip, at(end), after.fps) ?? []) : clip)
  return ids.size && at(end) ? { ...after, tracks: after.tracks.flatMap(ended) } : after
}
