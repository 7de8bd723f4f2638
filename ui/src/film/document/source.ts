// How a layer plays its source: `media.` properties for plain media, `time.` properties for everything else. A layer
// can't have both. Has no state, so tests can run it.
import { isLayer, type Layer, type Owner, type Range, type Value } from './document'
import { asCommand, type Command } from './command'

export const isTimed = ({ props, channels }: Layer): boolean =>
  Object.keys({ ...props, ...channels }).some(name => name.startsWith('time.'))
const memberOf = (layer: Layer, name: 'source_in' | 'speed') =>
  `${isTimed(layer) || layer.kind.type !== 'media' ? 'time' : 'media'}.${name}`

// Keys of drawn layers count in the artboard's time until the layer has its own.
const isDrawn = ({ kind }: Layer) => /^(shape|solid|text)$/.test(kind.type)
const startOf = (layer: Layer) => (isDrawn(layer) && !isTimed(layer) ? layer.range.start : 0)

export function sourceOf(layer: Layer): { from: number; speed: number } {
  const { props = {} } = layer
  return {
    from: Number(props[memberOf(layer, 'source_in')] ?? startOf(layer)),
    speed: Number(props[memberOf(layer, 'speed')] ?? 1),
  }
}
export const setProp = (layer: Layer, prop: string, value: Value): Command => ({
  op: 'set_prop',
  path: { target: layer.id, prop },
  value,
})
// The program refuses sound from before the start of a file, so layers that play backwards must start late enough.
const within = (from: number, speed: number, { start, end }: Range) => Math.max(0, from, (start - end) * speed)
export const setStart = (layer: Layer, from: number, range = layer.range): Command =>
  setProp(layer, memberOf(layer, 'source_in'), within(from, sourceOf(layer).speed, range))

// Returns the source's time at a time of the layer.
export const played = (layer: Layer, time: number): number => {
  const { from, speed } = sourceOf(layer)
  return Math.max(0, from + Math.max(0, time - layer.range.start) * speed)
}

// Pictures have no time of their own.
export const withoutTime = ({ id, props, channels }: Layer): Command[] =>
  [...Object.keys(channels ?? {}), ...Object.keys(props ?? {})]
    .filter(name => name.startsWith('time.'))
    .map(prop => ({ op: channels?.[prop] ? 'clear_channel' : 'reset_prop', path: { target: id, prop } }))

// Lets a layer go on as before when it gets its first `time.` property: the values of plain media's `media.` properties
// move there, and drawn layers begin where their keys do.
export function takeOver(owner: Owner, prop: string): Command[] {
  if (!prop.startsWith('time.') || !isLayer(owner) || isTimed(owner)) return []
  const { from, speed } = sourceOf(owner)
  if (owner.kind.type !== 'media') return from ? [setProp(owner, 'time.source_in', from)] : []
  const old = ['media.source_in', 'media.speed'].filter(name => owner.props?.[name] !== undefined)
  return [
    ...old.map(prop => asCommand({ op: 'reset_prop', path: { target: owner.id, prop } })),
    setProp(owner, 'time.source_in', from),
    setProp(owner, 'time.speed', speed),
  ]
}

// Plays the same section of the source in the other direction.
export function reversed(layer: Layer): Command[] {
  const { from, speed } = sourceOf(layer)
  return [
    ...takeOver(layer, 'time.speed'),
    setProp(layer, 'time.source_in', Math.max(0, from + (layer.range.end - layer.range.start) * speed)),
    setProp(layer, 'time.speed', -speed),
  ]
}
export const setSpeed = (layer: Layer, speed: number): Command[] => [
  ...takeOver(layer, 'time.speed'),
  ...(speed < 0 ? [setProp(layer, 'time.source_in', within(sourceOf(layer).from, speed, layer.range))] : []),
  setProp(layer, 'time.speed', speed),
]
