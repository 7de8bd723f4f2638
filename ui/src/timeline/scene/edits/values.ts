// Changes the values of clips and of the scene: names, places, looks, volume and the values of modules.
import { editClips, isMedia, linkedWith, mapClips, newId, together } from '../clips'
import { laneKey, lanesOf } from '../lanes'
import { refuseLocked } from '../locks'
import type { Clip, Edit, Look, Marker, Scene, Transform } from '../scene'
import { stretched } from './keys'
import { hasSource, withEnds } from './source'

type Plain = Pick<Clip, 'label' | 'layer' | 'muted' | 'force_wireframe'> &
  Partial<Pick<Clip, 'module_id' | 'solo' | 'fade_in' | 'fade_out'>>
const all =
  (ids: readonly string[], edit: (clip: Clip) => Clip): Edit =>
  scene =>
    editClips(scene, ids, edit)

export const setClips =
  (ids: readonly string[], change: Partial<Plain>): Edit =>
  scene => {
    const clips = scene.tracks.filter(({ id }) => ids.includes(id))
    refuseLocked(scene, clips)
    return all(ids, clip => ({ ...clip, ...change }))(scene)
  }
// Clips that are called after their words get a new name with them.
const lineOf = (value: unknown) =>
  typeof value === 'string' ? value.replaceAll('*', '').trim().replace(/\s+/g, ' ') : ''
export const setParams = (ids: readonly string[], change: Record<string, unknown>) =>
  all(ids, clip => {
    const params = { ...clip.params, ...change }
    for (const name of Object.keys(change)) if (change[name] === undefined) delete params[name]
    const words = Object.keys(change).find(name => clip.label && lineOf(clip.params[name]) === clip.label)
    return { ...clip, params, label: (words && lineOf(change[words])) || clip.label }
  })
export const setLook = (ids: readonly string[], change: Partial<Look>) =>
  all(ids, clip => ({ ...clip, look: { ...clip.look, ...change } }))
export const setTransform = (ids: readonly string[], change: Partial<Transform>) =>
  all(ids, clip => ({ ...clip, transform: { ...clip.transform, ...change } }))
// Locked clips can be unlocked, but not edited otherwise.
export const lockClips =
  (ids: readonly string[], locked: boolean): Edit =>
  scene =>
    mapClips(scene, clip => (ids.includes(clip.id) && !!clip.locked !== locked ? { ...clip, locked } : clip))

export const link =
  (ids: readonly string[], linked: boolean): Edit =>
  scene => {
    const link_id = newId('link')
    if (linked) return editClips(scene, ids, clip => ({ ...clip, link_id }))
    // When a group is parted, each of its films keeps its own sound. Only a film without others is parted from it.
    const own = (clip: Clip) => (isMedia(clip) ? `${clip.params.media_id} ${clip.start_frame}` : clip.id)
    const links = new Map<string, string>()
    const wanted = linkedWith(scene, ids)
    for (const group of together(scene.tracks.filter(({ id }) => wanted.includes(id)))) {
      const names = group.map(own)
      const pairs = names.filter((name, at) => names.indexOf(name) !== at && names.some(other => other !== name))
      for (const name of pairs) links.set(name, newId('link'))
    }
    return editClips(scene, wanted, ({ link_id: _, ...clip }) => {
      const link_id = links.get(own(clip))
      return link_id ? { ...clip, link_id } : clip
    })
  }

// ---- Lanes

export const nameLane =
  (lane: string, name: string): Edit =>
  scene => {
    const { [lane]: _, ...names } = scene.lane_names ?? {}
    return { ...scene, lane_names: name.trim() ? { ...names, [lane]: name.trim() } : names }
  }
export const setLane =
  (lane: string, { locked, muted }: { locked?: boolean; muted?: boolean }): Edit =>
  scene => {
    const ids = new Set(
      lanesOf(scene)
        .find(({ id }) => id === lane)
        ?.clips.map(({ id }) => id),
    )
    return mapClips(scene, clip =>
      ids.has(clip.id)
        ? { ...clip, ...(locked !== undefined && { locked }), ...(muted !== undefined && { muted }) }
        : clip,
    )
  }

// ---- The scene itself

export const setScene =
  (change: Partial<Omit<Scene, 'tracks'>>): Edit =>
  scene => ({ ...scene, ...change })
export const setRange = (range: [number, number] | null) => setScene({ range })
export const putMarker =
  (marker: Marker, old?: Marker): Edit =>
  scene => ({
    ...scene,
    markers: [...(scene.markers ?? []).filter(mark => mark !== old), marker].sort((a, b) => a.frame - b.frame),
  })
export const removeMarker =
  (marker: Marker): Edit =>
  scene => ({ ...scene, markers: scene.markers?.filter(mark => mark !== marker) })

// Returns where clips are at another frame rate. Each keeps at least one frame, and the next one gives way to it.
function placesAt({ tracks }: Scene, at: (frame: number) => number): Map<Clip, [start: number, end: number]> {
  const places = new Map<Clip, [number, number]>()
  const lanes = new Map<string, Clip>() // the last clip of each
  for (const clip of [...tracks].sort((a, b) => a.start_frame - b.start_frame)) {
    const [from, to] = [at(clip.start_frame), at(clip.end_frame)]
    const last = lanes.get(laneKey(clip))
    const end = last && last.end_frame <= clip.start_frame ? places.get(last)![1] : 0
    const start = end < to ? Math.max(from, end) : from
    places.set(clip, [start, Math.max(start + 1, to)])
    lanes.set(laneKey(clip), clip)
  }
  return places
}
// Everything keeps its time, rounded to the nearest frame.
export const setRate =
  (fps: number): Edit =>
  scene => {
    const by = fps / scene.fps
    if (by === 1) return scene
    const at = (frame: number) => Math.round(frame * by)
    const marks = (marks?: Marker[]) => marks?.map(mark => ({ ...mark, frame: at(mark.frame) }))
    const places = placesAt(scene, at)
    return {
      ...scene,
      fps,
      total_frames: Math.max(1, at(scene.total_frames)),
      ...(scene.markers && { markers: marks(scene.markers) }),
      ...(scene.range && { range: [at(scene.range[0]), at(scene.range[1])] }),
      screens: scene.screens.map(screen => ({
        ...screen,
        start_frame: at(screen.start_frame),
        end_frame: at(screen.end_frame),
      })),
      tracks: scene.tracks.map(clip => {
        const [start_frame, end_frame] = places.get(clip)!
        // Shows the same pictures at the same time, also where its ends were rounded.
        const exact = withEnds(clip, start_frame / by, end_frame / by, scene.fps)
        const next: Clip = { ...(hasSource(clip) ? exact : clip), start_frame, end_frame }
        next.keyframes = stretched(clip.keyframes, 0, by)
        if (clip.fade_in) next.fade_in = at(clip.fade_in)
        if (clip.fade_out) next.fade_out = at(clip.fade_out)
        if (clip.clip_markers) next.clip_markers = marks(clip.clip_markers)
        if (clip.transition_in)
          next.transition_in = { ...clip.transition_in, frames: Math.max(2, at(clip.transition_in.frames)) }
        return next
      }),
    }
  }
