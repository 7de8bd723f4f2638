// Keys of drawn layers and their shapes count in source time, if the layer has one. Everything else in a layer,
// including its position in space, uses the artboard's time.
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
