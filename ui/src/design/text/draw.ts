// A text as outlines: one for each colour, and those of coloured glyphs.
import type { Paint, Stroke, Text } from '../document/schema'
import { type Stagger, staggered } from '../motion/sample'
import { withoutOverlaps } from '../picture/overlap'
import { joined, max_elements, paintOutline, textOf } from '../picture/paint'
import { addRect, newPath, type Path, transformed } from '../picture/path'
import { black, colorOf, type Layer, type Part } from '../picture/records'
import { strokeOutline } from '../picture/stroke'
import type { GlyphPaint } from './face'
import type { Fonts } from './fonts'
import { type Block, layOut, type PlacedGlyph } from './layout'

const slant = Math.tan(12 * Math.PI / 180)
const bolder = 1 / 24  // of the size: by so much a face is widened that has no bold one

const gradient_kinds = { linear: 'GRADIENT_LINEAR', radial: 'GRADIENT_RADIAL', angular: 'GRADIENT_ANGULAR' } as const

// Each letter's edge, for lines around it.
const edges = new WeakMap<Path, Path>()
function edgeOf(outline: Path): Path {
  let edge = edges.get(outline)
  if (!edge) edges.set(outline, edge = withoutOverlaps(outline))
  return edge
}

// Outlines that share a paint, in pieces that the program still takes.
class Outlines {
  paths: Path[] = []
  add(path: Path) {
    let last = this.paths.at(-1)
    if (!last || last.verbs.length + path.verbs.length > max_elements / 4) this.paths.push(last = newPath())
    for (const verb of path.verbs) last.verbs.push(verb)
    for (const point of path.points) last.points.push(point)
  }
}

const placed = ({ font, size, x, y }: PlacedGlyph, path: Path) => transformed(path, [size, 0, font.slanted ? -slant * size : 0, size, x, y])

function coloredPart(glyph: PlacedGlyph, { path, color, gradient }: GlyphPaint, own: string): Part {
  const { size, x, y } = glyph
  const outline = textOf(placed(glyph, path))
  if (!gradient) return { path: outline, color: colorOf(color ?? own) }
  const [a, b, c, d, e, f] = gradient.matrix
  return {
    path: outline, color: black,
    gradient: { kind: gradient_kinds[gradient.kind], matrix: [a * size, b * size, c * size, d * size, e * size + x, f * size + y], stops: gradient.stops.map(stop => [stop.offset, colorOf(stop.foreground ? own : stop.color)]) },
  }
}

const solid = (color: string): Paint[] => [{ kind: 'solid', color }]
const colorIn = (fills: readonly Paint[]) => fills.find(fill => fill.kind === 'solid' && !fill.off)

function drawLetters(node: Text, block: Block, belongs: (letter: number) => boolean): Layer[] {
  const { fills = [], strokes = [] } = node
  const own = colorIn(fills), foreground = own?.kind === 'solid' ? own.color ?? '#000000ff' : '#000000ff'
  const spans = block.colors.map(() => ({ letters: new Outlines(), under: new Outlines(), through: new Outlines(), bold: new Outlines() }))
  const colored: Part[] = []
  for (const glyph of block.glyphs) {
    if (!belongs(glyph.letter)) continue
    const paints = glyph.font.colored(glyph.id)
    if (paints) {
      for (const paint of paints) colored.push(coloredPart(glyph, paint, block.colors[glyph.span] ?? foreground))
      continue
    }
    const outline = glyph.font.outline(glyph.id)
    const path = placed(glyph, strokes.length || glyph.font.bolder ? edgeOf(outline) : outline)
    if (!path.verbs.length) continue
    spans[glyph.span]!.letters.add(path)
    if (glyph.font.bolder) spans[glyph.span]!.bold.add(strokeOutline(path, {}, glyph.size * bolder))
  }
  for (const { left, right, top, bottom, span, letter, through } of block.bands) {
    if (!belongs(letter)) continue
    const path = newPath()
    addRect(path, [left, top, right, bottom])
    spans[span]![through ? 'through' : 'under'].add(path)
  }
  const size: [number, number] = [node.w ?? 100, node.h ?? 100]
  const paint = (which: keyof typeof spans[0], lines: readonly Stroke[] = []) =>
    spans.flatMap((span, i) => span[which].paths.flatMap(path => paintOutline({ path }, size, block.colors[i] ? solid(block.colors[i]) : fills, lines)))
  return joined([...paint('under'), ...paint('bold'), ...paint('letters', strokes), { parts: colored }, ...paint('through')])
}

// Which part of the text each letter appears with; white space with what stands before it.
export function turnsOf(block: Block, text: string, by: Stagger['by']): { turns: number[]; count: number } {
  const letters = Array.from(new Intl.Segmenter().segment(text), part => part.segment)
  let count = 0, before = true
  const turns = letters.map((letter, i) => {
    const white = /^\s+$/.test(letter)
    const starts = by === 'line' ? !i || block.letters[i]!.line !== block.letters[i - 1]!.line : !white && (by === 'letter' || before)
    if (starts) count++
    before = white
    return Math.max(0, count - 1)
  })
  return { turns, count: Math.max(1, count) }
}

export interface DrawnText { layers: Layer[]; ready: boolean }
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
  return done(Array.from({ length: count }, (_, turn) => {
    const { x, y, opacity } = staggered(stagger, turn, count)
    return opacity ? drawLetters(node, block, letter => turns[letter] === turn).map(layer => ({ ...layer, matrix: [1, 0, 0, 1, x, y] as [number, number, number, number, number, number], opacity })) : []
  }).flat())
}
