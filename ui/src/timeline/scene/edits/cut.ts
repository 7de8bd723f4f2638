// Splits and trims clips.
import { editClips, linkedWith, newId } from '../clips'
import { laneKey } from '../lanes'
import type { Clip, Edit, Scene } from '../scene'
import { cutKeys } from './keys'
import { closeUp, leadingLane, musicFollows, openUp } from './ripple'
import { shifted } from './shift'
import { hasSource, reach, slipped, withEnds, type LengthOf } from './source'

// Splits a clip in two. The right half is a new clip.
function halves(clip: Clip, frame: number, fps: number, link: string | undefined): [Clip, Clip] {
  // The animation of a module continues across the cut and still ends when it did before.
  const whole: Clip =
    hasSource(clip) || clip.kind === 'media' || clip.source_span !== undefined
      ? clip
      : { ...clip, source_span: (clip.end_frame - clip.start_frame) / fps }
  const [before, behind] = cutKeys(clip, frame)
  const marks = (side: (at: number) => boolean) =>
    clip.clip_markers && { clip_markers: clip.clip_markers.filter(mark => side(mark.frame)) }
  const left = { ...withEnds(whole, clip.start_frame, frame, fps), keyframes: before, ...marks(at => at < frame) }
  const { transition_in: _, fade_in: __, ...right } = withEnds(whole, frame, clip.end_frame, fps)
  delete left.fade_out
  return [
    left,
    { ...right, id: newId(clip.kind), keyframes: behind, ...marks(at => at >= frame), ...(link && { link_id: link }) },
  ]
}

// Linked clips stay linked on each side of a cut, but the two sides are separated from each other.
function newLinks() {
  const links = new Map<string, string>()
  return (link: string | undefined) => link && (links.get(link) ?? links.set(link, newId('link')).get(link)!)
}

// Splits the clips under a frame, together with those linked to them.
export const split =
  (ids: readonly string[], frame: number): Edit =>
  scene => {
    const wanted = new Set(linkedWith(scene, ids))
    const linkOf = newLinks()
    const tracks = scene.tracks.flatMap(clip =>
      wanted.has(clip.id) && !clip.locked && clip.start_frame < frame && frame < clip.end_frame
        ? halves(clip, frame, scene.fps, linkOf(clip.link_id))
        : [clip],
    )
    return tracks.length === scene.tracks.length ? scene : { ...scene, tracks }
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
  return scene.tracks.filter(other => linked.has(other.id) && !other.locked && other[at] === frame)
}
// Returns how far an end can be moved. All sources must reach that far, and one frame must remain. Neighbouring clips
// are a limit too, unless they move along.
export function trimReach(
  scene: Scene,
  id: string,
  edge: Trim['edge'],
  lengthOf: LengthOf,
  follows = false,
): [number, number] {
  const clip = scene.tracks.find(clip => clip.id === id)
  if (!clip || clip.locked) return [0, 0]
  let [least, most] = [-Infinity, Infinity]
  for (const one of sharing(scene, id, edge)) {
    const { start_frame: start, end_frame: end } = one
    const ends = reach(one, scene.fps, lengthOf)
    for (const other of follows ? [] : scene.tracks) {
      if (laneKey(other) !== laneKey(one)) continue
      if (other.end_frame <= start) ends.start = Math.max(ends.start, other.end_frame)
      if (other.start_frame >= end) ends.end = Math.min(ends.end, other.start_frame)
    }
    least = Math.max(least, edge === 'start' ? ends.start - start : start + 1 - end)
    most = Math.min(most, edge === 'start' ? end - 1 - start : ends.end - end)
  }
  return [least, most]
}
const withEdge = (scene: Scene, id: string, edge: Trim['edge'], by: number): Scene =>
  editClips(
    scene,
    sharing(scene, id, edge).map(({ id }) => id),
    clip =>
      edge === 'start'
        ? withEnds(clip, clip.start_frame + by, clip.end_frame, scene.fps)
        : withEnds(clip, clip.start_frame, clip.end_frame + by, scene.fps),
  )
// A title over a part that a clip has lost moves onto the part that is left.
export const onto = (edge: Trim['edge'], start: number, end: number, fps: number) => (title: Clip) => {
  const length = Math.min(end - start, title.end_frame - title.start_frame)
  const at = edge === 'start' ? start : end - length
  return withEnds(shifted(title, at - title.start_frame), at, at + length, fps)
}
export const trim =
  (id: string, { edge, by: wanted, ripple: follows }: Trim, lengthOf: LengthOf): Edit =>
  scene => {
    const clip = scene.tracks.find(clip => clip.id === id)
    const [least, most] = trimReach(scene, id, edge, lengthOf, follows)
    const by = Math.max(least, Math.min(most, Math.round(wanted)))
    if (!clip || !by) return scene
    const trimmed = (scene: Scene) => withEdge(scene, id, edge, by)
    if (!follows) return trimmed(scene)
    const shared = sharing(scene, id, edge)
    const { start_frame: start, end_frame: end } = clip
    const lane = leadingLane(shared)
    const stays = onto(edge, start, end - Math.abs(by), scene.fps)
    // Clips grow at their start into the room that is made for them.
    if (edge === 'start')
      return by < 0
        ? trimmed(openUp(scene, lane, start, -by))
        : musicFollows(scene, closeUp(trimmed(scene), lane, [[start, start + by]], stays))
    return by > 0
      ? openUp(trimmed(scene), lane, end, by, new Set(shared.map(({ id }) => id)))
      : musicFollows(scene, closeUp(trimmed(scene), lane, [[end + by, end]], stays))
  }

// Returns how far the cut between two clips can be moved without moving anything else.
export function rollReach(scene: Scene, left: string, right: string, lengthOf: LengthOf): [number, number] {
  const [a, b] = [trimReach(scene, left, 'end', lengthOf, true), trimReach(scene, right, 'start', lengthOf, true)]
  return [Math.max(a[0], b[0]), Math.min(a[1], b[1])]
}
export const roll =
  (left: string, right: string, wanted: number, lengthOf: LengthOf): Edit =>
  scene => {
    const [least, most] = rollReach(scene, left, right, lengthOf)
    const by = Math.max(least, Math.min(most, Math.round(wanted)))
    return by ? withEdge(withEdge(scene, left, 'end', by), right, 'start', by) : scene
  }
// Shows another part of the source in the same clip.
export const slip =
  (ids: readonly string[], by: number, lengthOf: LengthOf): Edit =>
  scene =>
    editClips(scene, linkedWith(scene, ids), clip => slipped(clip, by, scene, lengthOf))

// Makes room in some lanes. Clips in the way are trimmed, split or removed.
export function clearRoom(scene: Scene, lanes: ReadonlySet<string>, from: number, to: number): Scene {
  const linkOf = newLinks()
  const tracks = scene.tracks.flatMap(clip => {
    const hit = clip.start_frame < to && clip.end_frame > from
    if (!hit || clip.locked || !lanes.has(laneKey(clip))) return [clip]
    const left = clip.start_frame < from ? halves(clip, from, scene.fps, clip.link_id)[0] : null
    const right =
      clip.end_frame > to ? halves(clip, to, scene.fps, left ? linkOf(clip.link_id) : clip.link_id)[1] : null
    return [left, right && (left ? right : { ...right, id: clip.id })].filter(part => part !== null)
  })
  return { ...scene, tracks }
}
