// Moves layers in time with all of their keys, and changes how long they last. Has no state, so tests can run it.
import { clockOf } from '../document/clocks'
import { asCommand, type Command } from '../document/command'
import {
  keyed,
  keysOf,
  partsOf,
  pathOf,
  type Key,
  type Layer,
  type Owner,
  type Project,
  type Range,
} from '../document/document'
import { isTimed, setStart, sourceOf } from '../document/source'
import { keysFrom } from '../keys/curves'
import { membersOf, unlocked } from './edits'

// No key can be before 0, where only trimmed layers have any.
const shifted = (keys: Key[], by: number) =>
  (keys[0]!.time + by < 0 ? keysFrom(keys, -by) : keys).map(key => ({ ...key, time: Math.max(0, key.time + by) }))

// Moves a layer alone, with all of its keys and those of its parts.
export function moveLayer(layer: Layer, by: number): Command[] {
  const range = { start: layer.range.start + by, end: layer.range.end + by }
  const owners: Owner[] = [layer, ...partsOf(layer)]
  return [
    { op: 'set_layer_range', layer: layer.id, range },
    // Keys in source time move automatically.
    ...owners.flatMap(owner =>
      [...keyed(owner)]
        .filter(([prop]) => !clockOf(layer, owner, prop))
        .map(([prop, keys]) => asCommand({ op: 'set_channel', path: pathOf(owner, prop), keys: shifted(keys, by) })),
    ),
  ]
}

// Moves layers in time, and with groups everything that is in them. Nothing can begin before 0.
export function moveLayers(all: Layer[], layers: Layer[], by: number): Command[] {
  const inside = membersOf(all, layers)
  const moved = [...layers.filter(layer => !inside.includes(layer)), ...inside]
  const step = Math.max(by, -Math.min(...moved.map(layer => layer.range.start)))
  return step
    ? unlocked(
        inside,
        moved.flatMap(layer => moveLayer(layer, step)),
      )
    : []
}

// Changes a layer's range. If the start of a film or sound is trimmed, the rest keeps its time.
export function trimLayer(layer: Layer, range: Range): Command[] {
  const by = range.start - layer.range.start
  const { from, speed } = sourceOf(layer)
  const start = setStart(layer, from + by * speed, range)
  const skips =
    start.value !== from && (layer.kind.type === 'media' || isTimed(layer)) && !keysOf(layer, 'time.remap').length
  return [{ op: 'set_layer_range', layer: layer.id, range }, ...(skips ? [start] : [])]
}

// Changes a layer's range, and with groups that of everything that began or ended with them if they get longer there.
// Films and sounds only last as long as they play.
export function resizeLayer({ artboards, media = [] }: Project, layer: Layer, range: Range): Command[] {
  const all = artboards.find(({ layers }) => layers.some(({ id }) => id === layer.id))?.layers ?? []
  const lasts = ({ kind }: Layer) =>
    kind.type !== 'media' || media.find(({ id }) => id === kind.media)?.kind === 'image'
  const isAt = (time: number, edge: number) => Math.abs(time - edge) < 1e-6
  const longer = membersOf(all, [layer]).flatMap((member): [Layer, Range][] => {
    const { start, end } = member.range
    const next = {
      start: isAt(start, layer.range.start) ? Math.min(start, range.start) : start,
      end: isAt(end, layer.range.end) ? Math.max(end, range.end) : end,
    }
    return lasts(member) && (next.start < start || next.end > end) ? [[member, next]] : []
  })
  return [
    ...trimLayer(layer, range),
    ...unlocked(
      longer.map(([member]) => member),
      longer.flatMap(([member, next]) => trimLayer(member, next)),
    ),
  ]
}
