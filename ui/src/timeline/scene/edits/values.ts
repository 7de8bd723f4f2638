// Changes the values of clips and of the scene: names, places, looks, volume and the values of modules.
import { editClips, linkedWith, mapClips, newId } from '../clips'
import { lanesOf } from '../lanes'
import type { Clip, Edit, Look, Marker, Scene, Transform } from '../scene'
import { stretched } from './keys'

type Plain = Pick<Clip, 'label' | 'layer' | 'muted' | 'force_wireframe'> &
  Partial<Pick<Clip, 'module_id' | 'solo' | 'fade_in' | 'fade_out'>>
const all =
  (ids: readonly string[], edit: (clip: Clip) => Clip): Edit =>
  scene =>
    editClips(scene, ids, edit)

export const setClips = (ids: readonly string[], change: Partial<Plain>) => all(ids, clip => ({ ...clip, ...change }))
export const setParams = (ids: readonly string[], change: Record<string, unknown>) =>
  all(ids, clip => {
    const params = { ...clip.params, ...change }
    for (const name of Object.keys(change)) if (change[name] === undefined) delete params[name]
    return { ...clip, params }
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
    return editClips(scene, linked ? ids : linkedWith(scene, ids), ({ link_id: _, ...clip }) =>
      linked ? { ...clip, link_id } : clip,
    )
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

// Everything keeps its time, rounded to the nearest frame.
export const setRate =
  (fps: number): Edit =>
  scene => {
    const by = fps / scene.fps
    if (by === 1) return scene
    const at = (frame: number) => Math.round(frame * by)
    const marks = (marks?: Marker[]) => marks?.map(mark => ({ ...mark, frame: at(mark.frame) }))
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
        const start_frame = at(clip.start_frame)
        const next: Clip = { ...clip, start_frame, end_frame: Math.max(start_frame + 1, at(clip.end_frame)) }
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
