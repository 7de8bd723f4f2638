// New clips, and clips that go elsewhere.
import { linkedWith, newId } from '../clips'
import { isFilm, laneKey, laneKind } from '../lanes'
import type { Clip, Edit, Scene } from '../scene'
import { clearRoom, split } from './cut'
import { filmLane, openUp } from './ripple'
import { alongWith, shifted } from './shift'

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

// Films and pictures would hide the titles: where they find no room they lie above all other films, on a lane of their own.
// What is above makes room for it.
function filmLayer(clips: readonly Clip[], tracks: readonly Clip[]): { layer: number; fresh: boolean } {
  const blocked = (layer: number) => tracks.some(other => clips.some(clip => meets(other, { ...clip, layer })))
  const wanted = clips[0]!.layer
  if (!blocked(wanted)) return { layer: wanted, fresh: false }
  const seen = tracks.filter(clip => laneKind(clip) === 'picture')
  const films = new Set(seen.filter(isFilm).map(({ layer }) => layer))
  const layers = [...new Set(seen.map(({ layer }) => layer))].sort((a, b) => a - b)
  let at = films.has(wanted) ? wanted : layers.findLast(layer => layer < wanted && films.has(layer))
  while (at !== undefined && blocked(at)) {
    const next = layers.find(layer => layer > at!)
    if (next === undefined || !films.has(next)) return { layer: at + 1, fresh: true }
    at = next
  }
  return { layer: at ?? wanted, fresh: at === undefined }
}
function withLayer(tracks: readonly Clip[], layer: number): Clip[] {
  const taken = new Set(tracks.flatMap(clip => (laneKind(clip) === 'picture' ? clip.layer : [])))
  let end = layer
  while (taken.has(end)) end++
  const goes = (clip: Clip) => laneKind(clip) === 'picture' && clip.layer >= layer && clip.layer < end
  return tracks.map(clip => (goes(clip) ? { ...clip, layer: clip.layer + 1 } : clip))
}

function landed({ tracks, ...scene }: Scene, clips: readonly Clip[]): Scene {
  const lanes = new Map<number, Clip[]>()
  for (const clip of clips.filter(isFilm)) lanes.set(clip.layer, [...(lanes.get(clip.layer) ?? []), clip])
  // The highest first: it makes room for those below it.
  for (const films of [...lanes.values()].sort((a, b) => b[0]!.layer - a[0]!.layer)) {
    const { layer, fresh } = filmLayer(films, tracks)
    const above = fresh ? withLayer(tracks, layer) : tracks
    tracks = [...above, ...films.map(clip => (clip.layer === layer ? clip : { ...clip, layer }))]
  }
  const others = clips.filter(clip => !isFilm(clip))
  return { ...scene, tracks: [...tracks, ...free(others, tracks)] }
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
    if (how === 'place') return landed(scene, clips)
    const [from, to] = ends(clips)
    const room =
      how === 'overwrite'
        ? clearRoom(scene, new Set(clips.map(laneKey)), from, to, new Set())
        : makeRoom(scene, clips, from, to - from)
    return landed(room, clips)
  }
// Each run begins where the first one does: what is only heard lies under the pictures, not between them.
export const placeRuns =
  (runs: readonly (readonly Clip[])[], how?: How): Edit =>
  scene =>
    runs.filter(clips => clips.length).reduce((scene, clips, at) => placeClips(clips, at ? 'place' : how)(scene), scene)
// What is put between pictures parts the film, not only its own lane.
function makeRoom(scene: Scene, clips: readonly Clip[], from: number, by: number): Scene {
  const lanes = new Set(clips.map(laneKey))
  const film = filmLane(scene)
  if (film && clips.some(clip => laneKind(clip) === 'picture' && clip.kind !== 'camera')) lanes.add(film)
  const under = scene.tracks.filter(clip => lanes.has(laneKey(clip)))
  const ids = under.map(({ id }) => id)
  return openUp(split(ids, from)(scene), lanes, from, by)
}

export interface Move {
  by: number // frames
  layers?: ReadonlyMap<string, number> // of those that go up or down
  how?: How
  copy?: boolean // the clips stay, and copies go
  made?: (ids: string[]) => void // of those copies
}
// Linked clips and captions go along in time, not in height.
export const move =
  (ids: readonly string[], { by, layers, how = 'place', copy, made }: Move): Edit =>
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
    if (copy) {
      made?.(came.map(({ id }) => id))
      return placeClips(came, how)(scene)
    }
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
// A copy right behind what it copies. Where there is no room, pictures of the film push what follows, and all else lies
// above.
export const duplicate =
  (ids: readonly string[], made?: (ids: string[]) => void): Edit =>
  scene => {
    const wanted = new Set(linkedWith(scene, ids))
    const clips = scene.tracks.filter(clip => wanted.has(clip.id))
    if (!clips.length) return scene
    const [from, to] = ends(clips)
    const came = copies(clips).map(clip => shifted(clip, to - from))
    made?.(came.map(({ id }) => id))
    const film = filmLane(scene)
    const pushes =
      came.some(clip => laneKey(clip) === film) && came.some(clip => scene.tracks.some(other => meets(other, clip)))
    return placeClips(came, pushes ? 'insert' : 'place')(scene)
  }
