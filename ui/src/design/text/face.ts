// Reads a face of a font file: its measures, and the outlines and coloured layers of its glyphs. All lengths are shares
// of an em.
import type * as Shaper from 'harfbuzzjs'
import { type Matrix, multiply } from '../../kit/picture/geometry'
import { hexOf } from '../picture/colors'
import { draw, newPath, type Outline, polygon, mapOutline } from '../picture/path'
import { hb } from './shaper'

export interface Metrics {
  ascent: number
  descent: number
  lineGap: number
  capHeight: number
  xHeight: number // the last two are 0 if the font doesn't define them
  underline: { position: number; thickness: number }
  strikeout: { position: number; thickness: number }
  smallCaps: boolean
  version: string
}

interface Stop {
  offset: number
  color: string
  foreground: boolean
} // "foreground" stands for the text's own colour
interface Gradient {
  kind: 'linear' | 'radial' | 'angular'
  stops: Stop[]
  matrix: Matrix
} // maps the gradient's own space to the glyph's
// A coloured glyph consists of outlines, each with its own paint. One without a paint has the colour of the text.
export interface GlyphPaint {
  path: Outline
  color?: string
  gradient?: Gradient
}

function readMetrics(face: Shaper.Face): Metrics {
  const em = face.upem
  const table = (tag: string) => {
    const bytes = face.referenceTable(tag)
    const view = bytes && new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
    return (at: number, missing: number) => (view && view.byteLength >= at + 2 ? view.getInt16(at) / em : missing)
  }
  const [hhea, post, os2] = [table('hhea'), table('post'), table('OS/2')]
  const thick = (value: number) => (value > 0 ? value : 0.05)
  const strike = thick(os2(26, 0))
  return {
    ascent: hhea(4, 0.8),
    descent: -hhea(6, -0.2),
    lineGap: Math.max(0, hhea(8, 0)),
    xHeight: os2(0, 0) * em >= 2 ? os2(86, 0) : 0,
    capHeight: os2(0, 0) * em >= 2 ? os2(88, 0) : 0,
    underline: { position: post(8, -0.1), thickness: thick(post(10, 0)) },
    strikeout: { position: os2(28, 0.25 - strike / 2) + strike / 2, thickness: strike },
    smallCaps: face.getTableFeatureTags('GSUB').includes('smcp'),
    version: face.getName(5, 'en'),
  }
}

export interface Face {
  hb: Shaper.Face
  metrics: Metrics
  colors: boolean
  axes: Record<string, { min: number; max: number }>
}
export function openFace(bytes: ArrayBuffer | Uint8Array, index = 0): Face {
  const face = new hb.Face(new hb.Blob(bytes), index)
  return {
    hb: face,
    metrics: readMetrics(face),
    colors: face.hasColorPaint() || face.hasColorLayers() || face.hasColorPng(),
    axes: face.getAxisInfos(),
  }
}

const hex = ({ red, green, blue, alpha }: Shaper.Color) => hexOf([red, green, blue, alpha].map(value => value / 255))

// All glyphs share one pen, because the shaper never frees a table of drawing functions.
let drawn = newPath(),
  em = 1
let pen: Shaper.DrawFuncs | undefined
function makePen() {
  const pen = new hb.DrawFuncs()
  const add =
    (verb: string) =>
    (...values: unknown[]) =>
      draw(drawn, verb, ...(values.slice(0, -2) as number[]).map((value, i) => (i % 2 ? -value : value) / em))
  pen.setMoveToFunc(add('M'))
  pen.setLineToFunc(add('L'))
  pen.setQuadraticToFunc(add('Q'))
  pen.setCubicToFunc(add('C'))
  pen.setClosePathFunc(add('Z'))
  return pen
}

// A face with fixed values for its axes. Y points downwards.
export class Font {
  readonly hb: Shaper.Font
  private outlines = new Map<number, Outline>()
  private paints = new Map<number, GlyphPaint[] | null>()

  constructor(
    readonly face: Face,
    variations: Readonly<Record<string, number>> = {},
    readonly bolder = false,
    readonly slanted = false,
  ) {
    this.hb = new hb.Font(face.hb)
    this.hb.setVariations(Object.entries(variations).map(([tag, value]) => new hb.Variation(tag, value)))
  }

  outline(glyph: number): Outline {
    let path = this.outlines.get(glyph)
    if (path) return path
    drawn = newPath()
    em = this.face.hb.upem
    this.hb.drawGlyph(glyph, (pen ??= makePen()))
    this.outlines.set(glyph, (path = drawn))
    return path
  }

  // Returns null for a glyph without colours of its own.
  colored(glyph: number): GlyphPaint[] | null {
    if (!this.face.colors) return null
    let paints = this.paints.get(glyph)
    if (paints === undefined) this.paints.set(glyph, (paints = new Painter(this).paint(glyph)))
    return paints
  }
}

const stopsOf = (line: Shaper.ColorLine): Stop[] =>
  line.colorStops
    .map(({ offset, color, isForeground }) => ({ offset, color: hex(color), foreground: isForeground }))
    .sort((a, b) => a.offset - b.offset)
const [over, inside] = [3, 5] // how a group is blended with what lies below
const within = (value: number) => Math.min(1, Math.max(0, value))

// A font describes its painting with a stack of positions and clips: each paint fills what the last clip leaves.
class Painter {
  places: Matrix[] = [[1, 0, 0, 1, 0, 0]]
  clips: { path: Outline; place: Matrix }[] = []
  groups: GlyphPaint[][] = [[]]
  constructor(private font: Font) {}

  paint(glyph: number): GlyphPaint[] | null {
    painter = this
    return this.font.hb.paintGlyphOrFail(glyph, (brush ??= makeBrush())) && this.groups[0]!.length
      ? this.groups[0]!
      : null
  }
  // Groups that aren't simply drawn on top are shading, as on flags, and are left out. A group clipped by what lies
  // below gives its paint to that.
  closeGroup(mode: number) {
    const above = this.groups.pop()!,
      below = this.groups.at(-1)!
    if (mode === over) below.push(...above)
    else if (mode === inside && above.length)
      below.splice(0, below.length, ...below.map(({ path }) => ({ ...above.at(-1)!, path })))
  }
  get place() {
    return this.places.at(-1)!
  }
  clipTo(path: Outline) {
    this.clips.push({ path, place: this.place })
  }
  clipToGlyph(glyph: number) {
    this.clipTo(this.font.outline(glyph))
  }
  clipToBox(...edges: [number, number, number, number]) {
    const [x0, y0, x1, y1] = edges.map((value, i) => (i % 2 ? -value : value) / this.font.face.hb.upem) as typeof edges
    const path = newPath()
    polygon(path, [x0, y0, x1, y0, x1, y1, x0, y1])
    this.clipTo(path)
  }
  // Outlines are in ems with y downwards, but positions are in the font's units with y upwards.
  fill(paint: Omit<GlyphPaint, 'path'>) {
    const clip = this.clips.at(-1)
    if (!clip) return
    const [a, b, c, d, e, f] = clip.place,
      em = this.font.face.hb.upem
    this.groups.at(-1)!.push({ path: mapOutline(clip.path, [a, -b, -c, d, e / em, -f / em]), ...paint })
  }
  gradient(kind: Gradient['kind'], stops: Stop[], own: Matrix) {
    const em = this.font.face.hb.upem
    this.fill({ gradient: { kind, stops, matrix: multiply([1 / em, 0, 0, -1 / em, 0, 0], multiply(this.place, own)) } })
  }
}

let painter: Painter
let brush: Shaper.PaintFuncs | undefined
function makeBrush() {
  const brush = new hb.PaintFuncs()
  brush.setPushTransformFunc((...values) => {
    painter.places.push(multiply(painter.place, values.slice(0, 6) as Matrix))
  })
  brush.setPopTransformFunc(() => {
    painter.places.pop()
  })
  brush.setPushClipGlyphFunc(glyph => painter.clipToGlyph(glyph))
  brush.setPushClipRectangleFunc((x0, y0, x1, y1) => painter.clipToBox(x0, y0, x1, y1))
  brush.setPopClipFunc(() => {
    painter.clips.pop()
  })
  brush.setPushGroupFunc(() => {
    painter.groups.push([])
  })
  brush.setPopGroupFunc(mode => painter.closeGroup(mode))
  brush.setColorFunc((foreground, color) => painter.fill(foreground ? {} : { color: hex(color) }))
  // The colours change at right angles to the line from point 0 to point 2.
  brush.setLinearGradientFunc((line, x0, y0, x1, y1, x2, y2) => {
    const stops = stopsOf(line),
      from = stops[0]?.offset ?? 0,
      length = (stops.at(-1)?.offset ?? 1) - from || 1
    const [px, py] = [x2 - x0, y2 - y0]
    const along = ((x1 - x0) * px + (y1 - y0) * py) / (px * px + py * py || 1)
    const [vx, vy] = [x1 - x0 - along * px, y1 - y0 - along * py]
    painter.gradient(
      'linear',
      stops.map(stop => ({ ...stop, offset: within((stop.offset - from) / length) })),
      [vx * length, vy * length, -vy, vx, x0 + vx * from, y0 + vy * from],
    )
  })
  // Of the two circles, the larger is the edge, and the colours begin at the smaller.
  brush.setRadialGradientFunc((line, x0, y0, r0, x1, y1, r1) => {
    const grows = r1 >= r0
    const [x, y, radius, inner] = grows ? [x1, y1, r1 || 1, r0] : [x0, y0, r0, r1]
    const share = (offset: number) => within((inner + (radius - inner) * (grows ? offset : 1 - offset)) / radius)
    const stops = stopsOf(line).map(stop => ({ ...stop, offset: share(stop.offset) }))
    painter.gradient('radial', grows ? stops : stops.reverse(), [2 * radius, 0, 0, 2 * radius, x - radius, y - radius])
  })
  brush.setSweepGradientFunc((line, x, y, start, end) => {
    const turn = 2 * Math.PI
    painter.gradient(
      'angular',
      stopsOf(line).map(stop => ({ ...stop, offset: within((start + stop.offset * (end - start)) / turn) })),
      [2, 0, 0, 2, x - 1, y - 1],
    )
  })
  return brush
}
