// New clips, and clips that go elsewhere.
import { linkedWith, newId } from '../clips'
import { laneKey } from '../lanes'
import type { Clip, Edit, Scene } from '../scene'
import { clearRoom, split } from './cut'
import { alongWith, ripple, shifted } from './shift'

export type How = 'place' | 'insert' | 'overwrite'

const meets = (a: Clip, b: Clip) =>
  a.start_frame < b.end_frame && b.start_frame < a.end_frame && laneKey(a) === laneKey(b)

// On its own layer, or the next one that has room there.
function raised(clip: Clip, others: readonly Clip[]): Clip {
  let next = clip
  while (next.layer < 10000 && others.some(other => meets(other, next))) next = { ...next, layer: next.layer + 1 }
  return next
}
// Clips that belong on one layer stay together on one that has room for all.
function free(clips: readonly Clip[], others: readonly Clip[]): Clip[] {
  const layers = new Map<string, number>()
  for (const clip of clips)
    layers.set(laneKey(clip), Math.max(layers.get(laneKey(clip)) ?? 0, raised(clip, others).layer - clip.layer))
  let next = clips
    .map(clip => ({ clip, up: layers.get(laneKey(clip))! }))
    .map(({ clip, up }) => (up ? { ...clip, layer: clip.layer + up } : clip))
  if (next.some(clip => others.some(other => meets(other, clip)))) next = next.map(clip => raised(clip, others))
  return next
}

const ends = (clips: readonly Clip[]): [number, number] => [
  Math.min(...clips.map(clip => clip.start_frame)),
  Math.max(...clips.map(clip => clip.end_frame)),
]

// `place` lays them where there is room, `insert` pushes what follows, `overwrite` takes the place of what is there.
export const placeClips =
  (clips: readonly Clip[], how: How = 'place'): Edit =>
  scene => {
    if (!clips.length) return scene
    if (how === 'place') return { ...scene, tracks: [...scene.tracks, ...free(clips, scene.tracks)] }
    const [from, to] = ends(clips)
    const lanes = new Set(clips.map(laneKey))
    const room =
      how === 'overwrite' ? clearRoom(scene, lanes, from, to, new Set()) : makeRoom(scene, lanes, from, to - from)
    return { ...room, tracks: [...room.tracks, ...free(clips, room.tracks)] }
  }
// Each run begins where the first one does: what is only heard lies under the pictures, not between them.
export const placeRuns =
  (runs: readonly (readonly Clip[])[], how?: How): Edit =>
  scene =>
    runs.filter(clips => clips.length).reduce((scene, clips, at) => placeClips(clips, at ? 'place' : how)(scene), scene)
function makeRoom(scene: Scene, lanes: ReadonlySet<string>, from: number, by: number): Scene {
  const under = scene.tracks.filter(
    clip => lanes.has(laneKey(clip)) && clip.start_frame < from && from < clip.end_frame,
  )
  return ripple(
    split(
      under.map(({ id }) => id),
      from,
    )(scene),
    lanes,
    from,
    by,
  )
}

export interface Move {
  by: number // frames
  layers?: ReadonlyMap<string, number> // of those that go up or down
  how?: How
  copy?: boolean // the clips stay, and copies go
}
// Linked clips and captions go along in time, not in height.
export const move =
  (ids: readonly string[], { by, layers, how = 'place', copy }: Move): Edit =>
  scene => {
    const chosen = new Set(linkedWith(scene, ids))
    const first = scene.tracks.reduce(
      (least, clip) => (chosen.has(clip.id) ? Math.min(least, clip.start_frame) : least),
      Infinity,
    )
    const step = Math.max(-first, Math.round(by))
    if (!step && !layers?.size && !copy) return scene
    const moves = alongWith(scene, new Map([...chosen].map(id => [id, step])))
    const gone = scene.tracks.filter(clip => moves.has(clip.id))
    if (!gone.length) return scene
    const came = (copy ? copies(gone) : gone).map((clip, at) => {
      const layer = layers?.get(gone[at]!.id) ?? clip.layer
      const to = shifted(clip, Math.max(-clip.start_frame, step))
      return layer === clip.layer ? to : { ...to, layer }
    })
    if (copy) return placeClips(came, how)(scene)
    const rest = { ...scene, tracks: scene.tracks.filter(clip => !moves.has(clip.id)) }
    const placed = placeClips(came, how)(rest)
    // Their order says which lies above: it stays.
    const byId = new Map(placed.tracks.map(clip => [clip.id, clip]))
    const kept = scene.tracks.flatMap(({ id }) => byId.get(id) ?? [])
    const known = new Set(kept.map(({ id }) => id))
    return { ...placed, tracks: [...kept, ...placed.tracks.filter(({ id }) => !known.has(id))] }
  }

export function copies(clips: readonly Clip[]): Clip[] {
  const links = new Map<string, string>()
  return clips.map(clip => {
    const { link_id, ...rest } = clip
    if (link_id && !links.has(link_id)) links.set(link_id, newId('link'))
    return { ...rest, id: newId(clip.kind), ...(link_id && { link_id: links.get(link_id) }) }
  })
}
// A copy right behind what it copies, which pushes what follows.
export const duplicate =
  (ids: readonly string[], made?: (ids: string[]) => void): Edit =>
  scene => {
    const wanted = new Set(linkedWith(scene, ids))
    const clips = scene.tracks.filter(clip => wanted.has(clip.id))
    if (!clips.length) return scene
    const [from, to] = ends(clips)
    const came = copies(clips).map(clip => shifted(clip, to - from))
    made?.(came.map(({ id }) => id))
    return placeClips(came, 'insert')(scene)
  }
