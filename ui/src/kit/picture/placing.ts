// How drags on a picture change the placement of layers, as functions without state.
import { apply, bounds, invert, ownMatrix, turn, type Matrix, type Placement, type Point } from './geometry'

// A box around the outline, rotated like the layer. Its corners are in the film, clockwise from the top left.
export interface Frame {
  corners: Point[]
  box: { left: number; top: number; right: number; bottom: number }
  full: Matrix
}
export function frameOf(outline: Point[], full: Matrix): Frame | null {
  const back = invert(full)
  if (!back || !outline.length) return null
  const box = bounds(outline.map(point => apply(back, point)))
  const corners = (
    [
      [box.left, box.top],
      [box.right, box.top],
      [box.right, box.bottom],
      [box.left, box.bottom],
    ] as Point[]
  ).map(point => apply(full, point))
  return { corners, box, full }
}

// Drags a handle to a point of the film. The opposite side stays in place, or the centre with `center`.
export function resize(
  placement: Placement,
  frame: Frame,
  handle: Point,
  to: Point,
  keepRatio: boolean,
  center = false,
): Placement {
  const back = invert(frame.full)
  if (!back) return placement
  const { box } = frame
  const at = (side: number, low: number, high: number) => (side < 0 ? low : side > 0 ? high : (low + high) / 2)
  const fixed: Point = center
    ? [(box.left + box.right) / 2, (box.top + box.bottom) / 2]
    : [at(-handle[0], box.left, box.right), at(-handle[1], box.top, box.bottom)]
  const grip: Point = [at(handle[0], box.left, box.right), at(handle[1], box.top, box.bottom)]
  const point = apply(back, to)
  const ratio = (axis: 0 | 1) => {
    const length = grip[axis] - fixed[axis]
    return handle[axis] && length ? (point[axis] - fixed[axis]) / length : 1
  }
  let [x, y] = [ratio(0), ratio(1)]
  if (keepRatio) x = y = handle[0] && handle[1] ? (Math.abs(x) > Math.abs(y) ? x : y) : handle[0] ? x : y
  const least = (value: number) => (Math.abs(value) < 0.001 ? 0.001 * (value < 0 ? -1 : 1) : value)
  const next = { ...placement, scaleX: placement.scaleX * least(x), scaleY: placement.scaleY * least(y) }
  const before = apply(ownMatrix(placement), fixed)
  const [dx, dy] = turn(ownMatrix(next), [fixed[0] - placement.anchorX, fixed[1] - placement.anchorY])
  return { ...next, x: before[0] - dx, y: before[1] - dy }
}

export function moved(placement: Placement, parent: Matrix, by: Point): Placement {
  const back = invert(parent)
  if (!back) return placement
  const [dx, dy] = turn(back, by)
  return { ...placement, x: placement.x + dx, y: placement.y + dy }
}

// Rotates the layer about its anchor by the angle that the pointer has moved around it.
export function turned(placement: Placement, full: Matrix, from: Point, to: Point, steps: boolean): Placement {
  const pivot = apply(full, [placement.anchorX, placement.anchorY])
  const angle = ([x, y]: Point) => (Math.atan2(y - pivot[1], x - pivot[0]) * 180) / Math.PI
  let by = angle(to) - angle(from)
  if (full[0] * full[3] - full[1] * full[2] < 0) by = -by // mirrored
  by = ((by + 540) % 360) - 180
  const rotation = placement.rotation + by
  return { ...placement, rotation: steps ? Math.round(rotation / 15) * 15 : rotation }
}

// Scales or rotates one of several layers around a common point of the film.
export function together(
  placement: Placement,
  parent: Matrix,
  [x, y]: Point,
  { scale = 1, degrees = 0 }: { scale?: number; degrees?: number },
): Placement {
  const back = invert(parent)
  if (!back) return placement
  const [dx, dy] = ((at: Point) => [at[0] - x, at[1] - y] as const)(apply(parent, [placement.x, placement.y]))
  const [cos, sin] = [Math.cos((degrees * Math.PI) / 180) * scale, Math.sin((degrees * Math.PI) / 180) * scale]
  const at = apply(back, [x + dx * cos - dy * sin, y + dx * sin + dy * cos])
  const mirrored = parent[0] * parent[3] - parent[1] * parent[2] < 0
  return {
    ...placement,
    x: at[0],
    y: at[1],
    scaleX: placement.scaleX * scale,
    scaleY: placement.scaleY * scale,
    rotation: placement.rotation + (mirrored ? -degrees : degrees),
  }
}

// Changes the size instead of the scale, for layers that have a size: their corners and lines keep their widths.
export function grown(old: Placement, next: Placement, size: Point): { placement: Placement; size: Point } {
  const [x, y] = [Math.abs(next.scaleX / old.scaleX), Math.abs(next.scaleY / old.scaleY)]
  return {
    size: [size[0] * x, size[1] * y],
    placement: {
      ...next,
      scaleX: next.scaleX / x,
      scaleY: next.scaleY / y,
      anchorX: next.anchorX * x,
      anchorY: next.anchorY * y,
    },
  }
}

// Moves the anchor without moving the picture.
export function anchored(placement: Placement, full: Matrix, parent: Matrix, to: Point): Placement {
  const [own, outer] = [invert(full), invert(parent)]
  if (!own || !outer) return placement
  const [[anchorX, anchorY], [x, y]] = [apply(own, to), apply(outer, to)]
  return { ...placement, anchorX, anchorY, x, y }
}
