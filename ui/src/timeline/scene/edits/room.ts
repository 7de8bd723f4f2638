// Keeps the clips of a lane beside each other, whatever an edit has done to them.
import { isSound } from '../clips'
import { isFilm, laneKey, laneKind } from '../lanes'
import type { Clip, Scene } from '../scene'
import { meets, withLayer } from './place'
import { shifted } from './shift'
import { withEnds } from './source'

// Moves a clip to the nearest lane above in which it has room, or to a new one. It stays below everything else that is
// seen at the same time.
function raised(scene: Scene, { id }: Clip): Scene {
  const clip = scene.tracks.find(clip => clip.id === id)!
  const kind = laneKind(clip)
  const others = scene.tracks.filter(other => other !== clip && laneKind(other) === kind)
  const above = others.filter(({ layer }) => layer > clip.layer)
  const ceiling = isSound(clip) ? Infinity : layersOf(above.filter(other => meets(other, clip, other.layer)))[0]
  const lane = layersOf(isFilm(clip) ? above.filter(isFilm) : above).find(
    layer => layer < (ceiling ?? Infinity) && !above.some(other => meets(other, clip, layer)),
  )
  const layer = lane ?? (isSound(clip) ? (layersOf(above).at(-1) ?? clip.layer) : clip.layer) + 1
  const tracks = lane === undefined ? withLayer(scene.tracks, layer, kind) : scene.tracks
  return { ...scene, tracks: tracks.map(one => (one.id === id ? { ...one, layer } : one)) }
}
const layersOf = (clips: readonly Clip[]) => [...new Set(clips.map(({ layer }) => layer))].sort((a, b) => a - b)

// Returns the clips that an edit has added, or moved in time or to another lane.
function movedIn(before: Scene, after: Scene): Clip[] {
  const isOther = (tracks: readonly Clip[]) => (clip: Clip, at: number) => clip !== tracks[at]
  const changed = after.tracks.filter(isOther(before.tracks))
  if (!changed.length) return changed
  const old = new Map(before.tracks.filter(isOther(after.tracks)).map(clip => [clip.id, clip]))
  return changed.filter(({ id, start_frame, end_frame, layer }) => {
    const was = old.get(id)
    return was?.start_frame !== start_frame || was.end_frame !== end_frame || was.layer !== layer
  })
}
// Clips that would begin before the film lose their beginning, or begin with it if nothing would be left.
const withinFilm = ({ tracks, ...scene }: Scene): Scene => ({
  ...scene,
  tracks: tracks.map(clip =>
    clip.start_frame >= 0
      ? clip
      : clip.end_frame > 0
        ? withEnds(clip, 0, clip.end_frame, scene.fps)
        : shifted(clip, -clip.start_frame),
  ),
})
// Returns the clips that lie on others of their lane because of those that have moved, the topmost first.
function overOthers({ tracks }: Scene, moved: readonly Clip[]): Clip[] {
  const touched = new Set(moved.map(laneKey))
  const lanes = new Map<string, Clip[]>()
  for (const clip of tracks) {
    if (clip.params.ground) continue // these lie on top of each other, below everything
    const key = laneKey(clip)
    const lane = touched.has(key) && lanes.get(key)
    if (lane) lane.push(clip)
    else if (touched.has(key)) lanes.set(key, [clip])
  }
  const ids = new Set(moved.map(({ id }) => id))
  const hasMoved = ({ id }: Clip) => ids.has(id)
  const order = new Map(tracks.map((clip, at) => [clip, at])) // later ones are on top
  const fromTop = (a: Clip, b: Clip) => order.get(b)! - order.get(a)!
  const off: Clip[] = []
  for (const clips of lanes.values()) {
    clips.sort((a, b) => a.start_frame - b.start_frame)
    let last: Clip | undefined // the one that ends last among those that stay
    for (const clip of clips) {
      const other = last && last.end_frame > clip.start_frame ? last : undefined
      if (!other || !(hasMoved(clip) || hasMoved(other))) {
        if (!last || clip.end_frame > last.end_frame) last = clip
      } else if (hasMoved(clip) && (!hasMoved(other) || fromTop(clip, other) < 0)) off.push(clip)
      else {
        off.push(other)
        last = clip
      }
    }
  }
  return off.sort(fromTop)
}
// Clips that an edit has left on top of others of their lane go to a lane above. Overlaps that were there before stay.
export function withRoom(before: Scene, after: Scene): Scene {
  const moved = movedIn(before, after)
  if (!moved.length) return after
  const scene = moved.some(clip => clip.start_frame < 0) ? withinFilm(after) : after
  return overOthers(scene, moved).reduce(raised, scene)
}
