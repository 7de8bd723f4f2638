// Adds cameras to the film's shots.
import { editClips } from '../scene/clips'
import { newClip } from '../scene/edits/media'
import { placeClips } from '../scene/edits/place'
import { filmLane } from '../scene/edits/story'
import { laneKey } from '../scene/lanes'
import type { TimelineModule } from '../scene/modules'
import type { Clip, Edit, Scene } from '../scene/scene'

type Span = Pick<Clip, 'start_frame' | 'end_frame'>

// Consecutive shots should have different movements.
const moves = ['cam-push-in', 'cam-orbit', 'cam-pull-out', 'cam-ken-burns']

// Finds the cuts between pictures. A film that only consists of modules counts as one shot.
function shotsOf(scene: Scene): Span[] {
  const lane = filmLane(scene)
  const shots = lane ? scene.tracks.filter(clip => laneKey(clip) === lane) : []
  if (!shots.length) return [{ start_frame: 0, end_frame: scene.total_frames }]
  return shots.toSorted((a, b) => a.start_frame - b.start_frame)
}

// Gives each shot, or each of these clips, its own movement, and replaces existing cameras.
export const cameraWork =
  (ids: readonly string[], modules: readonly TimelineModule[]): Edit =>
  scene => {
    const chosen = scene.tracks.filter(({ id, kind }) => ids.includes(id) && kind !== 'camera' && kind !== 'audio')
    const known = moves.flatMap(id => modules.find(module => module.id === id) ?? [])
    const clips = (chosen.length ? chosen : shotsOf(scene)).map(({ start_frame, end_frame }, index) => {
      const { id, title, default_params } = known[index % known.length]!
      return { ...newClip('camera', id, title, start_frame, end_frame), params: structuredClone(default_params) }
    })
    return clips.reduce((scene, clip) => placeClips([clip], 'overwrite')(scene), scene)
  }

// Makes cameras begin and end with the shots that they cover, as far as their lane is free. Changes all cameras, or
// only these clips.
export const fitCameras =
  (ids: readonly string[]): Edit =>
  scene => {
    const all = scene.tracks.filter(({ kind }) => kind === 'camera')
    const chosen = all.filter(({ id }) => ids.includes(id))
    return (chosen.length ? chosen : all).reduce((scene, camera) => fitted(scene, camera), scene)
  }
function fitted(scene: Scene, camera: Clip): Scene {
  const { id, start_frame: start, end_frame: end } = camera
  const under = shotsOf(scene).filter(shot => shot.start_frame < end && shot.end_frame > start)
  if (!under.length) return scene
  const beside = scene.tracks.filter(other => other.id !== id && laneKey(other) === laneKey(camera))
  const before = beside.filter(other => other.end_frame <= start).map(({ end_frame }) => end_frame)
  const behind = beside.filter(other => other.start_frame >= end).map(({ start_frame }) => start_frame)
  const start_frame = Math.max(under[0]!.start_frame, ...before)
  const end_frame = Math.min(under.at(-1)!.end_frame, ...behind)
  return start_frame === start && end_frame === end
    ? scene
    : editClips(scene, [id], clip => ({ ...clip, start_frame, end_frame }))
}
