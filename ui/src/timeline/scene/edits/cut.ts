// Splits and trims clips.
import { spokenIn, telling } from '../../captions/clips'
import { isSound, isSpoken, leadOf, linkedWith, mapClips, newId, together } from '../clips'
import { isFilm, laneKey } from '../lanes'
import { heldIn, lockFault, looseWith } from '../locks'
import type { Clip, Edit, Scene } from '../scene'
import { cutKeys } from './keys'
import { closeUp, lostBehind, nextStart, openUp, timeOf } from './ripple'
import { lastsIn, resizeSection } from './resize'
import { sectionOf } from './sections'
import { shifted } from './shift'
import { hasSource, reach, slipped, withEnds, type LengthOf } from './source'
import { soundRuns } from './story'

// Splits a clip in two. The right half is a new clip.
export function halves(clip: Clip, frame: number, fps: number, link: string | undefined): [Clip, Clip] {
  // The animation of a module continues across the cut and still ends when it did before.
  const whole: Clip =
    hasSource(clip) || clip.kind === 'media' || clip.source_span !== undefined
      ? clip
      : { ...clip, source_span: (clip.end_frame - clip.start_frame) / fps }
  const [before, behind] = cutKeys(clip, frame)
  const marks = (side: (at: number) => boolean) =>
    clip.clip_markers && { clip_markers: clip.clip_markers.filter(mark => side(mark.frame)) }
  const left = { ...withEnds(whole, clip.start_frame, frame, fps), keyframes: before, ...marks(at => at < frame) }
  const { transition_in: _, fade_in: __, ...rest } = withEnds(whole, frame, clip.end_frame, fps)
  delete left.fade_out
  const id = newId(clip.kind)
  const right = { ...rest, id, keyframes: behind, ...marks(at => at >= frame), ...(link && { link_id: link }) }
  // Each half of a caption shows what is said there.
  const words = isSpoken(clip) ? spokenIn(clip, fps) : []
  const said = words.filter(({ from, to }) => from + to < 2 * frame)
  const next = words.slice(said.length)
  return said.length && next.length ? [telling(left, said, fps), telling(right, next, fps)] : [left, right]
}

// Linked clips stay linked on each side of a cut, but the two sides are separated from each other.
function newLinks() {
  const links = new Map<string, string>()
  return (link: string | undefined) => link && (links.get(link) ?? links.set(link, newId('link')).get(link)!)
}

// Returns the clips that a cut at a frame is meant for: the selected ones there, or else the film with its sound. Titles
// and music are only cut if they are selected.
export function meantAt(scene: Scene, frame: number, selected: readonly string[]): string[] {
  const all = scene.tracks.filter(clip => clip.start_frame < frame && frame < clip.end_frame)
  const chosen = all.filter(({ id }) => selected.includes(id))
  const seen = all.filter(clip => !isSound(clip))
  // A voice is cut at several places, one after another: its other pieces are meant as well as the selected one.
  const last = chosen.length ? undefined : scene.tracks.find(({ id }) => id === selected.at(-1))
  const run = last && isSound(last) ? soundRuns(scene).find(({ clips }) => clips.includes(last)) : undefined
  const pieces = all.filter(clip => run?.clips.includes(clip))
  const choices = [chosen, pieces, seen.filter(isFilm), seen, all]
  return (choices.find(clips => clips.length) ?? []).map(({ id }) => id)
}

// Splits the clips under a frame, together with those linked to them. `held` also splits what is locked.
export const split =
  (ids: readonly string[], frame: number, held = false): Edit =>
  scene => {
    const isUnder = (clip: Clip) => clip.start_frame < frame && frame < clip.end_frame
    const wanted = new Set(held ? linkedWith(scene, ids) : [])
    const all = scene.tracks.filter(clip => wanted.has(clip.id) && isUnder(clip))
    const cut = new Set(held ? all : looseWith(scene, ids, isUnder))
    if (!cut.size) return scene
    const linkOf = newLinks()
    const links = new Set([...cut].map(({ link_id }) => link_id))
    const tracks = scene.tracks.flatMap(clip => {
      if (cut.has(clip)) return halves(clip, frame, scene.fps, linkOf(clip.link_id))
      // What isn't cut stays with its side.
      const isBehind = clip.link_id && links.has(clip.link_id) && clip.start_frame >= frame
      return [isBehind ? { ...clip, link_id: linkOf(clip.link_id) } : clip]
    })
    return { ...scene, tracks }
  }

export interface Trim {
  edge: 'start' | 'end'
  by: number
  ripple?: boolean // moves the following clips along
}
// Returns a clip and those linked to it that have the same end, which are trimmed together.
const sharing = (scene: Scene, id: string, edge: Trim['edge']): Clip[] => {
  const at = edge === 'start' ? 'start_frame' : 'end_frame'
  const linked = new Set(linkedWith(scene, [id]))
  const frame = scene.tracks.find(clip => clip.id === id)?.[at]
  return scene.tracks.filter(other => linked.has(other.id) && other[at] === frame)
}
const everything = () => true
const nothing = () => false

// Returns how far an end can be moved. All sources must reach that far, and one frame must remain. Neighbouring clips
// and the film's beginning are limits too, unless everything moves along.
export function trimReach(
  scene: Scene,
  id: string,
  edge: Trim['edge'],
  lengthOf: LengthOf,
  follows: (clip: Clip) => boolean = nothing,
): [number, number] {
  const clip = scene.tracks.find(clip => clip.id === id)
  if (!clip || heldIn(scene)(clip)) return [0, 0]
  let [least, most] = [-Infinity, Infinity]
  for (const one of sharing(scene, id, edge)) {
    const { start_frame: start, end_frame: end } = one
    const ends = reach(one, scene.fps, lengthOf)
    if (follows !== everything) ends.start = Math.max(0, ends.start)
    for (const other of follows === everything ? [] : scene.tracks) {
      if (laneKey(other) !== laneKey(one) || follows(other)) continue
      if (other.end_frame <= start) ends.start = Math.max(ends.start, other.end_frame)
      if (other.start_frame >= end) ends.end = Math.min(ends.end, other.start_frame)
    }
    least = Math.max(least, edge === 'start' ? ends.start - start : start + 1 - end)
    most = Math.min(most, edge === 'start' ? end - 1 - start : ends.end - end)
  }
  return [Math.min(0, least), Math.max(0, most)]
}
// What follows never moves along with captions of speech, nor with titles that are linked to a film: they would part from it.
function leads(scene: Scene, id: string): boolean {
  const clip = scene.tracks.find(clip => clip.id === id)
  if (!clip || isSound(clip) || timeOf(scene, [clip]) === 'film') return true
  const isTied = (other: Clip) =>
    other !== clip && !isSound(other) && !other.params.ground && other.link_id === clip.link_id
  return !isSpoken(clip) && !(clip.link_id && scene.tracks.some(isTied))
}
export const rippleReach = (scene: Scene, id: string, edge: Trim['edge'], lengthOf: LengthOf) =>
  trimReach(scene, id, edge, lengthOf, leads(scene, id) ? everything : nothing)
// Fails if a lock holds the clip.
function looseClip(scene: Scene, id: string): Clip | undefined {
  const clip = scene.tracks.find(clip => clip.id === id)
  if (clip && heldIn(scene)(clip)) throw lockFault(scene, clip)
  return clip
}
function withEdge(scene: Scene, shared: readonly Clip[], edge: Trim['edge'], by: number): Scene {
  const ids = new Set(shared.map(({ id }) => id))
  return mapClips(scene, clip =>
    !ids.has(clip.id)
      ? clip
      : edge === 'start'
        ? withEnds(clip, clip.start_frame + by, clip.end_frame, scene.fps)
        : withEnds(clip, clip.start_frame, clip.end_frame + by, scene.fps),
  )
}
export const trim =
  (id: string, { edge, by: wanted, ripple }: Trim, lengthOf: LengthOf): Edit =>
  scene => {
    const clip = looseClip(scene, id)
    const follows = ripple && leads(scene, id)
    const [least, most] = trimReach(scene, id, edge, lengthOf, follows ? everything : nothing)
    const by = Math.max(least, Math.min(most, Math.round(wanted)))
    if (!clip || !by) return scene
    const shared = sharing(scene, id, edge)
    const trimmed = (scene: Scene) => withEdge(scene, shared, edge, by)
    if (!follows) return trimmed(scene)
    const { start_frame: start, end_frame: end } = clip
    const time = timeOf(scene, shared)
    const section = time === null && edge === 'end' ? sectionOf(scene, clip) : undefined
    if (section && lastsIn(scene, section, clip))
      return resizeSection(section, section.end_frame - section.start_frame + by, lengthOf)(scene)
    const own = (by: number) => new Map(shared.map(({ id }) => [id, by]))
    // At its start, a clip grows into the room that is made for it, and moves back by what it loses.
    if (edge === 'start')
      return trimmed(
        by < 0
          ? openUp(scene, time, start, -by)
          : closeUp(scene, time, [[start, start + by]], { own: own(-by), onto: [start, end - by] }),
      )
    const next = nextStart(scene, time, clip)
    return trimmed(
      by > 0
        ? openUp(scene, time, Math.min(end, next), by, own(0))
        : closeUp(scene, time, [lostBehind(clip, end + by, next)], { own: own(0), onto: [start, end + by] }),
    )
  }

// Moves an end of a clip. If several clips are chosen, all become as long as this one, and those that touch others move
// along with them.
export const trimAll =
  (ids: readonly string[], id: string, { edge, by }: Omit<Trim, 'ripple'>, lengthOf: LengthOf): Edit =>
  scene => {
    const clip = scene.tracks.find(clip => clip.id === id)
    const chosen = together(looseWith(scene, ids)).map(clips => clips.find(one => one.id === id) ?? leadOf(clips))
    if (!clip || chosen.length < 2) return trim(id, { edge, by }, lengthOf)(scene)
    const length = Math.max(1, clip.end_frame - clip.start_frame + (edge === 'start' ? -by : by))
    const places = new Set(
      scene.tracks.flatMap(one => [`${laneKey(one)} start ${one.start_frame}`, `${laneKey(one)} end ${one.end_frame}`]),
    )
    return chosen
      .sort((a, b) => b.start_frame - a.start_frame)
      .reduce((scene, one) => {
        const [start, end] = [one.start_frame, one.end_frame]
        const more = length - (end - start)
        const ripple = places.has(`${laneKey(one)} start ${end}`) || places.has(`${laneKey(one)} end ${start}`)
        return trim(one.id, { edge, by: edge === 'start' ? -more : more, ripple }, lengthOf)(scene)
      }, scene)
  }

// The ends of clips that meet at a cut.
type Ends = readonly (readonly [id: string, edge: Trim['edge']])[]
const allSharing = (scene: Scene, ends: Ends, wanted = (_: Trim['edge']) => true) =>
  ends.flatMap(([id, edge]) => (wanted(edge) ? sharing(scene, id, edge) : []))
function reachOf(scene: Scene, ends: Ends, lengthOf: LengthOf): [number, number] {
  const all = new Set(allSharing(scene, ends))
  const reaches = ends.map(([id, edge]) => trimReach(scene, id, edge, lengthOf, clip => all.has(clip)))
  return [Math.max(...reaches.map(([least]) => least)), Math.min(...reaches.map(([, most]) => most))]
}
function rolled(scene: Scene, ends: Ends, frame: number, by: number): Scene {
  if (!by) return scene
  const [before, behind] = (['end', 'start'] as const).map(edge => allSharing(scene, ends, one => one === edge))
  const next = withEdge(withEdge(scene, before!, 'end', by), behind!, 'start', by)
  // The sound of a transition stays on its cut.
  const isHeard = ({ sound, locked, start_frame: start, end_frame: end }: Clip) =>
    ends.some(([id, edge]) => edge === 'start' && sound?.cue === id) && !locked && start <= frame && frame < end
  return mapClips(next, clip => (isHeard(clip) ? shifted(clip, Math.max(by, -clip.start_frame)) : clip))
}

// Returns how far the cut between two clips can be moved without moving anything else.
const between = (left: string, right: string): Ends => [
  [left, 'end'],
  [right, 'start'],
]
export const rollReach = (scene: Scene, left: string, right: string, lengthOf: LengthOf) =>
  reachOf(scene, between(left, right), lengthOf)
export const roll =
  (left: string, right: string, wanted: number, lengthOf: LengthOf): Edit =>
  scene => {
    looseClip(scene, left)
    const cut = looseClip(scene, right)?.start_frame ?? 0
    const [least, most] = rollReach(scene, left, right, lengthOf)
    return rolled(scene, between(left, right), cut, Math.max(least, Math.min(most, Math.round(wanted))))
  }
// Moves a cut in all films that begin or end there, such as the cameras at a concert, which stay in time. Returns null if
// one of them doesn't reach that far.
export function rollAll(scene: Scene, frame: number, by: number, lengthOf: LengthOf): Scene | null {
  const ends = scene.tracks.filter(isFilm).flatMap(({ id, start_frame, end_frame }): Ends => {
    return start_frame === frame ? [[id, 'start']] : end_frame === frame ? [[id, 'end']] : []
  })
  const [least, most] = reachOf(scene, ends, lengthOf)
  return least <= by && by <= most ? rolled(scene, ends, frame, by) : null
}
// Shows another part of the source in the same clip.
export const slip =
  (ids: readonly string[], by: number, lengthOf: LengthOf): Edit =>
  scene => {
    const next = together(looseWith(scene, ids)).flatMap(clips => slipped(clips, by, scene, lengthOf))
    const byId = new Map(next.map(clip => [clip.id, clip]))
    return mapClips(scene, clip => byId.get(clip.id) ?? clip)
  }

// Makes room in some lanes. Clips in the way are trimmed, split or removed, unless a lock holds them.
export function clearRoom(scene: Scene, lanes: ReadonlySet<string>, from: number, to: number): Scene {
  const isHeld = heldIn(scene)
  const links = new Set(scene.tracks.flatMap(clip => (lanes.has(laneKey(clip)) ? (clip.link_id ?? []) : [])))
  const isIn = (clip: Clip) => lanes.has(laneKey(clip)) || (!!clip.params.ground && links.has(clip.link_id!))
  const isHit = (clip: Clip) => clip.start_frame < to && clip.end_frame > from && isIn(clip) && !isHeld(clip)
  // The part behind goes its own way, with its part of the sound.
  const parted = scene.tracks.filter(clip => isHit(clip) && clip.start_frame < from && to < clip.end_frame)
  const { tracks } = parted.length
    ? split(
        parted.map(({ id }) => id),
        to,
      )(scene)
    : scene
  return {
    ...scene,
    tracks: tracks.flatMap(clip => {
      if (!isHit(clip)) return [clip]
      if (clip.start_frame < from) return [halves(clip, from, scene.fps, clip.link_id)[0]]
      if (clip.end_frame <= to) return []
      const { id, link_id, transition_in } = clip // the cut may only have moved
      return [{ ...halves(clip, to, scene.fps, link_id)[1], id, ...(transition_in && { transition_in }) }]
    }),
  }
}
