// Keys of drawn layers and their shapes count in source time, if the layer has one. Everything else in a layer,
// including its position in space and the curve of its source time, uses the artboard's time.
import { fromKeyTime, toKeyTime, type Clock } from '../../kit/timeline/clock'
import { isInSpace, isLayer, listOf, partsIn, type Layer, type Owner } from './document'

export { fromKeyTime, toKeyTime, type Clock }

export function clockOf(layer: Layer, owner: Owner, prop = ''): Clock | null {
  if (isInSpace(prop) || prop === 'time.remap') return null
  const { props = {} } = layer
  if (
    !['shape', 'solid', 'text'].includes(layer.kind.type) ||
    !Object.keys(props).some(name => name.startsWith('time.'))
  )
    return null
  if (!isLayer(owner) && ![...partsIn(listOf(layer, 'shapes'))].some(part => part.id === owner.id)) return null
  return {
    start: layer.range.start,
    from: Number(props['time.source_in'] ?? 0),
    speed: Number(props['time.speed'] ?? 1),
  }
}

// Returns the time of the keys that count at a time of the artboard. A source that loops shows the same ones again.
export function keyTimeAt(layer: Layer, owner: Owner, prop: string | undefined, now: number): number {
  const clock = clockOf(layer, owner, prop)
  const time = toKeyTime(clock, now)
  const { 'time.loop_start': start, 'time.loop_end': end } = layer.props ?? {}
  if (!clock || start === undefined || end === undefined) return time
  const [from, length] = [Number(start), Number(end) - Number(start)]
  return length > 0 ? from + ((((time - from) % length) + length) % length) : time
}
