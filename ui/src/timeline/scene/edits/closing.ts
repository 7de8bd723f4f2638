// Removes stretches of time from the film.
import type { Stretch } from '../stretches'
import type { Clip, Scene } from '../scene'
import { isSound, leadOf, overlap } from '../clips'
import { isMusic } from '../lanes'
import { shifted } from './shift'
import { withEnds } from './source'

// Returns the number of stretches that begin before a frame. There may be thousands, for example pauses in an interview.
function countBefore(stretches: readonly Stretch[], frame: number): number {
  let [low, high] = [0, stretches.length]
  while (low < high) {
    const middle = (low + high) >> 1
    if (stretches[middle]![0] < frame) low = middle + 1
    else high = middle
  }
  return low
}
const stretchAt = (stretches: readonly Stretch[], frame: number): Stretch | undefined => {
  const last = stretches[countBefore(stretches, frame + 0.5) - 1]
  return last && frame < last[1] ? last : undefined
}
// Returns where a frame is after the stretches have been removed. They must be in order.
export function closing(stretches: readonly Stretch[]): (frame: number) => number {
  const gone = [0] // until the end of each stretch
  for (const [from, to] of stretches) gone.push(gone.at(-1)! + to - from)
  return frame => {
    const count = countBefore(stretches, frame)
    return frame - gone[count]! + (count ? Math.max(0, stretches[count - 1]![1] - frame) : 0)
  }
}

const fade = 1.5 // seconds
export const isSong = (clip: Clip) => isMusic(clip) && !clip.link_id
// Moves the ends of a clip. Music that loses its end fades out.
function cutTo(clip: Clip, from: number, to: number, fps: number): Clip {
  const next = withEnds(clip, from, to, fps)
  return isSong(clip) && to < clip.end_frame && !clip.fade_out
    ? { ...next, fade_out: Math.min(Math.round(fade * fps), to - from) }
    : next
}
// Returns a clip as far as a frame.
export const endedAt = (clip: Clip, end: number, fps: number): Clip | null =>
  clip.end_frame <= end ? clip : clip.start_frame < end ? cutTo(clip, clip.start_frame, end, fps) : null

// A film must stay in time with its sound, also if that was recorded apart. Other linked clips go their own ways.
function apart(clips: readonly Clip[]): Clip[][] {
  const films = clips.filter(({ kind, source_span }) => kind === 'media' && source_span !== undefined)
  const filmOf = (sound: Clip) =>
    films.find(({ params }) => params.media_id === sound.params.media_id) ??
    ((sound.sound?.role ?? 'voice') === 'voice'
      ? films.find(film => 2 * overlap(film, sound) > film.end_frame - film.start_frame)
      : undefined)
  const parts = new Map<unknown, Clip[]>()
  for (const clip of clips) {
    const own = ((isSound(clip) && filmOf(clip)) || clip).params.media_id ?? clip.id
    parts.set(own, [...(parts.get(own) ?? []), clip])
  }
  return [...parts.values()]
}
// Shortens clips by the stretches that they cover. Each plays on in one piece and fills what is left of its time, in time
// with the picture. If that begins within a stretch, its beginning is cut off, but not that of a sound without a picture.
// Nothing may be left of a clip.
export function shortened(
  clips: readonly Clip[],
  stretches: readonly Stretch[],
  fps: number,
  at = closing(stretches),
): (Clip | null)[] {
  const parts = apart(clips)
  if (parts.length > 1) {
    const next = new Map<Clip, Clip | null>()
    for (const part of parts) shortened(part, stretches, fps, at).forEach((clip, index) => next.set(part[index]!, clip))
    return clips.map(clip => next.get(clip)!)
  }
  const lead = leadOf(clips)
  const first = lead.start_frame
  const within = isSound(lead) ? undefined : stretchAt(stretches, first)
  const by = at(first) - (within ? within[1] : first)
  return clips.map(clip => {
    const from = Math.max(clip.start_frame, at(clip.start_frame) - by)
    const to = Math.min(clip.end_frame, at(clip.end_frame) - by)
    if (from >= to) return null
    if (!by && from === clip.start_frame && to === clip.end_frame) return clip
    const next = shifted(cutTo(clip, from, to, fps), by)
    const keys = new Map(clip.keyframes.map(key => [`${key.prop} ${at(key.frame)}`, { ...key, frame: at(key.frame) }]))
    if (keys.size) next.keyframes = [...keys.values()]
    if (clip.clip_markers) next.clip_markers = clip.clip_markers.map(mark => ({ ...mark, frame: at(mark.frame) }))
    return next
  })
}

// Moves what isn't in any lane: markers and the sections of the storyboard.
export const marksMoved = ({ markers, screens }: Scene, at: (frame: number) => number): Partial<Scene> => ({
  ...(markers && { markers: markers.map(mark => ({ ...mark, frame: at(mark.frame) })) }),
  screens: screens
    .map(screen => ({ ...screen, start_frame: at(screen.start_frame), end_frame: at(screen.end_frame) }))
    .filter(screen => screen.end_frame > screen.start_frame),
})
