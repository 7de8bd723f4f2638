// Finds out which second of which recording is visible during playback, now and after each of the next cuts.
import type { Clip, MediaParams, Scene } from '../../timeline/scene/scene'
import { withoutCovered } from './covered'
import { firstOf, seenAt } from './order'
import type { Media } from './protocol'
import { sourceTime } from './source'

export interface Take {
  clip: Clip
  frame: number // of the scene, at which `second` is visible
  url: string
  second: number
  rate: number // seconds of the recording per second of playback
  step: number // seconds of the recording per frame of the scene
  late: number // seconds that a film may lag
  isOnly: boolean // no exact pictures can replace it
  ratio?: number // width / height of the recording as it should be seen
}
export interface Next {
  takes: Take[]
  edge: number // the next frame at which a film appears or disappears
}

const fewest = 0.0625 // the slowest and fastest rates that a `<video>` plays at
const most = 16
const maxEdges = 32 // to look ahead: a recording may be split into thousands of adjoining pieces

// Exported pages contain their films, but no media server that makes exact pictures.
export const hasPictures = ({ kind, url }: Media) => kind !== 'video' || url.startsWith('http')

// Returns nothing if a `<video>` can't play the clip, for example backwards.
export function takeOf(
  clip: Clip,
  frame: number,
  { fps }: Pick<Scene, 'fps'>,
  media: Record<string, Media>,
  speed: number,
): Take | undefined {
  const { reverse, freeze, ramp, speed: own = 1 } = clip.params as MediaParams,
    film = filmOf(clip, media),
    rate = own * speed,
    // During a transition, the first picture stands until the recording begins.
    stands = (clip.source_offset ?? 0) + ((frame - clip.start_frame) / fps) * own < 0
  if (stands || !film?.play_url || reverse || ramp?.length || (freeze ?? null) !== null || rate < fewest || rate > most)
    return
  return take(clip, frame, fps, film, rate)
}

// Returns the take for a single picture if the film has no exact pictures.
export function stillOf(clip: Clip, frame: number, { fps }: Scene, media: Record<string, Media>): Take | undefined {
  const film = filmOf(clip, media)
  if (film && !hasPictures(film)) return take(clip, frame, fps, film, 1)
}

function filmOf({ kind, params }: Clip, media: Record<string, Media>): Media | undefined {
  const shown = media[params?.media_id as string]
  return kind === 'media' && shown?.kind === 'video' && !shown.missing ? shown : undefined
}
const maxLate = 0.2
function take(clip: Clip, frame: number, fps: number, film: Media, rate: number): Take {
  const { source_offset = 0, params } = clip,
    second = sourceTime(clip, (frame - clip.start_frame) / fps, 1 / fps),
    isOnly = !hasPictures(film)
  return {
    clip,
    frame,
    url: film.play_url,
    rate,
    second,
    step: ((params as MediaParams).speed ?? 1) / fps,
    // A film that can't be replaced may show any picture of its clip.
    late: isOnly ? Math.max(maxLate, (second - source_offset) / rate) : maxLate,
    isOnly,
    ratio: film.ratio,
  }
}

// On a busy machine, web views sometimes miss that a phone was held upright, and show its recording lying for as long as it
// stays open.
export const isOnItsSide = (
  { ratio = 1, isOnly }: Take,
  { videoWidth, videoHeight }: Pick<HTMLVideoElement, 'videoWidth' | 'videoHeight'>,
) => !isOnly && (videoWidth - videoHeight) * (ratio - 1) < 0

// Whether a film that plays `before` reaches `take` just by playing on, even across a cut.
export const leadsTo = (before: Take, take: Take) =>
  before.url === take.url &&
  before.rate === take.rate &&
  Math.abs(before.second + (take.frame - before.frame) * take.step - take.second) < take.step / 2

export function takesAt(scene: Scene, frame: number, media: Record<string, Media>, speed: number): Take[] {
  const seen = withoutCovered(seenAt(scene, frame), frame, scene, media)
  return seen.flatMap(({ clip }) => takeOf(clip, frame, scene, media, speed) ?? [])
}

// Frames at which a clip may appear or disappear.
const edgesOf = ({ start_frame, end_frame, fade_in = 0, fade_out = 0, transition_in }: Clip) => {
  const length = transition_in?.frames ?? 0,
    begin = firstOf(start_frame, length)
  return [begin, begin + length, start_frame + fade_in, end_frame - fade_out, end_frame]
}

// Returns the takes that begin next, in order. A recording that simply continues after a cut isn't among them. `loop` is the
// range that is repeated.
export function takesBehind(
  scene: Scene,
  frame: number,
  media: Record<string, Media>,
  speed: number,
  count: number,
  [begin, end] = [NaN, scene.total_frames],
): Next {
  const changing = scene.tracks.filter(clip => clip.kind === 'camera' || takeOf(clip, frame, scene, media, speed)),
    edges = [...new Set(changing.flatMap(edgesOf))].filter(edge => edge > frame && edge < end).sort((a, b) => a - b),
    next: Next = { takes: [], edge: edges[0] ?? end }
  for (const edge of edges.slice(0, maxEdges)) {
    const before = takesAt(scene, edge - 1, media, speed)
    for (const take of takesAt(scene, edge, media, speed)) {
      const on = before.findIndex(one => leadsTo(one, take))
      if (on < 0) next.takes.push(take)
      else before.splice(on, 1)
    }
    if (next.takes.length >= count) break
  }
  if (begin >= 0 && next.takes.length < count) next.takes.push(...takesAt(scene, begin, media, speed))
  next.takes.splice(count)
  return next
}
