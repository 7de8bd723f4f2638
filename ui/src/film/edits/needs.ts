// Adds whatever the program requires before it accepts a property. Has no state, so tests can run it.
import { isLayer, keysOf, wordOf, type Layer, type Owner, type Value } from '../document/document'
import type { Command } from '../document/command'
import { setProp, takeOver } from '../document/source'

// Paragraphs and the styles of single letters need a text box. An "auto" box fits the text, so nothing moves.
const boxed =
  /^(text\.(height|layout_rules|vertical_align|overflow|max_lines|trim|direction|line_height_(unit|px)|decoration|case)|font\.italic|paragraph\.|list\.)/
export const putInBox = (layer: Layer): Command[] =>
  /^(none)?$/.test(wordOf(layer.props?.['text.box'])) ? [setProp(layer, 'text.box', { text: 'auto' })] : []

// A box with a fixed size starts large enough for every line.
function sized(layer: Layer, kind: string): Command[] {
  const lines = wordOf(layer.props?.text).split('\n')
  const size = Number(layer.props?.['font.size'] ?? 64)
  const free = (prop: string) => !layer.props?.[prop] && !keysOf(layer, prop).length
  return [
    ...(/^(fixed|auto_height)$/.test(kind) && free('text.width')
      ? [setProp(layer, 'text.width', Math.ceil(Math.max(1, ...lines.map(line => line.length)) * size))]
      : []),
    ...(kind === 'fixed' && free('text.height')
      ? [
          ...putInBox(layer),
          setProp(
            layer,
            'text.height',
            Math.ceil(lines.length * size * Number(layer.props?.['text.line_height'] ?? 1.2)),
          ),
        ]
      : []),
  ]
}

// A stroke is invisible until it has a colour.
const withColor = (layer: Layer): Command[] =>
  layer.props?.['stroke.color'] === undefined && !keysOf(layer, 'stroke.color').length
    ? [setProp(layer, 'stroke.color', '#000000ff')]
    : []

export function needs(owner: Owner, prop: string, value?: Value): Command[] {
  if (!isLayer(owner)) return []
  if (prop === 'stroke.width' && value) return withColor(owner)
  if (owner.kind.type !== 'text') return takeOver(owner, prop)
  return prop === 'text.box' ? sized(owner, wordOf(value)) : boxed.test(prop) ? putInBox(owner) : []
}
