// Repeats what a layer plays, as long as the layer lasts. Has no state, so tests can run it.
import type { Command } from '../document/command'
import type { Layer } from '../document/document'
import { played, setProp, sourceOf, takeOver } from '../document/source'
import { keyTimes } from './edits'

const ends = ['time.loop_start', 'time.loop_end'] as const
export const repeats = (layer: Layer) => layer.props?.[ends[0]] !== undefined

// Starts with what is shown first, and ends with the source, whose length `end` is known for films and boards, or with
// the last key.
export function repeat(layer: Layer, end: number | null): Command[] {
  const { from, speed } = sourceOf(layer)
  const shown = played(layer, layer.range.end)
  const last = end ?? played(layer, keyTimes(layer).at(-1) ?? layer.range.end)
  const [first, stop] = speed < 0 ? [shown, from] : [from, last > from + 0.01 ? last : shown]
  return [
    ...takeOver(layer, ends[0]),
    ...[first, Math.max(stop, first + 0.01)].map((time, index) => setProp(layer, ends[index]!, time)),
  ]
}
export const playOnce = (layer: Layer): Command[] =>
  ends.map(prop => ({ op: 'reset_prop', path: { target: layer.id, prop } }))
