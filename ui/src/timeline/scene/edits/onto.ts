// Finds new places for titles and other clips that were over a part that their picture has lost.
import { lastOf, leadOf, startOf } from '../clips'
import { laneKey } from '../lanes'
import type { Clip, Scene } from '../scene'
import type { Stretch } from '../stretches'
import { shifted } from './shift'
import { withEnds } from './source'

type Group = readonly Clip[] // linked clips, as they were before the edit
const laneOf = (clips: Group) => laneKey(leadOf(clips))

interface Over {
  before: Scene
  over: readonly Group[] // everything that was over the picture
  late: readonly Group[] // what has lost its place
  onto: Stretch // what is left of the picture
  faster?: boolean // the picture is still whole
  at: (frame: number) => number // returns where a frame is after the edit
}
// In each lane, a clip that has lost its place moves onto the rest of the picture as a whole, if there is room. Otherwise
// everything over a faster picture gets closer together in that lane, and goes with the part that another one has lost.
export function broughtOnto(scene: Scene, { before, over, late, onto: [from, to], faster, at }: Over): Scene {
  const { fps } = scene
  const old = new Map(before.tracks.map(clip => [clip.id, clip]))
  const next = new Map<string, Clip | null>()
  const put = (clips: Group, start: number, end: number) => {
    for (const clip of clips) {
      const moved = shifted(clip, start - startOf(clips))
      const last = Math.min(end, moved.end_frame)
      next.set(clip.id, last > moved.start_frame ? withEnds(moved, moved.start_frame, last, fps) : null)
    }
  }
  const roomFor = (groups: readonly Group[]): Stretch => {
    const ids = new Set(groups.flat().map(({ id }) => id))
    const first = Math.min(...groups.map(startOf))
    const others = scene.tracks.filter(clip => laneKey(clip) === laneOf(groups[0]!) && !ids.has(clip.id))
    const isBefore = ({ id }: Clip) => old.get(id)!.start_frame < first
    return [
      Math.max(from, ...others.flatMap(clip => (isBefore(clip) ? clip.end_frame : []))),
      Math.min(to, ...others.flatMap(clip => (isBefore(clip) ? [] : clip.start_frame))),
    ]
  }
  for (const lane of new Set(late.map(laneOf))) {
    const [lost, all] = [late, over].map(groups => groups.filter(clips => laneOf(clips) === lane)) as [Group[], Group[]]
    const [first, length] = [startOf(lost[0]!), lastOf(lost[0]!) - startOf(lost[0]!)]
    const [low, high] = roomFor(lost)
    const size = Math.min(length, high - low)
    if (lost.length === 1 && size >= (all.length > 1 && to < Infinity ? Math.min(length / 3, fps) : 1)) {
      const start = Math.max(low, Math.min(at(first), high - size))
      put(lost[0]!, start, start + size)
    } else if (to < Infinity && !faster) {
      for (const { id } of lost.flat()) next.set(id, null)
    } else if (to < Infinity) {
      const [least, most] = roomFor(all)
      const whole = Math.max(...all.map(lastOf)) - least
      const closer = (frame: number) => least + Math.round(((frame - least) * (most - least)) / whole)
      for (const clips of all) put(clips, closer(startOf(clips)), closer(lastOf(clips)))
    }
  }
  return { ...scene, tracks: scene.tracks.flatMap(clip => (next.has(clip.id) ? (next.get(clip.id) ?? []) : clip)) }
}
