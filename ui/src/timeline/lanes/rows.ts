// The rows below the ruler: one for each lane, and the animated values below the lane of the selected clip.
import type { Bar } from '../../kit/timeline/lanes'
import type { Keyed } from '../scene/keyed'
import { lanesOf, type Lane } from '../scene/lanes'
import type { Clip, Scene } from '../scene/scene'

export interface LaneRow {
  kind: 'lane'
  id: string
  lane: Lane
  bars: readonly Bar[]
  height: number
}
export interface ValueRow {
  kind: 'value'
  id: string
  value: Keyed
  clip: Clip
  keys: Keyed['keys']
  bars: readonly Bar[]
  height: number
}
// The row that shows values as curves. It is as tall as the rows that it replaces.
export interface GraphRow {
  kind: 'graph'
  id: string
  clip: Clip
  values: readonly Keyed[]
  bars: readonly Bar[]
  height: number
}
export type Row = LaneRow | ValueRow | GraphRow

const none: readonly Bar[] = []
const barOf = (clip: Clip): Bar => ({
  id: clip.id,
  start: clip.start_frame,
  end: clip.end_frame,
  ...(clip.locked && { locked: true }),
})
// Films need room for their pictures and music for its waveform. Speech and text need less.
const heightOf = ({ kind, media, clips }: Lane) =>
  kind === 'caption' ? 28 : kind === 'sound' ? (clips.some(clip => clip.link_id) ? 38 : 58) : media ? 70 : 34

export function rowsOf(scene: Scene, clip: Clip | undefined, values: readonly Keyed[], curves: boolean): Row[] {
  return lanesOf(scene).flatMap((lane): Row[] => {
    const row: LaneRow = { kind: 'lane', id: lane.id, lane, bars: lane.clips.map(barOf), height: heightOf(lane) }
    if (!clip || !values.length || !lane.clips.some(({ id }) => id === clip.id)) return [row]
    if (curves) {
      const height = Math.max(132, values.length * 24)
      return [row, { kind: 'graph', id: `${clip.id} graph`, clip, values, bars: none, height }]
    }
    return [
      row,
      ...values.map((value): ValueRow => ({
        kind: 'value',
        id: `${clip.id} ${value.id}`,
        value,
        clip,
        keys: value.keys,
        bars: none,
        height: 24,
      })),
    ]
  })
}

// Returns the layer for a clip that is dragged down by some rows. Above the highest lane of a kind and below the lowest
// sound it is a new layer. Returns null if the clip can't be placed there.
export function layerAt(rows: readonly Row[], from: number, down: number): number | null {
  const own = rows[from]
  if (own?.kind !== 'lane') return null
  const to = from + down
  const row = rows[to]
  const { kind } = own.lane
  if (row?.kind === 'lane' && row.lane.kind === kind) return row.lane.layer
  const layers = rows.flatMap(row => (row.kind === 'lane' && row.lane.kind === kind ? [row.lane.layer] : []))
  const places = rows.flatMap((row, at) => (row.kind === 'lane' && row.lane.kind === kind ? [at] : []))
  if (kind === 'sound') return to > places.at(-1)! ? Math.max(...layers) + 1 : null
  return to < places[0]! ? Math.max(...layers) + 1 : null
}
