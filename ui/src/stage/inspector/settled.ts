// Keeps a text in its place when its alignment or box changes. Centred text has its position in the middle, but in a
// box the position is at the start.
import type { Command } from '../../film/document/command'
import { keysOf, wordOf, type Layer, type Value } from '../../film/document/document'
import { setProp } from '../../film/document/source'
import { ownBox } from '../viewer/placer.svelte'

const parts: Record<string, number> = { center: 0.5, right: 1 }
const isFree = (box: Value | undefined) => /^(none)?$/.test(wordOf(box))

// Lines are slightly longer than their visible part, because most letters have some space on both sides.
const room = 0.065 // in font sizes
function lengthOf(layer: Layer): number | null {
  const seen = ownBox(layer)
  return seen && seen.right - seen.left + room * Number(layer.props?.['font.size'] ?? 64)
}

// Moves the position to the point of the line that it means with the new alignment.
function aligned(layer: Layer, align: Value): Command[] {
  const part = (align: Value | undefined) => parts[wordOf(align)] ?? 0
  const length = lengthOf(layer)
  if (length === null || ['position.x', 'position.y'].some(prop => keysOf(layer, prop).length)) return []
  const number = (prop: string, otherwise = 0) => Number(layer.props?.[prop] ?? otherwise)
  const by = (part(align) - part(layer.props?.['text.align'])) * length * number('scale.x', 1)
  const angle = (number('rotation') * Math.PI) / 180
  return (
    [
      ['position.x', by * Math.cos(angle)],
      ['position.y', by * Math.sin(angle)],
    ] as const
  ).flatMap(([prop, by]) => (Math.round(by) ? setProp(layer, prop, Math.round(number(prop) + by)) : []))
}

export function settled(layer: Layer, commands: Command[]): Command[] {
  const given = (prop: string) =>
    commands.findLast(({ op, path }) => op === 'set_prop' && (path as { prop: string }).prop === prop)?.value as
      Value | undefined
  const [before, after] = [layer.props?.['text.box'], given('text.box')]
  const align = given('text.align')
  if (align !== undefined && isFree(before)) return [...commands, ...aligned(layer, align)]
  const part = parts[wordOf(layer.props?.['text.align'])]
  if (!part || after === undefined || isFree(before) === isFree(after) || keysOf(layer, 'anchor.x').length)
    return commands
  const box = wordOf(isFree(after) ? before : after)
  const width =
    box === 'auto' ? (lengthOf(layer) ?? 0) : Number(given('text.width') ?? layer.props?.['text.width'] ?? 0)
  const by = (isFree(before) ? 1 : -1) * part * width
  return [...commands, setProp(layer, 'anchor.x', Math.round(Number(layer.props?.['anchor.x'] ?? 0) + by))]
}
