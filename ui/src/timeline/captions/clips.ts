// Captions as clips. Each has the times of its words, in seconds from the start of the clip.
import { captionModule, isCaption, nearby, overlap } from '../scene/clips'
import { newClip } from '../scene/edits/media'
import type { Clip, Scene } from '../scene/scene'
import type { Stretch } from '../scene/stretches'
import { widthOf, type Spoken } from './lines'

export const isOwn = (param: string) => param === 'text' || param === 'times' // as opposed to the captions' common look
export const captionsOf = ({ tracks }: Scene) => tracks.filter(isCaption).sort((a, b) => a.start_frame - b.start_frame)

// Captions in another language lie in a lane of their own, and tell the same speech at the same time. Returns those in the
// language of the chosen one, or otherwise of the first one that was made from speech.
export function captionsWith(chosen: Clip | null | undefined, scene: Scene) {
  const all = captionsOf(scene)
  const one = chosen && isCaption(chosen) ? chosen : (all.find(({ params }) => params.speech) ?? all[0])
  const [own, others] = [true, false].map(is => all.filter(({ layer }) => (layer === one?.layer) === is))
  const near = nearby(own!)
  const isTold = (clip: Clip) =>
    near(clip).some(other => {
      const { speech = clip.params.speech } = other.params
      return speech === (clip.params.speech ?? speech) && 2 * overlap(other, clip) > other.end_frame - other.start_frame
    })
  const lanes = new Set(others!.filter(isTold).map(({ layer }) => layer))
  return all.filter(({ layer }) => !lanes.has(layer))
}

// Splits a text into words. A line break becomes part of the word that follows it.
export const splitWords = (text: string): string[] => text.replace(/\s*\n\s*/g, '\n').match(/\n?\S+/g) ?? []
// In Chinese and Japanese, words aren't separated by spaces.
const close = /[\u3040-\u30ff\u3400-\u9fff、。，！？]/
const isClose = (before: string, after: string) => close.test(before.at(-1)!) && close.test(after[0]!)

// Divides a stretch of time among words whose times are unknown, by their length.
export function spread(texts: readonly string[], { from, to, speech }: Omit<Spoken, 'text'>): Spoken[] {
  const shares = texts.map(text => widthOf(text) + 1)
  const all = shares.reduce((sum, share) => sum + share, 0)
  let at = from
  return texts.map((text, index) => {
    const word = { text, from: at, to: at + ((to - from) * shares[index]!) / all, speech }
    at = word.to
    return word
  })
}

export function spokenIn(clip: Clip, fps: number): Spoken[] {
  const texts = splitWords(`${clip.params.text ?? ''}`)
  const speech = `${clip.params.speech ?? ''}`
  const times = `${clip.params.times ?? ''}`
    .trim()
    .split(/\s+/)
    .map(time => time.split('-').map(Number))
  if (times.length !== texts.length || !times.flat().every(Number.isFinite))
    return spread(texts, { from: clip.start_frame, to: clip.end_frame, speech })
  const zero = clip.start_frame - (clip.source_offset ?? 0) * fps
  const at = (seconds: number) => zero + seconds * fps
  const words = texts.map((text, index) => {
    const [from, to = times[index + 1]?.[0]] = times[index]!
    return { text, from: at(from!), to: to === undefined ? clip.end_frame : at(to), speech }
  })
  return clip.source_offset ? words.filter(({ to }) => to > clip.start_frame + 0.5) : words // the rest is said before it
}

// Returns the clip with different words.
export function telling(clip: Clip, words: readonly Spoken[], fps: number): Clip {
  const joined: Spoken[] = []
  for (const word of words) {
    const last = joined.at(-1)
    if (last && isClose(last.text, word.text))
      joined[joined.length - 1] = { ...last, text: last.text + word.text, to: word.to }
    else joined.push(word)
  }
  const text = joined
    .map(({ text }) => text)
    .join(' ')
    .replaceAll(' \n', '\n')
    .trim()
  const time = (frame: number) => Math.max(0, Math.round(((frame - clip.start_frame) / fps) * 1000) / 1000)
  const times = joined.map(({ from, to }) => `${time(from)}-${time(to)}`).join(' ')
  const { source_offset: _, source_span: __, ...rest } = clip
  const speech = words[0]?.speech
  return { ...rest, label: text, params: { ...clip.params, text, times, ...(speech && { speech }) } }
}

// Gives a caption that is added by hand the look and lane of the one before it, or of the first one.
export function likeOthers(clip: Clip, scene: Scene, usual: Clip['params']): Clip {
  const all = captionsOf(scene)
  const like = all.findLast(({ start_frame }) => start_frame <= clip.start_frame) ?? all[0]
  const look = like?.params ?? usual
  const params = Object.entries(clip.params).map(([key, value]) => [key, isOwn(key) ? value : (look[key] ?? value)])
  return { ...clip, layer: like?.layer ?? clip.layer, params: Object.fromEntries(params) }
}

const soon = 0.7 // seconds: a caption stays until the next one if the gap is shorter than this
const least = 0.8 // seconds that a caption stays at least, to be readable
const layer = 8 // above all pictures

// The new caption gets the look and place of `like`.
export function captionOf(
  line: readonly Spoken[],
  next: readonly Spoken[] | undefined,
  like: Clip | undefined,
  { fps, total_frames }: Scene,
): Clip {
  const start = Math.round(line[0]!.from)
  const follows = next ? Math.round(next[0]!.from) : total_frames
  const end = Math.ceil(line.at(-1)!.to - 1e-3)
  const until = follows - end < soon * fps ? follows : Math.max(end, start + Math.round(least * fps))
  const fresh = newClip('anim-plugin', captionModule, '', start, Math.min(until, follows))
  const { id, start_frame, end_frame } = fresh
  return telling(like ? { ...like, id, start_frame, end_frame, keyframes: [] } : { ...fresh, layer }, line, fps)
}

// Removes the words from a caption that are cut out of the film. `at` maps frames to the shortened film, and `rest` is
// the clip without the stretches that were cut.
export function withoutCuts(
  clip: Clip,
  rest: Clip,
  stretches: readonly Stretch[],
  at: (frame: number) => number,
  fps: number,
): Clip | null {
  const words = spokenIn(clip, fps)
  const left = words.filter(word => {
    const middle = (word.from + word.to) / 2
    return !stretches.some(([from, to]) => from <= middle && middle < to)
  })
  if (!left.length) return words.length ? null : rest
  return telling(
    rest,
    left.map(word => ({ ...word, from: at(word.from), to: at(word.to) })),
    fps,
  )
}
