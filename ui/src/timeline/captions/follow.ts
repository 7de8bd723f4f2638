// Keeps captions on their words when the speech is sped up, trimmed, slipped, cut or moved. A caption goes if its words are
// no longer heard or seen, and is divided if its speech was.
import { sourceTime } from '../../frames/player/source'
import { isMedia, isSpoken, nearby, newId, sayers } from '../scene/clips'
import { shifted } from '../scene/edits/shift'
import { heldIn } from '../scene/locks'
import type { Clip, Scene } from '../scene/scene'
import { frameAtSource } from '../transcript/words'
import { isOwn, spokenIn, telling } from './clips'
import type { Spoken } from './lines'

const plays = ({ source_offset, source_span, params }: Clip) =>
  JSON.stringify([source_offset, source_span, params.speed, params.ramp, params.reverse])
const isSame = (a: Clip, b: Clip) =>
  a.end_frame - a.start_frame === b.end_frame - b.start_frame && plays(a) === plays(b)

interface Piece {
  clip: Clip
  first: number // seconds of its source
  last: number
}
// The clips that play a file, sounds first.
interface Pieces {
  before: ReturnType<typeof nearby>
  after: readonly Piece[]
  now: ReadonlyMap<string, Piece>
  known: ReadonlySet<string>
  fps: number
}
interface Said extends Pieces {
  said: readonly Clip[] // what may say the caption
}
function pieceOf(clip: Clip, fps: number): Piece {
  const ends = [0, (clip.end_frame - clip.start_frame) / fps].map(time => sourceTime(clip, time, 0))
  return { clip, first: Math.min(...ends) - 1e-3, last: Math.max(...ends) + 1e-3 }
}

// Finds the clip that a frame of the old scene was in, and the clip that plays the same moment now.
function clipAt({ before, said }: Said, frame: number) {
  const isThere = (clip: Clip) => clip.start_frame <= frame && frame < clip.end_frame
  return said.find(isThere) ?? before({ start_frame: frame, end_frame: frame }).find(isThere)
}
function found(frame: number, pieces: Said): { was: Clip; is?: Clip } | null {
  const { after, now, known, fps } = pieces
  const was = clipAt(pieces, frame)
  if (!was) return null
  const second = sourceTime(was, (frame - was.start_frame) / fps, 0)
  const isHeard = ({ first, last }: Piece) => first <= second && second <= last
  const isOwn = ({ id, link_id }: Clip) => !known.has(id) || (!!was.link_id && link_id === was.link_id)
  const own = now.get(was.id)
  return { was, is: (own && isHeard(own) ? own : after.find(piece => isHeard(piece) && isOwn(piece.clip)))?.clip }
}

interface Heard extends Spoken {
  by: Clip | undefined
}
// Returns the words of a caption where they are heard now, or null if nobody can tell.
function heardIn(caption: Clip, pieces: Said): Heard[] | null {
  const { fps } = pieces
  const words = spokenIn(caption, fps)
  const places = words.map(({ from, to }) => found((from + to) / 2, pieces) ?? found(from, pieces) ?? found(to, pieces))
  const first = places.find(Boolean)
  if (!first) return null
  let last = first // also for words that reach out of their clip
  return words.flatMap((word, at): Heard[] => {
    last = places[at] ?? last
    const { was, is } = last
    if (!is) return []
    const by = is.start_frame - was.start_frame
    const go = (frame: number) => {
      if (isSame(was, is) || is.params.reverse) return frame + by
      const within = Math.max(was.start_frame, Math.min(was.end_frame, frame))
      return frameAtSource(is, sourceTime(was, (within - was.start_frame) / fps, 0), fps) + frame - within
    }
    return [{ ...word, from: go(word.from), to: go(word.to), by: is }]
  })
}
// A film may have been inserted in the middle of a sentence.
function divided(words: readonly Heard[], fps: number): Heard[][] {
  const parts: Heard[][] = []
  for (const word of words) {
    const last = parts.at(-1)?.at(-1)
    const way = last && word.from - last.to
    if (way !== undefined && (word.by === last?.by || (way > -1 && way < fps))) parts.at(-1)!.push(word)
    else parts.push([word])
  }
  return parts
}

function follow(was: Clip, is: Clip, all: Pieces): readonly Clip[] {
  const pieces = { ...all, said: sayers(all.before(was), was) }
  const { fps, now } = pieces
  const below = clipAt(pieces, was.start_frame)
  const { clip: speech } = (below && now.get(below.id)) ?? {}
  if (below && speech && isSame(below, speech) && was.end_frame <= below.end_frame) {
    const by = speech.start_frame - below.start_frame
    if (!by || is.start_frame - was.start_frame === by) return [is] // or the user has moved it
  }
  const [old, words] = [spokenIn(was, fps), heardIn(was, pieces)]
  if (!words || !old.length) return [is]
  const there = spokenIn(is, fps)
  const isThere = ({ from, to }: Spoken, at: number) =>
    Math.abs(from - there[at]!.from) < 0.5 && to - there[at]!.to < 0.5
  if (words.length === old.length && there.length === old.length && words.every(isThere)) return [is]
  const lead = Math.max(0, old[0]!.from - was.start_frame)
  const over = Math.max(0, was.end_frame - old.at(-1)!.to) // how long the caption stays after its last word
  const parts = divided(words, fps)
  return parts.map((part, at) => {
    const start_frame = Math.round(part[0]!.from - (at ? 0 : lead))
    const end = Math.round(part.at(-1)!.to + (at === parts.length - 1 ? over : 0))
    const clip = { ...shifted(is, start_frame - is.start_frame), end_frame: Math.max(start_frame + 1, end) }
    const said = part.map(({ by: _, ...word }) => word)
    return telling(at ? { ...clip, id: newId(clip.kind), keyframes: [] } : clip, said, fps)
  })
}

// Captions with other words were told anew by the edit itself.
const saysSame = ({ params: a }: Clip, { params: b }: Clip) =>
  Object.keys(a).every(key => !isOwn(key) || a[key] === b[key])

export function captionsFollow(before: Scene, after: Scene): Scene {
  if (before.tracks === after.tracks || before.fps !== after.fps) return after
  const { fps } = after
  const old = new Map(before.tracks.map(clip => [clip.id, clip]))
  const isHeld = heldIn(after)
  const told = new Map<unknown, Pieces | null>()
  const piecesOf = (speech: unknown) => {
    if (told.has(speech)) return told.get(speech)!
    const of = ({ tracks }: Scene) =>
      tracks
        .filter(clip => isMedia(clip) && clip.params.media_id === speech)
        .sort((a, b) => Number(b.kind === 'audio') - Number(a.kind === 'audio'))
    const [was, is] = [of(before), of(after)]
    const isStill = was.length === is.length && was.every((clip, at) => clip === is[at])
    const pieces = isStill ? [] : is.map(clip => pieceOf(clip, fps))
    const now = new Map(pieces.map(piece => [piece.clip.id, piece]))
    told.set(speech, isStill ? null : { before: nearby(was), after: pieces, now, known: new Set(old.keys()), fps })
    return told.get(speech)!
  }
  const next = new Map<Clip, readonly Clip[]>()
  for (const clip of after.tracks) {
    const was = old.get(clip.id)
    if (!was || !isSpoken(clip) || isHeld(clip) || !saysSame(was, clip)) continue
    const pieces = piecesOf(clip.params.speech)
    const followed = pieces ? follow(was, clip, pieces) : [clip]
    if (followed[0] !== clip) next.set(clip, followed)
  }
  return next.size ? { ...after, tracks: after.tracks.flatMap(clip => next.get(clip) ?? clip) } : after
}
