// What must hold after every edit of a scene, told from what a scene means and not from how it is edited or drawn.
import { maxFrames, maxLayer, minLayer } from '../limits'
import { same } from '../merge'
import { opened } from '../opening'
import type { Clip, Scene } from '../scene'
import { lane, lanesIn, told, type Done } from './done'
import { kept } from './kept'
import { frameOf, playing, secondAt } from './playing'
import { parted } from './together'

const isFilm = ({ kind, params, source_span }: Clip) =>
  (kind === 'media' || kind === 'audio') && source_span !== undefined && params.freeze === undefined

// Returns by how many frames a sound is away from where it belongs to its film, also if they are at different times.
function between(film: Clip, sound: Clip, fps: number): number {
  const from = sound.source_offset ?? 0
  return Math.max(
    ...[0.1, 0.5, 0.9].map(part => {
      const frame = film.start_frame + (film.end_frame - film.start_frame) * part
      const second = secondAt(film, frame, fps)
      const isHeard = second >= from && second <= from + sound.source_span!
      if (!isHeard && film.params.ramp) return 0
      // In slow motion, less than a frame of the source lasts several frames.
      return Math.min(
        Math.abs(frameOf(sound, second, fps) - frame),
        Math.abs(secondAt(sound, frame, fps) - second) * fps,
      )
    }),
  )
}
// Returns by how many frames each sound is out of time with its film. Larger groups were linked by the user, who may link
// anything.
function outOfTime({ tracks, fps }: Scene): Map<string, number> {
  const most = new Map<string, number>()
  const links = new Map<string, Clip[]>()
  for (const clip of tracks.filter(isFilm))
    if (clip.link_id) links.set(clip.link_id, [...(links.get(clip.link_id) ?? []), clip])
  for (const clips of links.values()) {
    const [film, sound] = ['media', 'audio'].map(kind => clips.find(clip => clip.kind === kind))
    if (clips.length !== 2 || !film || !sound || film.params.media_id !== sound.params.media_id) continue
    most.set(sound.label, Math.max(between(film, sound, fps), most.get(sound.label) ?? 0))
  }
  return most
}

// ---- The rules

function* cuts({ tracks }: Scene) {
  const ends = new Map(tracks.map(clip => [`${lane(clip)} ${clip.end_frame}`, clip]))
  for (const clip of tracks)
    if (clip.transition_in && !clip.params.ground) yield { clip, left: ends.get(`${lane(clip)} ${clip.start_frame}`) }
}
const place = ({ start_frame, end_frame, source_offset, source_span, params }: Clip) =>
  JSON.stringify([start_frame, end_frame, source_offset, source_span, params])

export function* broken(done: Done): Generator<string> {
  const { before, after, lengthOf, unlocks, joins, links } = done
  const { tracks, fps } = after
  // The rules of stored scenes
  const ids = new Set<string>()
  for (const clip of tracks) {
    if (!clip.id || ids.has(clip.id)) yield `${told(clip)} has the id of another clip`
    ids.add(clip.id)
    const { start_frame: start, end_frame: end, layer } = clip
    if (!clip.module_id || !clip.kind || !(layer >= minLayer && layer <= maxLayer))
      yield `${told(clip)} can't be stored`
    if (!Number.isInteger(start) || !Number.isInteger(end) || start < 0 || end <= start)
      yield `${told(clip)} has no whole frames`
  }
  if (!Number.isInteger(after.total_frames) || after.total_frames < 1 || after.total_frames > maxFrames)
    yield `the film has ${after.total_frames} frames`
  if (!same(opened(JSON.parse(JSON.stringify(after))), after)) yield 'the scene is another one when it is opened again'

  for (const [name, clips] of lanesIn(after)) {
    const inTime = clips.filter(({ params }) => !params.ground).sort((a, b) => a.start_frame - b.start_frame)
    for (const [at, clip] of inTime.entries())
      if (at && inTime[at - 1]!.end_frame > clip.start_frame)
        yield `${told(inTime[at - 1]!)} and ${told(clip)} overlap in ${name}`
  }

  for (const clip of tracks.filter(isFilm)) {
    const [from, span, all] = [clip.source_offset ?? 0, clip.source_span!, lengthOf(clip) ?? Infinity]
    const frame = 0.3 // seconds: a frame at fourfold speed, also of an earlier frame rate
    if (!(span > 0) || from < 0 || from + span > all + frame) yield `${told(clip)} plays ${from} + ${span} of ${all} s`
    const frames = playing(clip)[0].at(-1)! * fps
    if (Math.abs(frames - (clip.end_frame - clip.start_frame)) > 1.5) yield `${told(clip)} plays ${frames} frames`
  }

  const was = outOfTime(before)
  const most = Math.max(1, fps / 24) + 0.05 // just over one frame, also of an earlier frame rate
  for (const [sound, off] of links ? [] : outOfTime(after))
    if (off > most && (was.get(sound) ?? 0) <= most) yield `“${sound}” is ${off.toFixed(1)} frames out of time`

  const joined = new Set(
    [...cuts(before)].flatMap(({ clip, left }) => [`${left?.label} ${clip.label}`, `${left?.id} ${clip.id}`]),
  )
  for (const { clip, left } of cuts(after))
    if (!left || !(joins || joined.has(`${left.label} ${clip.label}`) || joined.has(`${left.id} ${clip.id}`)))
      yield `${told(clip)} has a transition that belongs to another cut, after ${left && told(left)}`

  const now = new Map(tracks.map(clip => [clip.id, clip]))
  for (const { clip, left } of joins ? [] : cuts(before)) {
    const [a, b] = [left && now.get(left.id), now.get(clip.id)]
    if (a && b && !b.transition_in && lane(a) === lane(b) && a.end_frame === b.start_frame)
      yield `${told(b)} has lost its transition although ${told(a)} is still before it`
  }

  yield* parted(done)
  yield* kept(done)

  if (unlocks) return
  const held = new Set(before.tracks.flatMap(({ locked, link_id }) => (locked && link_id ? link_id : [])))
  for (const clip of before.tracks) {
    if (!clip.locked && !(clip.link_id && held.has(clip.link_id))) continue
    const is = now.get(clip.id)
    if (!is || place(is) !== place(clip)) yield `${told(clip)} is held, but is now ${is ? told(is) : 'gone'}`
  }
}
