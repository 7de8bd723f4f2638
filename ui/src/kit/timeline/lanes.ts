// Finds the bars and keys under the pointer, and limits how far bars can move. Only the editor knows what they mean.
import type { Stack } from '../stack'
import { toX, type Counting, type Span } from './scale'

export interface Bar {
  id: string
  start: number
  end: number
  locked?: boolean
}
export interface Lane {
  bars: readonly Bar[]
  keys?: readonly { time: number }[]
}
export type Grip = 'start' | 'end' | 'move'
export interface Hit<L> {
  x: number
  y: number
  row: number
  lane?: L
  bar?: Bar
  grip?: Grip
  key?: number // its time
}
// The drag of bars.
export interface Move {
  grip: Grip
  ids: ReadonlySet<string>
  by: number
  down: number // number of lanes
  copy: boolean
}
// The drag of keys.
export interface Slide {
  by: number
  copy: boolean
}
// The selection frame.
export interface LaneArea<L> {
  from: number
  to: number
  lanes: L[]
}

// The editor's responses to a press. Each returns the handlers for the drag that may follow; `click` is called if there
// was no drag.
export interface Hand<L extends Lane> {
  // `bars`: those that move together, none if they can't. `across`: whether they may move down by this number of lanes.
  takeBars(
    hit: Hit<L> & { lane: L; bar: Bar; grip: Grip },
    event: PointerEvent,
  ): {
    bars: readonly Bar[]
    reach?: [least: number, most: number]
    across?: (down: number) => boolean
    told?: (by: number) => { time: number; text: string } // what to say where, instead of the bar's new time
    show?: (move: Move) => void
    drop: (move: Move) => unknown
    click?: () => void
    cancel?: () => void
  }
  // `first`: the time of the earliest chosen key, which limits the drag; null if they can't move. `still`: whether a
  // key stays in place.
  takeKeys(
    hit: Hit<L> & { lane: L; key: number },
    event: PointerEvent,
  ): {
    first: number | null
    still: (lane: L, time: number) => boolean
    show?: (slide: Slide) => void
    drop: (slide: Slide) => unknown
    cancel?: () => void
    click?: () => void
  }
  frame(
    hit: Hit<L>,
    event: PointerEvent,
  ): { over: (area: LaneArea<L>) => void; end: (kept: boolean, moved: boolean) => void }
}

const outside = 5 // pixels beside a bar that still count as the bar
const inside = 7 // pixels at the ends of a bar that trim it
const near = 9 // pixels around a key

export function hitLane<L extends Lane>(
  [x, y]: readonly [number, number],
  lanes: readonly L[],
  rows: Stack,
  top: number,
  span: Span,
  width: number,
): Hit<L> {
  const row = rows.at(y + top)
  const lane = lanes[row]
  const hit: Hit<L> = { x, y, row, lane }
  if (!lane) return hit
  let least = near
  for (const { time } of lane.keys ?? []) {
    const far = Math.abs(toX(time, span, width) - x)
    if (far <= least) [least, hit.key] = [far, time]
  }
  // Where two bars meet, takes the one under the pointer.
  let [off, found] = [outside, undefined as [bar: Bar, a: number, b: number] | undefined]
  for (const bar of lane.bars) {
    const [a, b] = [toX(bar.start, span, width), toX(bar.end, span, width)]
    const far = Math.max(a - x, x - b, 0)
    if (far <= off) [off, found] = [far, [bar, a, b]]
  }
  if (!found) return hit
  const [bar, a, b] = found
  // On short bars the ends extend outward, so that the middle can still be dragged.
  const inner = Math.min(inside, (b - a) / 4)
  return { ...hit, bar, grip: x <= a + inner ? 'start' : x >= b - inner ? 'end' : 'move' }
}

// Nothing can begin before 0, and at least one frame of each bar remains.
export function limited(by: number, grip: Grip, bars: readonly Bar[], { frame }: Pick<Counting, 'frame'>): number {
  const first = Math.min(...bars.map(bar => bar.start))
  const shortest = Math.min(...bars.map(bar => bar.end - bar.start))
  if (grip === 'end') return Math.max(by, frame - shortest)
  return Math.max(-first, grip === 'start' ? Math.min(by, shortest - frame) : by)
}

// Returns the place of a bar during a drag.
export function movedBar<B extends Bar>(bar: B, move: Move | null): { start: number; end: number } {
  if (!move?.ids.has(bar.id)) return bar
  return {
    start: move.grip === 'end' ? bar.start : bar.start + move.by,
    end: move.grip === 'start' ? bar.end : bar.end + move.by,
  }
}
