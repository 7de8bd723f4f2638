// Turns a text into outlines: one for each colour, and those of coloured glyphs.
import { multiply } from '../../kit/picture/geometry'
import { identity } from '../document/boxes'
import type { Paint, Stroke, Text } from '../document/schema'
import { type Stagger, staggered } from '../motion/sample'
import { black, colorOf, hexOf } from '../picture/colors'
import { withoutOverlaps } from '../picture/overlap'
import { joined, paintedPart, paintOutline, seen, textOf } from '../picture/paint'
import { addRect, max_elements, newPath, type Outline, mapOutline, readPath } from '../picture/path'
import type { Layer, Part } from '../picture/records'
import { strokeOutline } from '../picture/stroke'
import type { Font, GlyphPaint } from './face'
import type { Fonts } from './fonts'
import { type Block, layOut, lettersOf, type PlacedGlyph } from './layout'

const slant = Math.tan((12 * Math.PI) / 180)
const bolder = 1 / 24 // as a share of the size: how much bolder letters are drawn if the font has no bold face

const gradient_kinds = { linear: 'GRADIENT_LINEAR', radial: 'GRADIENT_RADIAL', angular: 'GRADIENT_ANGULAR' } as const

// The outer edge of each glyph, for lines around it.
const edges = new WeakMap<Outline, Outline>()
function edgeOf(outline: Outline): Outline {
  let edge = edges.get(outline)
  if (!edge) edges.set(outline, (edge = withoutOverlaps(outline)))
  return edge
}

// Collects outlines with the same paint, in pieces that the program accepts.
class Outlines {
  paths: Outline[] = []
  add(path: Outline) {
    let last = this.paths.at(-1)
    if (!last || last.verbs.length + path.verbs.length > max_elements / 4) this.paths.push((last = newPath()))
    for (const verb of path.verbs) last.verbs.push(verb)
    for (const point of path.points) last.points.push(point)
  }
}

const placed = ({ font, size, x, y }: PlacedGlyph, path: Outline) =>
  mapOutline(path, [size, 0, font.slanted ? -slant * size : 0, size, x, y])

function coloredPart(glyph: PlacedGlyph, { path, color, gradient }: GlyphPaint, own: string): Part {
  const { size, x, y } = glyph
  const outline = textOf(placed(glyph, path))
  if (!gradient) return { path: outline, color: colorOf(color ?? own) }
  const [a, b, c, d, e, f] = gradient.matrix
  return {
    path: outline,
    color: black,
    gradient: {
      kind: gradient_kinds[gradient.kind],
      matrix: [a * size, b * size, c * size, d * size, e * size + x, f * size + y],
      stops: gradient.stops.map(stop => [stop.offset, colorOf(stop.foreground ? own : stop.color)]),
    },
  }
}

const solid = (color: string): Paint[] => [{ kind: 'solid', color }]
const colorIn = (fills: readonly Paint[]) => fills.find(fill => fill.kind === 'solid' && !fill.off)

// Kept while somebody types: unchanged lines reuse their outline, and their layer too if they didn't move.
const max_kept = 64_000_000 // characters of path texts
const kept = { texts: new Map<string, string>(), layers: new Map<string, Layer>(), size: 0 }
const numbers = new WeakMap<Font, number>()
let fonts_seen = 0
const numberOf = (font: Font) => numbers.get(font) ?? (numbers.set(font, ++fonts_seen), fonts_seen)

function lineLayer(
  glyphs: readonly PlacedGlyph[],
  baseline: number,
  fills: readonly Paint[],
  size: [number, number],
): Layer {
  const [{ x, font, size: height }] = glyphs as [PlacedGlyph]
  let key = `${numberOf(font)} ${height}`
  for (const glyph of glyphs)
    key += ` ${glyph.font === font ? '' : numberOf(glyph.font)} ${glyph.id} ${Math.round((glyph.x - x) * 100)} ${Math.round((glyph.y - baseline) * 100)}`
  const place = `${x} ${baseline} ${JSON.stringify(fills)} ${key}`
  let layer = kept.layers.get(place)
  if (layer) return layer
  let text = kept.texts.get(key)
  if (text === undefined) {
    const outlines = new Outlines()
    for (const glyph of glyphs)
      outlines.add(placed({ ...glyph, x: glyph.x - x, y: glyph.y - baseline }, glyph.font.outline(glyph.id)))
    text = outlines.paths.length ? textOf(outlines.paths[0]!) : ''
    kept.texts.set(key, text)
  }
  layer = {
    parts: fills.filter(seen).map(fill => paintedPart(fill, text, size)),
    matrix: [1, 0, 0, 1, x, baseline],
    size: [Math.max(1, glyphs.at(-1)!.x - x), height],
  }
  kept.layers.set(place, layer)
  if ((kept.size += text.length + key.length) > max_kept)
    Object.assign(kept, { texts: new Map(), layers: new Map(), size: 0 })
  return layer
}

// Collects the outlines of letters and of the lines under and through them, by the colour of their span. `taken` tells
// whether a glyph is drawn in another way.
function collect(
  block: Block,
  belongs: (letter: number) => boolean,
  foreground: string,
  edged: boolean,
  taken: (glyph: PlacedGlyph) => boolean = () => false,
) {
  const spans = block.colors.map(() => ({
    letters: new Outlines(),
    under: new Outlines(),
    through: new Outlines(),
    bold: new Outlines(),
  }))
  const colored: Part[] = []
  for (const glyph of block.glyphs) {
    if (!belongs(glyph.letter)) continue
    const paints = glyph.font.colored(glyph.id)
    if (paints) {
      for (const paint of paints) colored.push(coloredPart(glyph, paint, block.colors[glyph.span] ?? foreground))
      continue
    }
    const outline = glyph.font.outline(glyph.id)
    if (!outline.verbs.length || taken(glyph)) continue
    const path = placed(glyph, edged || glyph.font.bolder ? edgeOf(outline) : outline)
    spans[glyph.span]!.letters.add(path)
    if (glyph.font.bolder) spans[glyph.span]!.bold.add(strokeOutline(path, {}, glyph.size * bolder))
  }
  for (const { left, right, top, bottom, span, letter, through } of block.bands) {
    if (!belongs(letter)) continue
    const path = newPath()
    addRect(path, [left, top, right, bottom])
    spans[span]![through ? 'through' : 'under'].add(path)
  }
  return { spans, colored }
}
const foregroundOf = ({ fills = [] }: Text) => {
  const own = colorIn(fills)
  return own?.kind === 'solid' ? (own.color ?? '#000000ff') : '#000000ff'
}

function drawLetters(node: Text, block: Block, belongs: (letter: number) => boolean): Layer[] {
  const { fills = [], strokes = [] } = node
  const plain = !strokes.length && fills.every(fill => fill.kind === 'solid')
  const lines = new Map<string, PlacedGlyph[]>() // by line and span
  const { spans, colored } = collect(block, belongs, foregroundOf(node), strokes.length > 0, glyph => {
    if (!plain || glyph.font.bolder) return false
    const line = `${block.letters[glyph.letter]!.line} ${glyph.span}`
    const others = lines.get(line)
    if (others) others.push(glyph)
    else lines.set(line, [glyph])
    return true
  })
  const size: [number, number] = [node.w ?? 100, node.h ?? 100]
  const paint = (which: keyof (typeof spans)[0], lines: readonly Stroke[] = []) =>
    spans.flatMap((span, i) =>
      span[which].paths.flatMap(path =>
        paintOutline({ path }, size, block.colors[i] ? solid(block.colors[i]) : fills, lines),
      ),
    )
  const whole = [...lines.values()].map(glyphs => {
    const { span, letter } = glyphs[0]!,
      color = block.colors[span]
    return lineLayer(glyphs, block.letters[letter]!.baseline, color ? solid(color) : fills, size)
  })
  return joined([
    ...paint('under'),
    ...paint('bold'),
    ...whole,
    ...paint('letters', strokes),
    { parts: colored },
    ...paint('through'),
  ])
}

// The same outlines, in the order in which they are drawn, for films that get them as shapes. Those without a colour of
// their own have the text's fills, and only letters have its strokes. Returns null if a glyph has gradients.
export interface Written {
  path: Outline
  color?: string
  stroked?: boolean
}
export function outlinesOf(node: Text): Written[] | null {
  const block = layOut(node)
  const { spans, colored } = collect(block, () => true, foregroundOf(node), false)
  if (colored.some(part => part.gradient)) return null
  const take = (which: keyof (typeof spans)[0]) =>
    spans.flatMap((span, i) =>
      span[which].paths.map((path): Written => ({
        path,
        ...(block.colors[i] && { color: block.colors[i] }),
        ...(which === 'letters' && { stroked: true }),
      })),
    )
  return [
    ...take('under'),
    ...take('bold'),
    ...take('letters'),
    ...colored.map(({ path, color }) => ({ path: readPath(path)!, color: hexOf(color) })),
    ...take('through'),
  ]
}

// Tells with which part of the text each letter appears. White space belongs to what comes before it.
export function turnsOf(block: Block, text: string, by: Stagger['by']): { turns: number[]; count: number } {
  const letters = lettersOf(text)
  let count = 0,
    before = true
  const turns = letters.map((letter, i) => {
    const white = /^\s+$/.test(letter)
    const starts =
      by === 'line'
        ? !i || block.letters[i]!.line !== block.letters[i - 1]!.line
        : !white && (by === 'letter' || before)
    if (starts) count++
    before = white
    return Math.max(0, count - 1)
  })
  return { turns, count: Math.max(1, count) }
}

export interface DrawnText {
  layers: Layer[]
  ready: boolean
}
export function drawText(node: Text, stagger?: Stagger, fonts?: Fonts): DrawnText {
  const block = layOut(node, { fonts, apart: !!stagger })
  const done = (layers: Layer[]): DrawnText => {
    if (!block.clip) return { layers, ready: block.ready }
    const box = newPath()
    addRect(box, [0, 0, node.w ?? 100, node.h ?? 100])
    const clip = { path: textOf(box), evenodd: false }
    return { layers: layers.map(layer => ({ ...layer, clip: layer.clip ?? clip })), ready: block.ready }
  }
  if (!stagger) return done(drawLetters(node, block, () => true))
  const { turns, count } = turnsOf(block, node.text ?? '', stagger.by)
  return done(
    Array.from({ length: count }, (_, turn) => {
      const { x, y, opacity } = staggered(stagger, turn, count)
      return opacity
        ? drawLetters(node, block, letter => turns[letter] === turn).map(layer => ({
            ...layer,
            matrix: multiply([1, 0, 0, 1, x, y], layer.matrix ?? identity),
            opacity,
          }))
        : []
    }).flat(),
  )
}
