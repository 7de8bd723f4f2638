// Lanes with bars and keys as the pointer finds them, and how far bars can go. What they stand for only the editor knows.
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
// Bars on their way.
export interface Move {
  grip: Grip
  ids: ReadonlySet<string>
  by: number
  down: number // lanes
  copy: boolean
}
// Keys on their way.
export interface Slide {
  by: number
  copy: boolean
}
// What a frame goes around.
export interface Area<L> {
  from: number
  to: number
  lanes: L[]
}

// What an editor does with a press. Each answers what hears of the drag that may follow; `click` when none did.
export interface Hand<L extends Lane> {
  // The bars that go along, none when they can't. `across`: whether they may lie so many lanes lower.
  takeBars(
    hit: Hit<L> & { lane: L; bar: Bar; grip: Grip },
    event: PointerEvent,
  ): {
    bars: readonly Bar[]
    reach?: [least: number, most: number]
    across?: (down: number) => boolean
    drop: (move: Move) => unknown
    click?: () => void
  }
  // `first`: how far the chosen keys can go back, null when they can't move. `still`: whether one stays where it is.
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
  ): { over: (area: Area<L>) => void; end: (kept: boolean, moved: boolean) => void }
}

const outside = 5 // pixels beside a bar that still belong to it
const inside = 7 // pixels within a bar that trim it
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
  // Where two meet, the pointer means the one that it is over.
  let [off, found] = [outside, undefined as [bar: Bar, a: number, b: number] | undefined]
  for (const bar of lane.bars) {
    const [a, b] = [toX(bar.start, span, width), toX(bar.end, span, width)]
    const far = Math.max(a - x, x - b, 0)
    if (far <= off) [off, found] = [far, [bar, a, b]]
  }
  if (!found) return hit
  const [bar, a, b] = found
  // The ends reach outward, so that short bars can still be moved.
  const inner = Math.min(inside, (b - a) / 4)
  return { ...hit, bar, grip: x <= a + inner ? 'start' : x >= b - inner ? 'end' : 'move' }
}

// Nothing begins before 0, and a frame of each bar remains.
export function limited(by: number, grip: Grip, bars: readonly Bar[], { frame }: Pick<Counting, 'frame'>): number {
  const first = Math.min(...bars.map(bar => bar.start))
  const shortest = Math.min(...bars.map(bar => bar.end - bar.start))
  if (grip === 'end') return Math.max(by, frame - shortest)
  return Math.max(-first, grip === 'start' ? Math.min(by, shortest - frame) : by)
}

// Where a bar is while it moves.
export function movedBar<B extends Bar>(bar: B, move: Move | null): { start: number; end: number } {
  if (!move?.ids.has(bar.id)) return bar
  return {
    start: move.grip === 'end' ? bar.start : bar.start + move.by,
    end: move.grip === 'start' ? bar.end : bar.end + move.by,
  }
}
