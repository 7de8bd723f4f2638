// Changes which clips are above others.
import { mapClips } from '../clips'
import { laneKey, laneKind, lanesOf, type Lane } from '../lanes'
import { heldIn, refuseLocked } from '../locks'
import type { Edit, Scene } from '../scene'
import { move } from './place'

// Returns the layers of the lanes of one kind, the lowest first.
const layersOf = (scene: Scene, kind: Lane['kind']) =>
  [...new Set(lanesOf(scene).flatMap(lane => (lane.kind === kind ? [lane.layer] : [])))].sort((a, b) => a - b)

// Moves clips one lane up or down. Above the highest lane a new one is added.
export const stack =
  (ids: readonly string[], by: 1 | -1): Edit =>
  scene => {
    const clips = scene.tracks.filter(({ id }) => ids.includes(id))
    const isHeld = heldIn(scene)
    refuseLocked(scene, clips, isHeld)
    const layers = new Map(
      clips.flatMap(clip => {
        if (isHeld(clip)) return []
        const all = layersOf(scene, laneKind(clip))
        const next = all[all.indexOf(clip.layer) + by] ?? (by > 0 ? clip.layer + 1 : clip.layer)
        return next === clip.layer ? [] : [[clip.id, next] as const]
      }),
    )
    return layers.size ? move([...layers.keys()], { by: 0, layers })(scene) : scene
  }

// Swaps a whole lane with its neighbour.
export const moveLane =
  (id: string, by: 1 | -1): Edit =>
  scene => {
    const lane = lanesOf(scene).find(lane => lane.id === id)
    if (!lane) return scene
    const all = layersOf(scene, lane.kind)
    const other = all[all.indexOf(lane.layer) + by]
    if (other === undefined) return scene
    const trade = new Map([
      [lane.layer, other],
      [other, lane.layer],
    ])
    // The names of the lanes are swapped too.
    const beside = lanesOf(scene).find(({ kind, layer }) => kind === lane.kind && layer === other)!.id
    const { [id]: own = '', [beside]: theirs = '', ...names } = scene.lane_names ?? {}
    const named = own || theirs ? { ...scene, lane_names: { ...names, [id]: theirs, [beside]: own } } : scene
    return mapClips(named, clip =>
      laneKind(clip) === lane.kind && trade.has(clip.layer) ? { ...clip, layer: trade.get(clip.layer)! } : clip,
    )
  }

// Keeps the names of lanes with their clips when lanes are inserted or removed.
export function namesFollow(before: Scene, after: Scene): Scene {
  const { lane_names: names, tracks } = after
  if (!names || names !== before.lane_names || tracks === before.tracks || !Object.keys(names).length) return after
  const layers = (scene: Scene) => [...new Set(scene.tracks.map(laneKey))].sort().join()
  if (layers(before) === layers(after)) return after
  const now = new Map(lanesOf(after).flatMap(({ id, clips }) => clips.map(clip => [clip.id, id] as const)))
  const next: Record<string, string> = {}
  for (const { id, clips } of lanesOf(before)) {
    const counts = new Map<string, number>()
    for (const clip of names[id] ? clips : []) {
      const to = now.get(clip.id)
      if (to) counts.set(to, (counts.get(to) ?? 0) + 1)
    }
    const [most] = [...counts].sort((a, b) => b[1] - a[1])
    if (most) next[most[0]] ??= names[id]!
  }
  return { ...after, lane_names: next }
}
