// Which clips a lock holds. A locked clip also holds everything that is linked to it, so that sound and picture stay in
// time.
import { linkedWith } from './clips'
import { laneKey, lanesOf } from './lanes'
import type { Clip, Scene } from './scene'

export function heldIn({ tracks }: Scene): (clip: Clip) => boolean {
  const links = new Set(tracks.flatMap(({ locked, link_id }) => (locked && link_id ? link_id : [])))
  return ({ locked, link_id }) => !!locked || (!!link_id && links.has(link_id))
}

// Tells what is locked: a clip, or its whole lane.
export function lockedName(scene: Scene, held: Clip): string {
  const clip = scene.tracks.find(one => one.locked && (one === held || (held.link_id && one.link_id === held.link_id)))
  const lane = scene.tracks.filter(one => clip && laneKey(one) === laneKey(clip))
  const isWhole = lane.length > 1 && lane.every(({ locked }) => locked)
  return isWhole
    ? `${lanesOf(scene).find(({ clips }) => clips.includes(clip!))!.id} 줄이`
    : `“${(clip ?? held).label}” 클립이`
}
export const lockFault = (scene: Scene, held: Clip) =>
  new Error(`${lockedName(scene, held)} 잠겨 있습니다. 먼저 잠금을 푸세요`)
// Fails if all of the clips are locked, since an edit of them would change nothing.
export function refuseLocked(scene: Scene, clips: readonly Clip[], isHeld = ({ locked }: Clip) => !!locked) {
  if (clips.length && clips.every(isHeld)) throw lockFault(scene, clips[0]!)
}

// Returns the clips that an edit of some of them changes: those that are linked to them, except what is held. Fails if
// everything is.
export function looseWith(scene: Scene, ids: readonly string[], among = (_: Clip) => true): Clip[] {
  const wanted = new Set(linkedWith(scene, ids))
  const clips = scene.tracks.filter(clip => wanted.has(clip.id) && among(clip))
  const isHeld = heldIn(scene)
  refuseLocked(scene, clips, isHeld)
  return clips.filter(clip => !isHeld(clip))
}
