// Where dragged clips will be placed: in an existing row, or in a new lane between two rows.
import { lanesOf } from '../scene/lanes'
import type { Clip, Scene } from '../scene/scene'
import type { Row } from './rows'

export interface Landing {
  clip: Clip
  row: number
  between: boolean // in a new lane above that row
}

export const rowsByClip = (rows: readonly Row[]): ReadonlyMap<string, number> =>
  new Map(rows.flatMap((row, at) => (row.kind === 'lane' ? row.lane.clips.map(({ id }) => [id, at] as const) : [])))

// `after` is the scene with the drag applied. `moved` tells which of its clips were dragged.
export function landings(
  rows: readonly Row[],
  rowOf: ReadonlyMap<string, number>,
  after: Scene,
  moved: (clip: Clip) => boolean,
): Landing[] {
  const lanes = lanesOf(after)
  const rests = lanes.map(({ clips }) => clips.find(clip => !moved(clip) && rowOf.has(clip.id)))
  return lanes.flatMap(({ clips, kind, layer }, at): Landing[] => {
    const came = clips.filter(moved)
    if (!came.length) return []
    const rest = rests[at]
    // If all clips of a lane move together, the lane stays where it was.
    const own = rows.findIndex(row => row.kind === 'lane' && row.lane.kind === kind && row.lane.layer === layer)
    const alone = !rest && own >= 0 && came.some(({ id }) => rowOf.get(id) === own)
    if (rest || alone) return came.map(clip => ({ clip, row: rest ? rowOf.get(rest.id)! : own, between: false }))
    const below = rests.slice(at + 1).find(Boolean)
    return came.map(clip => ({ clip, row: below ? rowOf.get(below.id)! : rows.length, between: true }))
  })
}
