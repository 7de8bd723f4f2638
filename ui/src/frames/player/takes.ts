// Which second of which recording is to be seen while the scene plays: now, and from each cut on that comes.
import type { Clip, MediaParams, Scene } from '../../timeline/scene/scene'
import { withoutCovered } from './covered'
import { seenAt } from './order'
import type { Media } from './protocol'
import { sourceTime } from './source'

export interface Take {
  clip: Clip
  frame: number // at which
  url: string
  second: number
  rate: number // seconds of it in one second
  shift: number // seconds from there to shortly before the frame's middle: exact pictures are the last that begin before it
  late: number // seconds: then exact pictures do better than a film that comes behind, if there are any
  end?: number // the second from which on it isn't seen any more
}
export interface Next {
  takes: Take[]
  edge: number // the frame at which something changes next
  ending: Take[] // what isn't seen any more from there on
}

const fewest = 0.0625 // of the rates that films play at
const most = 16
const maxEdges = 32 // that are looked at: of a film in thousands of adjoining pieces none needs anything

// A film within a page of its own comes without its exact pictures.
export const hasPictures = ({ kind, url }: Media) => kind !== 'video' || url.startsWith('http')

// None for what a film can't play by itself.
export function takeOf(
  clip: Clip,
  frame: number,
  { fps }: Pick<Scene, 'fps'>,
  media: Record<string, Media>,
  speed: number,
): Take | undefined {
  const { reverse, freeze, ramp, speed: own = 1 } = clip.params as MediaParams,
    film = filmOf(clip, media),
    rate = own * speed
  if (!film?.play_url || reverse || ramp?.length || (freeze ?? null) !== null || rate < fewest || rate > most) return
  return take(clip, frame, fps, film, rate)
}

// A film without exact pictures is moved to this frame.
export function stillOf(clip: Clip, frame: number, { fps }: Scene, media: Record<string, Media>): Take | undefined {
  const film = filmOf(clip, media)
  if (film && !hasPictures(film)) return take(clip, frame, fps, film, 1)
}

function filmOf({ kind, params }: Clip, media: Record<string, Media>): Media | undefined {
  const shown = media[params?.media_id as string]
  return kind === 'media' && shown?.kind === 'video' && !shown.missing ? shown : undefined
}
const take = (clip: Clip, frame: number, fps: number, film: Media, rate: number): Take => ({
  clip,
  frame,
  url: film.play_url,
  rate,
  second: sourceTime(clip, (frame - clip.start_frame) / fps, 1 / fps),
  shift: (0.4 * rate) / fps,
  late: hasPictures(film) ? 0.5 : Infinity,
})

// Whether a film that plays `before` comes to `take` by itself, also behind a cut.
export const leadsTo = (before: Take, take: Take, fps: number) => {
  const { url, rate, second, frame } = before
  return (
    url === take.url &&
    rate === take.rate &&
    Math.abs(second + ((take.frame - frame) / fps) * rate - take.second) < rate / fps / 2
  )
}

export function takesAt(scene: Scene, frame: number, media: Record<string, Media>, speed: number): Take[] {
  const seen = withoutCovered(seenAt(scene, frame), frame, scene, media)
  return seen.flatMap(({ clip }) => takeOf(clip, frame, scene, media, speed) ?? [])
}

// Where films may begin or end to be seen.
const edgesOf = ({ start_frame, end_frame, fade_in = 0, fade_out = 0, transition_in }: Clip) => {
  const length = transition_in?.frames ?? 0,
    begin = start_frame - Math.floor(length / 2)
  return [begin, begin + length, start_frame + fade_in, end_frame - fade_out, end_frame]
}

// Those that begin next, the first one first. What goes on in its recording behind a cut begins nothing. `loop`: the range
// that is played again and again.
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
    next: Next = { takes: [], edge: edges[0] ?? end, ending: [] }
  for (const edge of edges.slice(0, maxEdges)) {
    const before = takesAt(scene, edge - 1, media, speed)
    for (const take of takesAt(scene, edge, media, speed)) {
      const on = before.findIndex(one => leadsTo(one, take, scene.fps))
      if (on < 0) next.takes.push(take)
      else before.splice(on, 1)
    }
    if (edge === next.edge) next.ending = before
    if (next.takes.length >= count) break
  }
  if (begin >= 0 && next.takes.length < count) next.takes.push(...takesAt(scene, begin, media, speed))
  next.takes.splice(count)
  return next
}
