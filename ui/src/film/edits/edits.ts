// Creates the commands for edits that several panels share. Has no state, so tests can run it.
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
  type Value,
} from '../document/document'
import { clockOf, fromKeyTime } from '../document/clocks'
import { asCommand, type Command } from '../document/command'
import { lettersAlong } from './letters'
import { needs } from './needs'
import { played, setProp } from '../document/source'

const near = 1e-6
export const keyAt = (keys: Key[], time: number, half = near) => keys.find(key => Math.abs(key.time - time) <= half)

const remap = 'time.remap' // only exists with keys
// Sets a key at this time if the property has keys, otherwise its fixed value. Single letters only have keys.
export function setValue(owner: Owner, prop: string, value: Value, time: number): Command {
  const path = pathOf(owner, prop)
  return keysOf(owner, prop).length || prop === remap || path.sub
    ? { op: 'set_key', path, time, value }
    : { op: 'set_prop', path, value }
}

// Keeps the anchor at the same relative place when a layer is resized. Layers on whole pixels stay on them. Animated
// sizes aren't adjusted.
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

// The name of a text layer until the user changes it.
export const nameOfText = (text: string) => text.trim().split('\n')[0]!.slice(0, 40)

// The program gives everything between the first and the last change of a text the same style. So its lines change one
// after another, and each keeps its own.
function lineByLine(layer: Layer, text: string): string[] {
  const [before, after] = [wordOf(layer.props?.text).split('\n'), text.split('\n')]
  if (!layer.text_styles?.length || keysOf(layer, 'text').length || before.length !== after.length) return [text]
  const changed = after.flatMap((line, index) => (line === before[index] ? [] : index))
  const steps = changed.map(index => [...after.slice(0, index + 1), ...before.slice(index + 1)].join('\n'))
  return steps.length ? steps : [text]
}

// Animated letters keep their keys, and the layer's name changes too if it came from the text.
export function setText(layer: Layer, text: string, time: number): Command[] {
  const named = nameOfText(text)
  const { gone, come } = lettersAlong(layer, text)
  return [
    ...gone,
    ...lineByLine(layer, text).map(text => setValue(layer, 'text', { text }, time)),
    ...come,
    ...(named && layer.name === nameOfText(wordOf(layer.props?.text))
      ? [asCommand({ op: 'set_layer', layer: layer.id, name: named })]
      : []),
  ]
}

// Properties that a layer needs at all times: boxes need their width, texts with animated letters their text.
const isNeeded = (owner: Owner, prop: string) =>
  prop === 'text.width' || (prop === 'text' && isLayer(owner) && !!owner.char_channels?.length)

// Makes way for a property's first key, which replaces the fixed value.
export const makeWay = (owner: Owner, prop: string): Command[] => [
  ...needs(owner, prop),
  ...(owner.props?.[prop] === undefined || keysOf(owner, prop).length || isNeeded(owner, prop)
    ? []
    : [asCommand({ op: 'reset_prop', path: { target: owner.id, prop } })]),
]
// Removes all keys. The value becomes the fixed one, which single letters don't have.
export const holdStill = (owner: Owner, prop: string, value: Value): Command[] => {
  const path = pathOf(owner, prop)
  return [
    { op: 'clear_channel', path },
    ...(prop === remap || path.sub ? [] : [asCommand({ op: 'set_prop', path, value })]),
  ]
}

// Does what the key button does: removes the key at this time, or adds one.
export function toggleKey(owner: Owner, prop: string, value: Value, time: number, half: number): Command[] {
  const [path, keys] = [pathOf(owner, prop), keysOf(owner, prop)]
  const here = keyAt(keys, time, half)
  // The first keys of the time curve are chosen so that the layer plays as before.
  if (prop === remap && !keys.length && isLayer(owner)) {
    const times = new Set([owner.range.start, time, owner.range.end])
    return [
      ...makeWay(owner, prop),
      ...[...times].map(time => asCommand({ op: 'set_key', path, time, value: played(owner, time) })),
    ]
  }
  if (!here) return [...makeWay(owner, prop), { op: 'set_key', path, time, value }]
  return keys.length > 1 ? [{ op: 'remove_key', path, time: here.time }] : holdStill(owner, prop, value)
}

// Returns the layers in these groups, however deep.
export function membersOf(all: Layer[], groups: Layer[]): Layer[] {
  const holders = new Set(groups.flatMap(layer => (layer.kind.type === 'group' ? layer.id : [])))
  for (let size = 0; size !== holders.size;) {
    size = holders.size
    for (const layer of all) if (layer.parent && holders.has(layer.parent)) holders.add(layer.id)
  }
  return all.filter(layer => layer.parent && holders.has(layer.parent))
}
// A lock protects a layer from its own edits, but it still follows its group and its parent.
export function unlocked(layers: Layer[], commands: Command[]): Command[] {
  const lock = (locked: boolean) =>
    layers.filter(layer => layer.locked).map(layer => asCommand({ op: 'set_locked', layer: layer.id, locked }))
  return [...lock(false), ...commands, ...lock(true)]
}
// Puts layers directly on top of one another, the first one on `below` or at the bottom.
export function stackLayers(all: Layer[], layers: Layer[], below: Layer | undefined): Command[] {
  let [order, last] = [all, below]
  const commands = layers.flatMap((layer): Command[] => {
    const others = order.filter(other => other !== layer)
    const index = last ? others.indexOf(last) + 1 : 0
    const stays = order[index] === layer
    order = others.toSpliced(index, 0, layer)
    last = layer
    return stays ? [] : [{ op: 'reorder_layer', layer: layer.id, index }]
  })
  return commands.length ? unlocked(layers, commands) : []
}
export const hasKeys = (owner: Owner) => keyed(owner).size > 0
// The times of all keys of a layer, in its artboard's time. Layers never change, so the result can be kept.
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
