// Keeps captions on their words when the speech is sped up, trimmed, slipped or cut. A caption goes if its words are no
// longer heard or seen.
import { sourceTime } from '../../frames/player/source'
import { isCaption, isMedia } from '../scene/clips'
import { heldIn } from '../scene/locks'
import type { Clip, Scene } from '../scene/scene'
import { frameAtSource } from '../transcript/words'
import { spokenIn, telling } from './clips'

const plays = ({ start_frame, end_frame, source_offset, source_span, params }: Clip) =>
  JSON.stringify([start_frame, end_frame, source_offset, source_span, params.speed, params.ramp, params.reverse])

interface Pieces {
  before: Clip[]
  after: Clip[]
  still: Set<Clip> // old clips that haven't changed
  known: Set<string>
  fps: number
}

// Finds the clip that a frame of the old scene was in, and the clip that plays the same moment now.
function found(frame: number, { before, after, known, fps }: Pieces): { was: Clip; is?: Clip } | null {
  const was = before.find(clip => clip.start_frame <= frame && frame < clip.end_frame)
  if (!was) return null
  const second = sourceTime(was, (frame - was.start_frame) / fps, 0)
  const is = after.find(clip => {
    const own = clip.id === was.id || !known.has(clip.id) || (!!was.link_id && clip.link_id === was.link_id)
    const ends = [0, (clip.end_frame - clip.start_frame) / fps].map(time => sourceTime(clip, time, 0))
    return own && Math.min(...ends) - 1e-3 <= second && second <= Math.max(...ends) + 1e-3
  })
  return { was, is }
}

function follow(caption: Clip, pieces: Pieces): Clip | null {
  const { fps, before, still } = pieces
  const below = before.find(clip => clip.start_frame <= caption.start_frame && caption.start_frame < clip.end_frame)
  if (below && still.has(below) && caption.end_frame <= below.end_frame) return caption
  const words = spokenIn(caption, fps)
  if (!words.length) return caption
  const places = words.map(({ from, to }) => found((from + to) / 2, pieces))
  if (places.every(place => !place?.is)) return places[0] ? null : caption
  const moved =
    ({ was, is }: { was: Clip; is: Clip }) =>
    (frame: number) =>
      plays(was) === plays(is) ? frame : frameAtSource(is, sourceTime(was, (frame - was.start_frame) / fps, 0), fps)
  const told = words.flatMap((word, at) => {
    const place = places[at]
    if (!place?.is || place.is.params.reverse) return place && !place.is ? [] : [word]
    const go = moved({ was: place.was, is: place.is })
    return [{ ...word, from: go(word.from), to: go(word.to) }]
  })
  if (told.length === words.length && told.every((word, at) => Math.abs(word.from - words[at]!.from) < 0.5))
    return caption
  const start_frame = Math.round(told[0]!.from + caption.start_frame - words[0]!.from)
  const over = Math.max(0, caption.end_frame - words.at(-1)!.to) // how long the caption stays after its last word
  const end_frame = Math.max(start_frame + 1, Math.round(told.at(-1)!.to + over))
  return telling({ ...caption, start_frame, end_frame }, told, fps)
}

export function captionsFollow(before: Scene, after: Scene): Scene {
  if (before.tracks === after.tracks || before.fps !== after.fps) return after
  const old = new Set(before.tracks)
  const isHeld = heldIn(after)
  const captions = after.tracks.filter(clip => isCaption(clip) && clip.params.speech && !isHeld(clip) && old.has(clip))
  if (!captions.length) return after
  const known = new Set(before.tracks.map(({ id }) => id))
  const told = new Map<string, Pieces | null>()
  const piecesOf = (speech: string) => {
    if (told.has(speech)) return told.get(speech)!
    const of = ({ tracks }: Scene) =>
      tracks
        .filter(clip => isMedia(clip) && clip.params.media_id === speech)
        .sort((a, b) => Number(b.kind === 'audio') - Number(a.kind === 'audio'))
    const [old, now] = [of(before), of(after)]
    const ways = new Map(now.map(clip => [clip.id, plays(clip)]))
    const still = new Set(old.filter(clip => ways.get(clip.id) === plays(clip)))
    const same = still.size === old.length && old.length === now.length
    told.set(speech, same ? null : { before: old, after: now, still, known, fps: after.fps })
    return told.get(speech)!
  }
  const next = new Map<Clip, Clip | null>()
  for (const caption of captions) {
    const pieces = piecesOf(`${caption.params.speech}`)
    const followed = pieces ? follow(caption, pieces) : caption
    if (followed !== caption) next.set(caption, followed)
  }
  if (!next.size) return after
  return { ...after, tracks: after.tracks.flatMap(clip => (next.has(clip) ? (next.get(clip) ?? []) : clip)) }
}
