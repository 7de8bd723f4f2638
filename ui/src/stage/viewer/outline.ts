// Outlines of layers as people see them, based on what the program says is visible.
import type { ControlEntry } from '../../native/commands'
import { apply, bounds, invert, type Point } from '../../kit/picture/geometry'
import { distance } from '../../kit/picture/paths'
import { identity } from '../../film/edits/placing'

type Outlined = Pick<ControlEntry, 'matrix' | 'plane' | 'points' | 'area'>

// Returns a tight box around the visible area, rotated like the layer. For layers in space it is upright.
export function close<Entry extends Outlined>(entry: Entry): Entry {
  const matrix = entry.plane ? identity : entry.matrix
  const back = entry.area.length ? invert(matrix) : null
  if (!back) return entry
  const { left, top, right, bottom } = bounds(entry.area.flat().map(point => apply(back, point)))
  const corners: Point[] = [
    [left, top],
    [right, top],
    [right, bottom],
    [left, bottom],
  ]
  return { ...entry, points: corners.map(point => apply(matrix, point)) }
}

function away([x, y]: Point, [ax, ay]: Point, [bx, by]: Point): number {
  const [dx, dy] = [bx - ax, by - ay]
  const part = Math.max(0, Math.min(1, ((x - ax) * dx + (y - ay) * dy) / (dx * dx + dy * dy || 1)))
  return distance([x, y], [ax + part * dx, ay + part * dy])
}
// Whether a point is in the visible area or within `reach` of it, because lines are thin.
export function touches({ area }: Pick<Outlined, 'area'>, at: Point, reach: number): boolean {
  let turns = 0
  for (const polygon of area) {
    for (let i = 0, j = polygon.length - 1; i < polygon.length; j = i++) {
      const [a, b] = [polygon[j]!, polygon[i]!]
      if (away(at, a, b) <= reach) return true
      const side = (b[0] - a[0]) * (at[1] - a[1]) - (b[1] - a[1]) * (at[0] - a[0])
      if (a[1] <= at[1] && b[1] > at[1] && side > 0) turns++
      if (a[1] > at[1] && b[1] <= at[1] && side < 0) turns--
    }
  }
  return turns !== 0
}
