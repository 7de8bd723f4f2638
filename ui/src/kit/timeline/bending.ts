// The two handles of a key, and the segments that they bend.
import { spanOf, toValue, toY, type Curve, type Handle } from './graph'
import { padding, toTime, toX, type Span } from './scale'

export interface Arm<C extends Curve = Curve> {
  curve: C
  index: number
  side: 'out' | 'in'
  x: number
  y: number
}
const handleOf = ({ keys, model }: Curve, index: number, side: 'out' | 'in'): Handle | undefined => {
  const [from, to] = side === 'out' ? [keys[index], keys[index + 1]] : [keys[index - 1], keys[index]]
  return (from && to && model.handlesOf(from, to)?.[side]) || undefined
}

// The handles of all segments next to a chosen key.
export function arms<C extends Curve>(
  curve: C,
  picked: (time: number) => boolean,
  seen: Span,
  width: number,
  height: number,
): Arm<C>[] {
  const span = spanOf(curve, seen)
  return curve.keys.flatMap((key, index) =>
    (['in', 'out'] as const).flatMap((side): Arm<C>[] => {
      const other = curve.keys[side === 'out' ? index + 1 : index - 1]
      if (!picked(key.time) && !(other && picked(other.time))) return []
      const handle = handleOf(curve, index, side)
      if (!handle) return []
      const x = toX(key.time + handle.time, span, width)
      return [{ curve, index, side, x, y: toY(key.value + handle.value, curve.scale, height) }]
    }),
  )
}

// Finds handles of related curves at the same place: they look like one and move together.
export const twins = <C extends Curve>(arm: Arm<C>, curves: C[], seen: Span, width: number, height: number) => {
  const { time } = arm.curve.keys[arm.index]!
  return curves
    .filter(curve => curve.look === 'beside')
    .flatMap(curve => arms(curve, at => Math.abs(at - time) < 1e-6, seen, width, height))
    .filter(
      other =>
        other.side === arm.side &&
        Math.abs(other.curve.keys[other.index]!.time - time) < 1e-6 &&
        Math.hypot(other.x - arm.x, other.y - arm.y) < 1,
    )
}

// Returns where the opposite handle of a key goes: if the two are linked, it rotates too, and if they are mirrored, it
// gets the same length. `scale` converts seconds to values as they appear on the screen.
export function opposite(handle: Handle, other: Handle, tangent: string | undefined, scale: number): Handle {
  if (!tangent || tangent === 'broken') return other
  const [length, own] = [Math.hypot(handle.time * scale, handle.value), Math.hypot(other.time * scale, other.value)]
  const by = !length ? 0 : tangent === 'mirrored' ? 1 : own / length
  return { time: -handle.time * by, value: -handle.value * by }
}

// A segment with new handles.
export interface Bent<C extends Curve = Curve> {
  curve: C
  index: number // of the key at its start
  handles: { out: Handle; in: Handle }
}

// Returns the segments that change when a handle is dragged: its own, and the one on the other side of the key if both
// handles are linked.
export function bent<C extends Curve>(
  { curve, index, side }: Arm<C>,
  [x, y]: readonly [number, number],
  { flat, free }: { flat: boolean; free: boolean },
  seen: Span,
  width: number,
  height: number,
): Bent<C>[] {
  const { keys, scale, model } = curve
  const [key, span] = [keys[index]!, spanOf(curve, seen)]
  const time = toTime(x, span, width) - key.time
  const handle: Handle = {
    time: side === 'out' ? Math.max(0, time) : Math.min(0, time),
    value: flat ? 0 : toValue(y, scale, height) - key.value,
  }
  const segment = (side: 'out' | 'in', handle: Handle): Bent<C> => {
    const at = side === 'out' ? index : index - 1
    return { curve, index: at, handles: { ...model.handlesOf(keys[at]!, keys[at + 1]!)!, [side]: handle } }
  }
  const behind = side === 'out' ? 'in' : 'out'
  const other = free ? undefined : handleOf(curve, index, behind)
  if (!other) return [segment(side, handle)]
  const perTime = Math.abs((width - 2 * padding) / (span.to - span.from))
  const perValue = Math.abs(toY(1, scale, height) - toY(0, scale, height))
  const along = opposite(handle, other, key.tangent, perTime / perValue)
  return [segment(side, handle), ...(along === other ? [] : [segment(behind, along)])]
}
