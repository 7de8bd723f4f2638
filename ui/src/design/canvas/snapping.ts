// Finds what a drag on the canvas snaps to, and the lines and distances that show it.
import { apply, multiply, type Point } from '../../kit/picture/geometry'
import { snapStep } from '../../kit/picture/handles'
import { boxAround, boxOf, boxOnCanvas, cornersOf, placeOf, placeOfWay, type Box } from '../document/boxes'
import { childrenOf, type Design } from '../document/schema'
import { wayTo } from '../document/tree'

// The surrounding frame, and the other nodes in the same parent.
export interface Around {
  parent: Box | null
  others: Box[]
}
export function aroundIn(design: Design, parent: string | null, moving: readonly string[], sight: Box): Around {
  const way = parent === null ? [] : wayTo(design, parent)
  const skip = new Set(moving)
  const place = placeOfWay(way)
  const others: Box[] = []
  for (const node of childrenOf(way.at(-1) ?? design)) {
    if (skip.has(node.id) || node.hidden || others.length >= 200) continue
    const own = multiply(place, placeOf(node))
    const box = boxAround(cornersOf(boxOf(node)).map(corner => apply(own, corner)))
    if (
      box.x <= sight.x + sight.w &&
      box.y <= sight.y + sight.h &&
      box.x + box.w >= sight.x &&
      box.y + box.h >= sight.y
    )
      others.push(box)
  }
  const frame = way.findLast(node => node.kind === 'frame')
  return { parent: frame ? boxOnCanvas(design, frame.id) : null, others }
}

// Returns the step that moves a box to a nearby line. Edges win over centres, so that neighbours also meet near the
// centre of their frame.
export function snapBox(box: Box, { parent, others }: Around, axis: 'x' | 'y', reach: number) {
  const [start, length] = axis === 'x' ? (['x', 'w'] as const) : (['y', 'h'] as const)
  const all = parent ? [parent, ...others] : others
  const ends: [number, number] = [box[start], box[start] + box[length]]
  return (
    snapStep(
      ends,
      all.flatMap(other => [other[start], other[start] + other[length]]),
      reach,
    ) ??
    snapStep(
      ends,
      all.map(other => other[start] + other[length] / 2),
      reach,
    )
  )
}

// Returns the corners between which a drag draws. Both snap to lines, but not on an axis where the drag is so short that
// they would meet or leave a quite different size. Lines and squares have one size for both axes.
export function drawnBetween(
  dragged: readonly [Point, Point],
  snapped: readonly [Point, Point],
  hasOneSize: boolean,
  least: number,
): [Point, Point] {
  const [from, to] = dragged
  const sizes = [Math.abs(to[0] - from[0]), Math.abs(to[1] - from[1])]
  const snaps = sizes.map(size => (hasOneSize ? Math.max(...sizes) : size) >= least)
  const corner = (at: 0 | 1): Point => [
    snaps[0] ? snapped[at][0] : Math.round(dragged[at][0]),
    snaps[1] ? snapped[at][1] : Math.round(dragged[at][1]),
  ]
  return [corner(0), corner(1)]
}

// A line that a box snapped to. It is as long as the things that it connects.
export interface Guide {
  axis: 'x' | 'y'
  at: number
  from: number
  to: number
}
export function guideOf(axis: 'x' | 'y', at: number, box: Box, others: readonly Box[]): Guide {
  const [along, across, length, width] =
    axis === 'x' ? (['x', 'y', 'w', 'h'] as const) : (['y', 'x', 'h', 'w'] as const)
  const on = others.filter(other =>
    [0, 0.5, 1].some(share => Math.abs(other[along] + other[length] * share - at) < 0.01),
  )
  return {
    axis,
    at,
    from: Math.min(box[across], ...on.map(other => other[across])),
    to: Math.max(box[across] + box[width], ...on.map(other => other[across] + other[width])),
  }
}

// A distance from a box to what surrounds it or is beside it.
export interface Gap {
  axis: 'x' | 'y'
  from: number
  to: number
  at: number
}
export function gapsBetween(box: Box, other: Box, axes: readonly ('x' | 'y')[] = ['x', 'y']): Gap[] {
  return axes.flatMap(axis => {
    const [along, across, length, width] =
      axis === 'x' ? (['x', 'y', 'w', 'h'] as const) : (['y', 'x', 'h', 'w'] as const)
    const [low, high, otherLow, otherHigh] = [
      box[along],
      box[along] + box[length],
      other[along],
      other[along] + other[length],
    ]
    const at = box[across] + box[width] / 2
    const pairs: [number, number][] =
      otherLow >= high
        ? [[high, otherLow]]
        : otherHigh <= low
          ? [[otherHigh, low]]
          : [
              [Math.min(low, otherLow), Math.max(low, otherLow)],
              [Math.min(high, otherHigh), Math.max(high, otherHigh)],
            ]
    return pairs.filter(([from, to]) => to - from > 0.5).map(([from, to]) => ({ axis, from, to, at }))
  })
}
