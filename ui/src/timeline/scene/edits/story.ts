// The story of a film: the clips that carry it, one after another. Everything else stands with them: titles, captions,
// sounds, effects and cameras.
import { isLogo } from '../../../brand/logo'
import { joined, type Stretch } from '../stretches'
import { isCaption, isMedia, isSound, laneKey, laneKind, nearby, sayers, together } from '../clips'
import { isFilm } from '../lanes'
import type { Clip, Scene } from '../scene'
import { closing, isSong } from './closing'
import { spanOf } from './source'

// Returns the lowest lane with films or pictures, or undefined in films that have only text and cards.
export function filmLane({ tracks }: Pick<Scene, 'tracks'>): string | undefined {
  let lowest: Clip | undefined
  for (const clip of tracks) if (!(lowest && lowest.layer <= clip.layer) && isFilm(clip)) lowest = clip
  return lowest && laneKey(lowest)
}
// Returns the end of the last visible clip. Sounds may be longer.
export const seenEnd = ({ tracks }: Scene) =>
  tracks.reduce((end, clip) => (isSound(clip) ? end : Math.max(end, clip.end_frame)), 0)

// A part of the story is a single clip, or everything that a template has put into a section.
export interface Part {
  clips: readonly Clip[]
  start: number
  end: number
}
const partOf = (clip: Clip): Part => ({ clips: [clip], start: clip.start_frame, end: clip.end_frame })
const stretchOf = ({ start, end }: Part): Stretch => [start, end]

const isCard = (clip: Clip) =>
  laneKind(clip) === 'picture' &&
  !['camera', 'transition', 'vfx-shader'].includes(clip.kind) &&
  !clip.params.ground &&
  !isLogo(clip)

// In a film of cards, a ground that lies under several of them isn't one itself.
function withoutGround(cards: readonly Clip[]): readonly Clip[] {
  const end = Math.max(...cards.map(({ end_frame }) => end_frame))
  const length = ({ start_frame, end_frame }: Clip) => end_frame - start_frame
  const isGround = (ground: Clip) => {
    const isWithin = (card: Clip) => card.start_frame >= ground.start_frame && card.end_frame <= ground.end_frame
    const isOver = (card: Clip) => card.layer > ground.layer && isWithin(card) && length(card) < 0.9 * length(ground)
    const above = cards.filter(isOver).map(partOf)
    const left = closing(joined(above.map(stretchOf)))
    const rest = left(ground.end_frame) - left(ground.start_frame)
    const follow = Math.min(...above.map(({ end }) => end)) <= Math.max(...above.map(({ start }) => start))
    return follow && 2 * rest < length(ground)
  }
  return cards.filter(card => !(2 * length(card) > end && isGround(card)))
}

// In a film from a template, whatever is on the picture belongs together. A part ends where all of it changes at once.
function composed(cards: readonly Clip[], fps: number): Part[] {
  const parts: (Part & { clips: Clip[] })[] = []
  for (const clip of [...cards].sort((a, b) => a.start_frame - b.start_frame)) {
    const last = parts.at(-1)
    // Shorter pauses are part of the film.
    if (last && clip.start_frame - last.end < fps) last.end = Math.max(last.end, clip.start_frame)
    if (last && clip.start_frame < last.end) {
      last.clips.push(clip)
      last.end = Math.max(last.end, clip.end_frame)
    } else parts.push({ ...partOf(clip), clips: [clip] })
  }
  return parts
}

// Returns the parts in the order in which they begin: the lowest lane with films (or with cards, if there are
// none), and clips of other lanes that have nothing of the story below them.
export function storyOf(scene: Scene): readonly Part[] {
  if (!known.has(scene)) known.set(scene, foundIn(scene))
  return known.get(scene)!
}
const known = new WeakMap<Scene, readonly Part[]>() // edits ask for the same scene several times
function foundIn(scene: Scene): Part[] {
  const free = scene.tracks.filter(isCard)
  const made = free.filter(({ screen_id }) => screen_id).length
  if (made && 2 * made >= free.length) return composed(free, scene.fps)
  const parts: Part[] = []
  const main = filmLane({ tracks: free })
  const lanes = new Map<string, Clip[]>()
  for (const clip of main ? free : withoutGround(free))
    lanes.set(laneKey(clip), [...(lanes.get(laneKey(clip)) ?? []), clip])
  const inOrder = [...lanes].sort(([a, [one]], [b, [other]]) =>
    a === main ? -1 : b === main ? 1 : one!.layer - other!.layer,
  )
  for (const [, clips] of inOrder) {
    const at = closing(joined(parts.map(stretchOf)))
    // Cards may overlap a little while one replaces the other.
    const isAlone = ({ start_frame: start, end_frame: end }: Clip) => at(end) - at(start) > 0.75 * (end - start)
    parts.push(...clips.filter(isAlone).map(partOf))
  }
  return parts.sort((a, b) => a.start - b.start)
}
// Returns how much of a stretch can be closed. The next part may get over the end of another one, but not over one that
// began within the stretch, nor onto one in its own lane. At the end of the film, all others stay whole.
export function emptyIn(story: readonly Part[], [from, to]: Stretch): Stretch[] {
  const laneOf = ({ clips }: Part) => laneKey(clips[0]!)
  const next = story.find(({ start }) => start >= to)
  const stays = story.filter(part => part.start < to && (part.start >= from || !next || laneOf(part) === laneOf(next)))
  const first = Math.max(from, ...stays.map(({ end }) => end))
  const isFilled = story.some(({ start, end }) => start <= first && to <= end)
  return first < to && !isFilled ? [[first, to]] : []
}

// ---- Sounds without a picture

const shortest = 4 // seconds: without a note, shorter sounds are effects
export const isEffect = (clip: Clip) =>
  isSound(clip) && !clip.link_id && (clip.sound ? clip.sound.role === 'sfx' : (clip.source_span ?? Infinity) < shortest)

export interface Run {
  clips: readonly Clip[]
  isMusic: boolean
}
// Returns the sounds that have no picture. Music stays together, also if it was split or plays once more, and what was only
// split of anything else, except speech at the given cuts.
export function soundRuns({ tracks, fps }: Scene, cuts: readonly number[] = []): Run[] {
  const seen = new Set(tracks.flatMap(clip => (clip.link_id && !isSound(clip) ? clip.link_id : [])))
  const own = tracks.filter(clip => isSound(clip) && !(clip.link_id && seen.has(clip.link_id)))
  const from = (clip: Clip) => clip.source_offset ?? 0
  const isSame = (a: Clip, b: Clip) => a.params.media_id === b.params.media_id
  const goesOn = (last: Clip, clip: Clip) =>
    isSame(last, clip) && Math.abs(from(clip) - from(last) - spanOf(last, fps)) < 1 / fps
  const follows = (last: Clip, clip: Clip) => goesOn(last, clip) || (isSame(last, clip) && from(clip) <= from(last))
  const all = together(own.filter(({ link_id }) => link_id))
  const open = new Map<string, Clip[]>() // by their lane and end
  const alone = own.filter(({ link_id }) => !link_id)
  for (const clip of alone.sort((a, b) => a.start_frame - b.start_frame)) {
    const before = open.get(`${laneKey(clip)} ${clip.start_frame}`)
    const run = before && follows(before.at(-1)!, clip) ? before : []
    if (!run.length) all.push(run)
    run.push(clip)
    open.set(`${laneKey(clip)} ${clip.end_frame}`, run)
  }
  const end = seenEnd({ tracks } as Scene)
  // Without a note, music is what lies under most of the film.
  const isMusic = (clips: readonly Clip[]) => {
    const [first, last] = [clips[0]!, clips.at(-1)!]
    const under = Math.min(end, last.end_frame) - first.start_frame
    return first.sound ? first.sound.role === 'bgm' : 3 * under > 2 * end
  }
  return all.flatMap((clips): Run[] => {
    if (clips[0]!.link_id || isMusic(clips)) return [{ clips, isMusic: isMusic(clips) }]
    const parts: Clip[][] = []
    for (const clip of clips) {
      const last = parts.at(-1)
      if (last && goesOn(last.at(-1)!, clip) && !cuts.includes(clip.start_frame)) last.push(clip)
      else parts.push([clip])
    }
    return parts.map(clips => ({ clips, isMusic: false }))
  })
}

// Finds what is said under a caption: the speech that it was made from, a voice, the sound of the film, or another
// recording.
export function speakers(scene: Scene): (caption: Clip) => Clip | undefined {
  if (!scene.tracks.some(isCaption)) return () => undefined
  const silent = new Set(soundRuns(scene).flatMap(({ clips, isMusic }) => (isMusic ? clips : [])))
  const maySpeak = (clip: Clip) => isSound(clip) && !clip.muted && !silent.has(clip) && clip.sound?.role !== 'sfx'
  const near = nearby(scene.tracks.filter(isMedia))
  return caption => {
    const { start_frame: start, end_frame: end } = caption
    if (caption.params.speech) return sayers(near(caption), caption)[0] // also if it lies under most of the film like music
    const under = near(caption).filter(clip => clip.start_frame <= start && start < clip.end_frame)
    const sounds = under.filter(maySpeak)
    const covers = (clip: Clip) => 2 * (clip.end_frame - start) >= end - start
    return (
      sounds.find(clip => covers(clip) && clip.sound?.role === 'voice') ??
      // A recording that is as short as a sentence is heard for its words, one under several pictures may be, too.
      sounds.find(clip => covers(clip) && !clip.link_id && !isEffect(clip) && !isSong(clip)) ??
      sounds.find(clip => clip.link_id && end <= clip.end_frame) ??
      sounds.find(clip => !clip.link_id && end <= clip.end_frame) ??
      sounds.find(({ link_id }) => link_id) ??
      sounds.find(covers)
    )
  }
}
