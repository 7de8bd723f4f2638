// The timeline's rows: layers, and below each unfolded one its properties with keys.
import { clockOf, fromKeyTime, toKeyTime, type Clock } from '../../film/document/clocks'
import {
  isLayer,
  keyed,
  keysOf,
  layerTree,
  partsOf,
  pathOf,
  type Key,
  type Layer,
  type Owner,
} from '../../film/document/document'
import { keyAt, keyTimes, membersOf, stackLayers } from '../../film/edits/edits'
import { setParent, type Now } from '../../film/edits/parents'
import type { Command } from '../../film/document/command'
import { rowOf, type KeyRef } from '../../film/keys/keys'
import { partLabel, propLabel } from '../../film/document/labels'
import type { Bar } from '../../kit/timeline/lanes'

export const rowHeight = 24

export interface LayerRow {
  kind: 'layer'
  id: string
  layer: Layer
  depth: number
  opens: boolean
  open: boolean
  bars: readonly [Bar]
}
export interface PropRow {
  kind: 'prop'
  id: string
  layer: Layer
  owner: Owner
  props: string[]
  name: string
  depth: number
  keys: Key[] // in the artboard's time
  clock: Clock | null
  bars: readonly []
}
export type TimelineRow = LayerRow | PropRow

// Layers never change, so their rows can be kept.
const known = new WeakMap<Layer, PropRow[]>()
function keyedRows(layer: Layer, depth: number): PropRow[] {
  let rows = known.get(layer)
  if (!rows || (rows[0] && rows[0].depth !== depth)) known.set(layer, (rows = readRows(layer, depth)))
  return rows
}
function readRows(layer: Layer, depth: number): PropRow[] {
  return [layer as Owner, ...partsOf(layer)].flatMap(owner => {
    const part = isLayer(owner) ? undefined : owner.kind
    const groups = new Map<string, string[]>()
    for (const prop of keyed(owner).keys()) {
      const group = rowOf(prop)
      groups.set(group, [...(groups.get(group) ?? []), prop])
    }
    return [...groups].map(([group, props]): PropRow => {
      const { prop, sub } = pathOf(owner, props[0]!)
      const clock = clockOf(layer, owner, prop)
      const label =
        (sub ? '글자 · ' : '') + propLabel(prop, part).replace(/\.[xyz]$/.test(prop) ? / ?[XYZ]$/ : /$^/, '')
      const times = new Map(
        props
          .flatMap(prop => keysOf(owner, prop))
          .map(key => [key.time, clock ? { ...key, time: fromKeyTime(clock, key.time) } : key]),
      )
      return {
        kind: 'prop',
        id: `${owner.id} ${group}`,
        layer,
        owner,
        props,
        depth,
        clock,
        bars: [],
        name: part ? `${(!isLayer(owner) && owner.name) || partLabel(part)} · ${label}` : label,
        keys: [...times.values()].sort((a, b) => a.time - b.time),
      }
    })
  })
}

const heads = new WeakMap<Layer, LayerRow>()
function layerRow(layer: Layer, depth: number, children: boolean, open: boolean): LayerRow {
  const row = heads.get(layer)
  const opens = children || keyTimes(layer).length > 0
  if (row?.depth === depth && row.opens === opens && row.open === open) return row
  const bar = { id: layer.id, ...layer.range, locked: layer.locked }
  const next: LayerRow = { kind: 'layer', id: layer.id, layer, depth, opens, open, bars: [bar] }
  heads.set(layer, next)
  return next
}

export function timelineRows(layers: Layer[], open: (id: string) => boolean, search = ''): TimelineRow[] {
  const wanted = search.trim().toLowerCase()
  const tree = wanted
    ? layers
        .filter(layer => layer.name.toLowerCase().includes(wanted))
        .reverse()
        .map(layer => ({ layer, depth: 0, children: false }))
    : layerTree(layers, open)
  const rows: TimelineRow[] = []
  for (const { layer, depth, children } of tree) {
    const isOpen = open(layer.id)
    rows.push(layerRow(layer, depth, children, isOpen))
    if (isOpen) rows.push(...keyedRows(layer, depth))
  }
  return rows
}

// Returns the keys that one diamond in a row represents.
export const refsAt = (row: PropRow, time: number): KeyRef[] =>
  row.props.flatMap(prop => {
    const key = keyAt(keysOf(row.owner, prop), toKeyTime(row.clock, time))
    return key ? [{ owner: row.owner.id, prop, time: key.time }] : []
  })

// Moves layers before or after another row, and with groups everything that is in them, since only that is drawn. The
// topmost row is the last layer in the document.
export function dropLayers(
  layers: Layer[],
  moved: Layer[],
  target: Layer,
  where: 'above' | 'below' | 'into',
  now: Now,
): Command[] {
  const parent = where === 'into' ? target.id : target.parent
  for (let above: Layer | undefined = target; above; above = layers.find(layer => layer.id === above!.parent))
    if (moved.some(({ id }) => id === above!.id)) return []
  const inside = new Set([...moved, ...membersOf(layers, moved)])
  const others = layers.filter(layer => !inside.has(layer))
  const held = new Set(where === 'into' ? [target] : [target, ...membersOf(others, [target])])
  const index =
    where === 'above' ? others.findLastIndex(layer => held.has(layer)) + 1 : others.findIndex(layer => held.has(layer))
  return [
    // What follows another moved layer still does.
    ...moved.flatMap(layer =>
      parent === layer.parent || moved.some(({ id }) => id === layer.parent)
        ? []
        : setParent(layer, parent ?? null, now),
    ),
    ...stackLayers(
      layers,
      layers.filter(layer => inside.has(layer)),
      others[index - 1],
    ),
  ]
}
