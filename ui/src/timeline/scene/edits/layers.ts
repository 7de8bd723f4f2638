// What lies above what.
import { mapClips } from '../clips'
import { laneKind, lanesOf, type Lane } from '../lanes'
import type { Edit, Scene } from '../scene'
import { move } from './place'

// The layers of one kind of lane, the lowest first.
const layersOf = (scene: Scene, kind: Lane['kind']) =>
  [...new Set(lanesOf(scene).flatMap(lane => (lane.kind === kind ? [lane.layer] : [])))].sort((a, b) => a - b)

// One lane up or down; above the highest a new one begins.
export const stack =
  (ids: readonly string[], by: 1 | -1): Edit =>
  scene => {
    const layers = new Map(
      scene.tracks.flatMap(clip => {
        if (!ids.includes(clip.id) || clip.locked) return []
        const all = layersOf(scene, laneKind(clip))
        const next = all[all.indexOf(clip.layer) + by] ?? (by > 0 ? clip.layer + 1 : clip.layer)
        return next === clip.layer ? [] : [[clip.id, next] as const]
      }),
    )
    return layers.size ? move([...layers.keys()], { by: 0, layers })(scene) : scene
  }

// A whole lane trades places with its neighbour.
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
    // Their names go along.
    const beside = lanesOf(scene).find(({ kind, layer }) => kind === lane.kind && layer === other)!.id
    const { [id]: own = '', [beside]: theirs = '', ...names } = scene.lane_names ?? {}
    const named = own || theirs ? { ...scene, lane_names: { ...names, [id]: theirs, [beside]: own } } : scene
    return mapClips(named, clip =>
      laneKind(clip) === lane.kind && trade.has(clip.layer) ? { ...clip, layer: trade.get(clip.layer)! } : clip,
    )
  }
