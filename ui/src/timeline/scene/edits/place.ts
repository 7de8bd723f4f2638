// Places new clips and moves existing ones.
import { isCaption, isSound, lastOf, linkedWith, mapClips, newId, overlap, startOf } from '../clips'
import { isFilm, laneKey, laneKind, type LaneKind } from '../lanes'
import { maxLayer } from '../limits'
import { heldIn, lockFault } from '../locks'
import type { Clip, Edit, Scene } from '../scene'
import { clearRoom, split } from './cut'
import { alongWith } from './along'
import { nextStart, openUp, timeOf } from './ripple'
import { shifted } from './shift'
import { soundRuns, storyOf } from './story'

export type How = 'place' | 'insert' | 'overwrite'
export interface Spot {
  at?: number // a frame, or else the playhead
  layer?: number // where this is missing, clips go where there is room
  kind?: LaneKind // of the lane with that layer. Other clips go where there is room
  how?: How
}
export const layerIn = ({ kind = 'picture', layer }: Spot, wanted: LaneKind) => (kind === wanted ? layer : undefined)

export const meets = (a: Clip, b: Clip, layer = b.layer) =>
  overlap(a, b) > 0 && a.layer === layer && laneKind(a) === laneKind(b)

const ends = (clips: readonly Clip[]): [number, number] => [startOf(clips), lastOf(clips)]

// Clips that are placed together keep their order: if one of them finds no room, all of its kind move up by the same
// number of layers.
function free(clips: readonly Clip[], others: readonly Clip[]): Clip[] {
  const kinds = new Map<string, number>()
  for (const clip of clips) kinds.set(laneKind(clip), 0)
  for (const kind of kinds.keys()) {
    const own = clips.filter(clip => laneKind(clip) === kind)
    const [from, to] = ends(own)
    const near = others.filter(other => laneKind(other) === kind && other.start_frame < to && other.end_frame > from)
    const most = maxLayer - Math.max(...own.map(({ layer }) => layer))
    let up = 0
    while (up < most && own.some(clip => near.some(other => meets(other, clip, clip.layer + up)))) up++
    kinds.set(kind, up)
  }
  return clips.map(clip =>
    kinds.get(laneKind(clip)) ? { ...clip, layer: clip.layer + kinds.get(laneKind(clip))! } : clip,
  )
}

// Finds a layer for films and pictures that have no room on their own. They go directly above the films in their way,
// in a new lane if necessary, so that they don't cover titles. Returns null if only modules are in the way.
function filmLayer(clips: readonly Clip[], tracks: readonly Clip[]): { layer: number; fresh: boolean } | null {
  const blocked = (layer: number) => tracks.some(other => clips.some(clip => meets(other, clip, layer)))
  const wanted = clips[0]!.layer
  if (!blocked(wanted)) return { layer: wanted, fresh: false }
  const films = tracks.filter(isFilm)
  const under = films.filter(film => clips.some(clip => meets(film, clip, film.layer)))
  if (!under.length) return null
  const top = Math.max(...under.map(({ layer }) => layer))
  const above = tracks.filter(clip => laneKind(clip) === 'picture' && clip.layer > top).map(({ layer }) => layer)
  const next = Math.min(...above)
  const isFree = films.some(({ layer }) => layer === next) && !blocked(next)
  return isFree ? { layer: next, fresh: false } : { layer: top + 1, fresh: true }
}
// Makes room for a new lane.
export function withLayer(tracks: readonly Clip[], layer: number, kind: LaneKind = 'picture'): Clip[] {
  const taken = new Set(tracks.flatMap(clip => (laneKind(clip) === kind ? clip.layer : [])))
  let end = layer
  while (taken.has(end)) end++
  const goes = (clip: Clip) => laneKind(clip) === kind && clip.layer >= layer && clip.layer < end
  return tracks.map(clip => (goes(clip) ? { ...clip, layer: clip.layer + 1 } : clip))
}

function landed({ tracks, ...scene }: Scene, clips: readonly Clip[]): Scene {
  // Pictures that come with text or other modules are placed like these, to keep their order.
  const alone = clips.every(clip => laneKind(clip) !== 'picture' || isFilm(clip))
  const lanes = new Map<number, Clip[]>()
  for (const clip of alone ? clips.filter(isFilm) : []) lanes.set(clip.layer, [...(lanes.get(clip.layer) ?? []), clip])
  const done = new Set<Clip>()
  // Starts with the highest lane, which makes room for those below it.
  for (const films of [...lanes.values()].sort((a, b) => b[0]!.layer - a[0]!.layer)) {
    const place = filmLayer(films, tracks)
    if (!place) continue
    const { layer, fresh } = place
    const others = fresh ? withLayer(tracks, layer) : tracks
    tracks = [...others, ...films.map(clip => (clip.layer === layer ? clip : { ...clip, layer }))]
    films.forEach(film => done.add(film))
  }
  const rest = clips.filter(clip => !done.has(clip))
  return { ...scene, tracks: rest.length ? [...tracks, ...free(rest, tracks)] : tracks }
}

// Returns whether sounds would cut music in two.
function cutMusic(scene: Scene, clips: readonly Clip[], from: number): boolean {
  const lanes = new Set(clips.map(laneKey))
  const isUnder = (clip: Clip) => lanes.has(laneKey(clip)) && clip.start_frame < from && from < clip.end_frame
  return soundRuns(scene).some(({ clips, isMusic }) => isMusic && clips.some(isUnder))
}
// `place` looks for free room, `insert` pushes the following clips back, and `overwrite` replaces what is there. Captions
// push nothing back, since others would lose the words that they show, and neither do sounds over music, which plays on.
export const placeClips =
  (clips: readonly Clip[], how: How = 'place'): Edit =>
  scene => {
    if (!clips.length) return scene
    const [from, to] = ends(clips)
    const isHeard = clips.every(clip => isCaption(clip) || isSound(clip))
    const isFree = isHeard && (clips.every(isCaption) || cutMusic(scene, clips, from))
    if (how === 'place' || (how === 'insert' && isFree)) return landed(scene, clips)
    if (how === 'overwrite') return landed(clearRoom(scene, new Set(clips.map(laneKey)), from, to), clips)
    return landed(makeRoom(scene, clips, from, to - from), amongCards(scene, clips, from))
  }
// Films and pictures that are dropped on a cut between others go in between, and so do sounds between those that have no
// picture. Elsewhere they go where there is room.
export function howAt({ tracks }: Scene, spot: Spot, kind: LaneKind): How {
  const [layer, { at }] = [layerIn(spot, kind), spot]
  const isAlike = (clip: Clip) =>
    isSound(clip) ? kind === 'sound' && !clip.link_id : kind === 'picture' && isFilm(clip)
  const lane = tracks.filter(clip => clip.layer === layer && isAlike(clip))
  const isBehind = lane.some(clip => clip.end_frame === at) || (kind === 'picture' && !at)
  return isBehind && lane.some(clip => clip.start_frame === at) ? 'insert' : 'place'
}
// Places several groups of clips at the same start. Groups that are only sound neither push nor replace anything, unless
// they were dropped on a cut.
export const placeRuns =
  (runs: readonly (readonly Clip[])[], spot: Spot = {}): Edit =>
  scene =>
    runs.reduce((scene, clips) => {
      const kind = clips.every(isSound) ? 'sound' : 'picture'
      const placed = placeClips(clips, (kind === 'picture' && spot.how) || howAt(scene, spot, kind))(scene)
      return kind === 'picture' ? stillMuted(placed, clips) : placed
    }, scene)
// The sounds of new films are off in a lane that is.
function stillMuted(scene: Scene, clips: readonly Clip[]): Scene {
  const fresh = new Set(clips.filter(isSound).map(({ id }) => id))
  const on = new Map<string, boolean>()
  for (const clip of fresh.size ? scene.tracks : [])
    if (!fresh.has(clip.id)) on.set(laneKey(clip), !clip.muted || !!on.get(laneKey(clip)))
  return mapClips(scene, clip =>
    fresh.has(clip.id) && on.get(laneKey(clip)) === false ? { ...clip, muted: true } : clip,
  )
}
// Inserting something between pictures splits the whole film, not only its lane. Sounds without a picture play on.
function makeRoom(scene: Scene, clips: readonly Clip[], from: number, by: number): Scene {
  const isPart = clips.some(clip => laneKind(clip) === 'picture' && clip.kind !== 'camera')
  const story = isPart ? storyOf(scene).flatMap(({ clips, start }) => (start < from ? clips : [])) : []
  const carrying = new Set(story)
  const lanes = new Set(clips.filter(clip => !isCaption(clip) && (!isPart || !isSound(clip))).map(laneKey))
  const isCut = (clip: Clip) => carrying.has(clip) || lanes.has(laneKey(clip))
  const under = scene.tracks.filter(clip => clip.start_frame < from && from < clip.end_frame && isCut(clip))
  const held = under.find(heldIn(scene))
  if (held) throw lockFault(scene, held)
  const ids = under.map(({ id }) => id)
  return openUp(ids.length ? split(ids, from)(scene) : scene, isPart ? 'film' : timeOf(scene, clips), from, by)
}
// Returns films that are inserted into a film of cards on the lane of the cards, instead of a new one below them.
function amongCards(scene: Scene, clips: readonly Clip[], from: number): readonly Clip[] {
  const films = clips.filter(isFilm)
  const lanes = new Set(scene.tracks.map(laneKey))
  if (!films.length || films.some(film => lanes.has(laneKey(film)))) return clips
  const part = storyOf(scene).findLast(({ start }, at) => !at || start < from)
  return part?.clips.length === 1
    ? clips.map(clip => (isFilm(clip) ? { ...clip, layer: part.clips[0]!.layer } : clip))
    : clips
}

export interface Moving {
  by: number // in frames
  layers?: ReadonlyMap<string, number> // new layers, for clips that move up or down
  how?: How
  copy?: boolean // moves copies and leaves the clips in place
  made?: (ids: string[]) => void // gets the ids of the copies
}
// Linked clips and captions move along in time, but not up or down.
export const move =
  (ids: readonly string[], { by, layers, how = 'place', copy, made }: Moving): Edit =>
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
    const held = scene.tracks.find(clip => chosen.has(clip.id))
    if (!gone.length && held) throw lockFault(scene, held)
    if (!gone.length) return scene
    // A blurred background stays below everything when its film moves up.
    const isAlone = gone.every(({ params }) => params.ground)
    const came = (copy ? copies(gone) : gone).map((clip, at) => {
      const layer = (clip.params.ground && !isAlone ? undefined : layers?.get(gone[at]!.id)) ?? clip.layer
      const to = shifted(clip, step)
      return layer === clip.layer ? to : { ...to, layer }
    })
    if (copy) {
      made?.(came.map(({ id }) => id))
      return placeClips(came, how)(scene)
    }
    const rest = { ...scene, tracks: scene.tracks.filter(clip => !moves.has(clip.id)) }
    return inOrder(scene, placeClips(came, how)(rest))
  }

// A transition is only copied with both of its clips.
export function copies(clips: readonly Clip[]): Clip[] {
  const links = new Map<string, string>()
  const ends = new Set(clips.map(clip => `${laneKey(clip)} ${clip.end_frame}`))
  return clips.map(clip => {
    const { link_id, transition_in, ...rest } = clip
    if (link_id && !links.has(link_id)) links.set(link_id, newId('link'))
    return {
      ...rest,
      id: newId(clip.kind),
      ...(link_id && { link_id: links.get(link_id) }),
      ...(transition_in && ends.has(`${laneKey(clip)} ${clip.start_frame}`) && { transition_in: { ...transition_in } }),
    }
  })
}
// Keeps the order of the clips, which decides which is on top.
function inOrder({ tracks }: Scene, placed: Scene): Scene {
  const byId = new Map(placed.tracks.map(clip => [clip.id, clip]))
  const kept = tracks.flatMap(({ id }) => byId.get(id) ?? [])
  const known = new Set(kept)
  return { ...placed, tracks: [...kept, ...placed.tracks.filter(clip => !known.has(clip))] }
}

// Places a copy directly after the original. If there is no room, pictures of the film push the following clips back,
// and everything else goes to a layer above.
export const duplicate =
  (ids: readonly string[], made?: (ids: string[]) => void): Edit =>
  scene => {
    const wanted = new Set(linkedWith(scene, ids))
    const clips = scene.tracks.filter(clip => wanted.has(clip.id))
    if (!clips.length) return scene
    const [from, to] = ends(clips)
    const last = clips.filter(clip => timeOf(scene, [clip]) === 'film').at(-1)
    const next = last ? nextStart(scene, 'film', last) : Infinity
    const came = copies(clips).map(clip => shifted(clip, Math.min(to, next) - from))
    made?.(came.map(({ id }) => id))
    return placeClips(came, next < 2 * to - from ? 'insert' : 'place')(scene)
  }
