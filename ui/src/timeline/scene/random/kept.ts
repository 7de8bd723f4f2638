// What an edit must leave alone: nothing goes that wasn't meant, words are shown while they are heard, and music plays on.
import { spokenIn } from '../../captions/clips'
import { same } from '../merge'
import type { Clip, Scene } from '../scene'
import { lane, told, type Done } from './done'
import { frameOf } from './playing'

const meets = (a: Clip, b: Clip) => a.start_frame < b.end_frame && b.start_frame < a.end_frame
const isMusic = ({ sound, params }: Clip) => sound?.role === 'bgm' || /^(song|bgm)/.test(`${params.media_id}`)

// Returns by how many frames each word of a caption is away from where it is heard. Each word is the second of its file.
function ways(caption: Clip, { tracks, fps }: Scene): Map<string, number> {
  const voices = tracks.filter(
    ({ kind, muted, params }) => kind === 'audio' && !muted && params.media_id === caption.params.speech,
  )
  const isAt = (voice: Clip) => voice.start_frame < caption.end_frame && caption.start_frame < voice.end_frame
  if (voices.some(({ params }) => params.reverse)) return new Map()
  if (voices.some((voice, at) => isAt(voice) && voices.slice(at + 1).some(one => isAt(one) && meets(one, voice))))
    return new Map() // it may belong to either of them
  return new Map(
    spokenIn(caption, fps).flatMap(({ text, from, to }) => {
      const second = parseFloat(text) + 0.2 // in the middle of the word
      const wayTo = (frame: number) => Math.max(0, from - frame, frame - to)
      const own = voices.filter(
        ({ source_offset: first = 0, source_span: span = 0 }) => first - 0.1 <= second && second <= first + span + 0.1,
      )
      return own.length ? [[text, Math.min(...own.map(voice => wayTo(frameOf(voice, second, fps))))]] : []
    }),
  )
}

export function* kept({ before, after, named, trades, joins }: Done): Generator<string> {
  if (!named || before.fps !== after.fps) return
  const now = new Map(after.tracks.map(clip => [clip.id, clip]))
  const old = new Set(before.tracks.map(({ id }) => id))
  const meant = before.tracks.filter(({ id }) => named.has(id))
  const files = new Set(meant.map(({ params }) => params.media_id))
  for (const clip of before.tracks) {
    const is = now.get(clip.id)
    // What a caption says may be heard nowhere, or nowhere any more.
    const isUnknown = !!clip.params.speech && ![before, after].every(scene => ways(clip, scene).size)
    if (!is && !isMusic(clip) && !clip.params.ground && !isUnknown && !meant.some(one => meets(one, clip)))
      yield `${told(clip)} has gone`
    if (!is || named.has(clip.id)) continue
    if (clip.params.speech && !clip.locked && !clip.link_id && !trades && !same(clip, is)) {
      const was = ways(clip, before)
      for (const [word, way] of ways(is, after))
        if (was.get(word)! < 2 && way > 0.2 * after.fps)
          yield `“${word}” in ${told(is)} is ${way.toFixed(1)} frames away from where it is heard`
    }
    const isPushed = after.tracks.some(one => named.has(one.id) && lane(one) === lane(clip))
    if (isMusic(clip) && !clip.params.reverse && !clip.link_id && !files.has(clip.params.media_id) && !isPushed) {
      const end = (is.source_offset ?? 0) + is.source_span!
      const goesOn = (one: Clip) =>
        clip.end_frame !== is.end_frame &&
        one.params.media_id === is.params.media_id &&
        Math.abs((one.source_offset ?? 0) - end) < 0.1
      const piece = after.tracks.find(one => !old.has(one.id) && goesOn(one))
      if (piece && !joins) yield `${told(clip)} has been cut at ${piece.start_frame}`
      if (Math.abs(clip.source_offset! - is.source_offset!) > 0.01) yield `${told(clip)} has lost its beginning`
    }
  }
}
