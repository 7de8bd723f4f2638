// Adds whatever the program requires before it accepts a property. Has no state, so tests can run it.
import { isLayer, keysOf, partsOf, wordOf, type Layer, type Owner, type Part, type Value } from '../document/document'
import { alphaOf } from '../../kit/color/color'
import type { Command } from '../document/command'
import { setProp, takeOver } from '../document/source'

// Paragraphs and the styles of single letters need a text box. An "auto" box fits the text, so nothing moves.
const boxed =
  /^(text\.(height|layout_rules|vertical_align|overflow|max_lines|trim|direction|line_height_(unit|px)|decoration|case)|font\.italic|paragraph\.|list\.)/
export const putInBox = (layer: Layer): Command[] =>
  /^(none)?$/.test(wordOf(layer.props?.['text.box'])) ? [setProp(layer, 'text.box', { text: 'auto' })] : []

const number = (layer: Layer, prop: string, otherwise: number) => Number(layer.props?.[prop] ?? otherwise)
const isFree = (layer: Layer, prop: string) => !layer.props?.[prop] && !keysOf(layer, prop).length

// What a text in a box needs for a look, whether all or some of its letters get it.
export function looksNeed(layer: Layer, prop: string, value?: Value): Command[] {
  const word = wordOf(value)
  // Only the layout rules of designs have lists and levels.
  if (/^(list\.type|paragraph\.level)$/.test(prop))
    return /^(none|0)?$/.test(word) || wordOf(layer.props?.['text.layout_rules']) === 'figma'
      ? []
      : [setProp(layer, 'text.layout_rules', { text: 'figma' })]
  // Lines that are measured in pixels start as high as they are.
  if (prop !== 'text.line_height_unit' || word !== 'px' || !isFree(layer, 'text.line_height_px')) return []
  const height = number(layer, 'font.size', 64) * number(layer, 'text.line_height', 1.2)
  return [setProp(layer, 'text.line_height_px', Math.round(height))]
}

// A box with a fixed size starts large enough for every line.
function sized(layer: Layer, kind: string): Command[] {
  const lines = wordOf(layer.props?.text).split('\n')
  const size = number(layer, 'font.size', 64)
  return [
    ...(/^(fixed|auto_height)$/.test(kind) && isFree(layer, 'text.width')
      ? [setProp(layer, 'text.width', Math.ceil(Math.max(1, ...lines.map(line => line.length)) * size))]
      : []),
    ...(kind === 'fixed' && isFree(layer, 'text.height')
      ? [
          ...putInBox(layer),
          setProp(layer, 'text.height', Math.ceil(lines.length * size * number(layer, 'text.line_height', 1.2))),
        ]
      : []),
  ]
}

// A stroke is invisible until it has a colour.
const withColor = (layer: Layer): Command[] =>
  layer.props?.['stroke.color'] === undefined && !keysOf(layer, 'stroke.color').length
    ? [setProp(layer, 'stroke.color', '#000000ff')]
    : []

// Nor does a colour show without a width.
const withWidth = (layer: Layer, color: Value | undefined): Command[] =>
  alphaOf(`${color ?? ''}`) > 0 && isFree(layer, 'stroke.width') ? [setProp(layer, 'stroke.width', 4)] : []

// An open line has no inside, unless it is drawn as if it were closed.
const hasOpenLine = (layer: Layer) =>
  [...partsOf(layer)].some(({ props = {} }) =>
    Object.values(props).some(value => typeof value === 'object' && 'closed' in value && !value.closed),
  )
const closed = (stroke: Part, layer: Layer): Command[] =>
  hasOpenLine(layer) && wordOf(stroke.props?.open_align) !== 'figma'
    ? [{ op: 'set_prop', path: { target: stroke.id, prop: 'open_align' }, value: { text: 'figma' } }]
    : []

// `layer` is the one that a part belongs to.
export function needs(owner: Owner, prop: string, value?: Value, layer?: Layer): Command[] {
  if (!isLayer(owner))
    return layer && owner.kind === 'shape_stroke' && prop === 'align' && wordOf(value) !== 'center'
      ? closed(owner, layer)
      : []
  if (prop === 'stroke.width' && value) return withColor(owner)
  if (prop === 'stroke.color') return withWidth(owner, value)
  if (owner.kind.type !== 'text') return takeOver(owner, prop)
  if (prop === 'text.box') return sized(owner, wordOf(value))
  return [...takeOver(owner, prop), ...(boxed.test(prop) ? putInBox(owner) : []), ...looksNeed(owner, prop, value)]
}
