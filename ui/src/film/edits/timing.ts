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
import { isTimed, played, setStart, sourceOf } from '../document/source'
import { keysFrom } from '../keys/curves'
import { membersOf, unlocked } from './edits'
import { repeats } from './loops'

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

// Films and sounds only last as long as they play.
const lasts = ({ media = [] }: Project, { kind }: Layer) =>
  kind.type !== 'media' || media.find(({ id }) => id === kind.media)?.kind === 'image'
const isAt = (time: number, edge: number) => Math.abs(time - edge) < 1e-6
const stretched = (project: Project, longer: [Layer, Range][]): Command[] => [
  ...unlocked(
    longer.map(([layer]) => layer),
    longer.flatMap(([layer, range]) => trimLayer(layer, range)),
  ),
  ...longer.flatMap(([layer, range]) => stretchShown(project, layer, range)),
]

// If a layer that shows an artboard gets longer, so does everything that lasted to the end of what it showed.
export function stretchShown(project: Project, layer: Layer, range: Range): Command[] {
  const board = project.artboards.find(({ id }) => layer.kind.type === 'artboard' && id === layer.kind.artboard)
  // What is trimmed at its start begins anew, unless the layer is timed.
  const [was, end] = [played(layer, layer.range.end), played(isTimed(layer) ? layer : { ...layer, range }, range.end)]
  if (!board || end <= was || repeats(layer)) return []
  return stretched(
    project,
    board.layers
      .filter(inner => lasts(project, inner) && isAt(inner.range.end, was))
      .map(inner => [inner, { ...inner.range, end }]),
  )
}

// Changes a layer's range, and with groups that of everything that began or ended with them if they get longer there.
export function resizeLayer(project: Project, layer: Layer, range: Range): Command[] {
  const all = project.artboards.find(({ layers }) => layers.some(({ id }) => id === layer.id))?.layers ?? []
  const longer = membersOf(all, [layer]).flatMap((member): [Layer, Range][] => {
    const { start, end } = member.range
    const next = {
      start: isAt(start, layer.range.start) ? Math.min(start, range.start) : start,
      end: isAt(end, layer.range.end) ? Math.max(end, range.end) : end,
    }
    return lasts(project, member) && (next.start < start || next.end > end) ? [[member, next]] : []
  })
  return [...trimLayer(layer, range), ...stretched(project, longer), ...stretchShown(project, layer, range)]
}
