// How far a drag has moved in time: to whole frames, and snapping to lines.
import { timeOf, type Counting, type Span } from './scale'

// Snaps to the nearest line that one of the moved edges comes close to.
export function snapped(by: number, edges: number[], lines: number[], reach: number): number {
  let best = by
  let least = reach
  for (const edge of edges) {
    for (const line of lines) {
      const far = Math.abs(line - edge - by)
      if (far <= least) [least, best] = [far, line - edge]
    }
  }
  return best
}
export const near = 7 // pixels

// Holding Ctrl turns `snapping` off.
export const travelled = (
  event: PointerEvent,
  by: number,
  edges: number[],
  lines: number[],
  { span, width, counting, snapping }: { span: Span; width: number; counting: Counting; snapping: boolean },
) => {
  if (!snapping || event.ctrlKey) return counting.snap(by)
  const to = snapped(by, edges, lines, timeOf(near, span, width))
  const [first = 0] = edges
  const { grid, snap } = counting
  return snap(grid && to === by ? Math.round((first + by) / grid) * grid - first : to)
}
