// Drawn layers and their shapes move in source time where they have one: their keys count in it, while everything
// else of a layer keeps the time of its artboard, also where it stands in space.
import { fromKeyTime, toKeyTime, type Clock } from '../../kit/timeline/clock'
import { isInSpace, isLayer, listOf, partsIn, type Layer, type Owner } from './document'

export { fromKeyTime, toKeyTime, type Clock }

export function clockOf(layer: Layer, owner: Owner, prop = ''): Clock | null {
  if (isInSpace(prop)) return null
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
