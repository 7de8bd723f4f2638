// Edits that panels share, as commands. No state: a test can run them.
import {
  isLayer,
  keyed,
  keysOf,
  partsOf,
  pathOf,
  wordOf,
  type Key,
  type Layer,
  type Owner,
  type Range,
  type Value,
} from '../document/document'
import { clockOf, fromKeyTime } from '../document/clocks'
import type { Command } from '../document/command'
import { lettersAlong } from './letters'
import { needs } from './needs'
import { isTimed, played, setProp, setStart, sourceOf } from '../document/source'

const near = 1e-6
export const keyAt = (keys: Key[], time: number, half = near) => keys.find(key => Math.abs(key.time - time) <= half)

const remap = 'time.remap' // has keys or nothing
// A property with keys gets one at this time, another its fixed value. Letters have no fixed ones of their own.
export function setValue(owner: Owner, prop: string, value: Value, time: number): Command {
  const path = pathOf(owner, prop)
  return keysOf(owner, prop).length || prop === remap || path.sub
    ? { op: 'set_key', path, time, value }
    : { op: 'set_prop', path, value }
}

// A layer grows about its anchor, which stays where it is in it; one that stood on whole pixels still does. Sizes that
// move are left to their keys.
const axes: Record<string, 'x' | 'y'> = { 'size.width': 'x', 'size.height': 'y' }
export function keepAnchor(owner: Owner, prop: string, from: Value, to: Value): Command[] {
  const axis = axes[prop]
  if (!axis || !isLayer(owner)) return []
  const [anchor, position] = [`anchor.${axis}`, `position.${axis}`]
  const at = Number(owner.props?.[anchor] ?? 0)
  if (!at || !from || [prop, anchor].some(name => keysOf(owner, name).length)) return []
  const next = Number(((at * (to as number)) / (from as number)).toFixed(2))
  const place = Number(owner.props?.[position] ?? 0)
  const half = Number.isInteger(place - at) && !Number.isInteger(place - next) && !keysOf(owner, position).length
  return [setProp(owner, anchor, next), ...(half ? [setProp(owner, position, Math.round(place - next) + next)] : [])]
}

// What a text layer is called until somebody names it.
export const nameOfText = (text: string) => text.trim().split('\n')[0]!.slice(0, 40)

// Letters take their own movements along, and the name follows the text that it was taken from.
export function setText(layer: Layer, text: string, time: number): Command[] {
  const named = nameOfText(text)
  const { gone, come } = lettersAlong(layer, text)
  return [
    ...gone,
    setValue(layer, 'text', { text }, time),
    ...come,
    ...(named && layer.name === nameOfText(wordOf(layer.props?.text))
      ? [{ op: 'set_layer', layer: layer.id, name: named }]
      : []),
  ]
}

// What a layer may not lack between two commands: a box its width, letters that move by themselves their text.
const isNeeded = (owner: Owner, prop: string) =>
  prop === 'text.width' || (prop === 'text' && isLayer(owner) && !!owner.char_channels?.length)

// The first key takes the place of the fixed value, which would count no more. The last one that goes leaves one,
// but letters have none of their own.
export const makeWay = (owner: Owner, prop: string): Command[] => [
  ...needs(owner, prop),
  ...(owner.props?.[prop] === undefined || keysOf(owner, prop).length || isNeeded(owner, prop)
    ? []
    : [{ op: 'reset_prop', path: { target: owner.id, prop } }]),
]
export const holdStill = (owner: Owner, prop: string, value: Value): Command[] => {
  const path = pathOf(owner, prop)
  return [{ op: 'clear_channel', path }, ...(prop === remap || path.sub ? [] : [{ op: 'set_prop', path, value }])]
}

// The key button: a key here goes, elsewhere one comes.
export function toggleKey(owner: Owner, prop: string, value: Value, time: number, half: number): Command[] {
  const [path, keys] = [pathOf(owner, prop), keysOf(owner, prop)]
  const here = keyAt(keys, time, half)
  // It goes on playing as it did until they are moved.
  if (prop === remap && !keys.length && isLayer(owner)) {
    const times = new Set([owner.range.start, time, owner.range.end])
    return [
      ...makeWay(owner, prop),
      ...[...times].map(time => ({ op: 'set_key', path, time, value: played(owner, time) })),
    ]
  }
  if (!here) return [...makeWay(owner, prop), { op: 'set_key', path, time, value }]
  return keys.length > 1 ? [{ op: 'remove_key', path, time: here.time }] : holdStill(owner, prop, value)
}

const shifted = (keys: Key[], by: number) => keys.map(key => ({ ...key, time: Math.max(0, key.time + by) }))

// Moving a bar takes all keys of the layer and its parts along.
export function moveLayer(layer: Layer, by: number): Command[] {
  const range = { start: layer.range.start + by, end: layer.range.end + by }
  const owners: Owner[] = [layer, ...partsOf(layer)]
  return [
    { op: 'set_layer_range', layer: layer.id, range },
    // Source time moves along by itself.
    ...owners.flatMap(owner =>
      [...keyed(owner)]
        .filter(([prop]) => !clockOf(layer, owner, prop))
        .map(([prop, keys]) => ({ op: 'set_channel', path: pathOf(owner, prop), keys: shifted(keys, by) })),
    ),
  ]
}

// Trimming the start of a film or sound skips what is cut off.
export function trimLayer(layer: Layer, range: Range): Command[] {
  const by = range.start - layer.range.start
  const { from, speed } = sourceOf(layer)
  const start = setStart(layer, from + by * speed, range)
  const skips = start.value !== from && (layer.kind.type === 'media' || isTimed(layer)) && !keysOf(layer, remap).length
  return [{ op: 'set_layer_range', layer: layer.id, range }, ...(skips ? [start] : [])]
}

// Children go with their parent; whoever is inside one that goes anyway isn't named again.
export function removeLayers(layers: Layer[]): Command[] {
  const gone = new Set(layers.map(layer => layer.id))
  return layers
    .filter(layer => !layer.parent || !gone.has(layer.parent))
    .map(layer => ({ op: 'remove_layer', layer: layer.id, with_children: true }))
}

export const hasKeys = (owner: Owner) => keyed(owner).size > 0
// When a layer has keys, in its artboard's time. Layers never change: what was read out of one holds as long.
const times = new WeakMap<Layer, number[]>()
export function keyTimes(layer: Layer): number[] {
  let list = times.get(layer)
  if (list) return list
  const all = [layer as Owner, ...partsOf(layer)].flatMap(owner =>
    [...keyed(owner)].flatMap(([prop, keys]) => {
      const clock = clockOf(layer, owner, prop)
      return keys.map(key => fromKeyTime(clock, key.time))
    }),
  )
  times.set(layer, (list = [...new Set(all)].sort((a, b) => a - b)))
  return list
}
