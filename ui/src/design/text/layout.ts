// Lays out a text in its box, line by line, as films do.
import { filledIn, type RangeStyle, type Text, text_style, type TextStyle } from '../document/schema'
import type { Font, Metrics } from './face'
import { type Fonts, fonts as all_fonts, type Wish } from './fonts'
import { type ShapedLetter, type Look, type Shaped, shapeParagraph, visualOrder } from './shape'

const overrun = 0.5 // px by which a line may be too long
const level_indent = 1.5 // in multiples of the letter size
const small_capital = 0.7

export interface Letter {
  left: number
  right: number
  top: number
  bottom: number
  baseline: number
  line: number
}
export interface Line {
  first: number
  end: number
  top: number
  bottom: number
  baseline: number
  left: number
  width: number
} // letters
export interface PlacedGlyph {
  font: Font
  id: number
  x: number
  y: number
  size: number
  span: number
  letter: number
}
export interface Band {
  left: number
  right: number
  top: number
  bottom: number
  span: number
  letter: number
  through: boolean
}
export interface Block {
  w: number
  h: number
  lines: Line[]
  letters: Letter[] // as users count them
  glyphs: PlacedGlyph[]
  bands: Band[] // lines under and through the letters
  colors: (string | undefined)[] // for each span; spans without a colour use the text's fills
  clip: boolean // whether the text is cut off at its box
  ready: boolean // false while a font is loading
}

interface Span {
  style: Required<TextStyle>
  color?: string
  wish: Wish
  look: Look
  small: Look
  metrics: SpanMetrics
  face: Metrics
}
interface SpanMetrics {
  lineHeight: number
  ascent: number
  descent: number
  capHeight: number
}

const unknown: Metrics = {
  ascent: 0.8,
  descent: 0.2,
  lineGap: 0,
  capHeight: 0,
  xHeight: 0,
  underline: { position: -0.1, thickness: 0.05 },
  strikeout: { position: 0.25, thickness: 0.05 },
  smallCaps: false,
  version: '',
}

// This release of the font declares 1.16 and 0.288, but design tools use the measures of its web version.
const lineMetrics = (family: string, face: Metrics) =>
  family === 'Noto Sans KR' && face.version.startsWith('Version 2.004-H2;')
    ? { ascent: 1, descent: 0.2, lineGap: 0 }
    : face

function measureSpan(style: Required<TextStyle>, face: Metrics): SpanMetrics {
  const size = style['font.size'],
    { ascent, descent, lineGap } = lineMetrics(style['font.family'], face)
  const unit = style['text.line_height_unit']
  const lineHeight =
    unit === 'auto'
      ? Math.floor((ascent + descent + lineGap) * size + 0.5)
      : unit === 'px'
        ? style['text.line_height_px']
        : size * style['text.line_height']
  return {
    lineHeight,
    ascent: ascent * size,
    descent: descent * size,
    capHeight: (face.capHeight > 0 ? face.capHeight : 0.7 * ascent) * size,
  }
}

function spanOf(fonts: Fonts, own: TextStyle, range?: RangeStyle): Span {
  const { 'fill.color': color, ...more } = range ?? {}
  const style = filledIn({ ...own, ...more }, text_style) as Required<TextStyle>
  const wish: Wish = {
    family: style['font.family'],
    face: style['font.face'],
    weight: style['font.weight'],
    italic: style['font.italic'],
    spaced: style['text.letter_spacing'] !== 0,
    smallCaps: false,
  }
  const face = fonts.metrics(wish) ?? unknown
  if (style['text.case'] === 'small_caps' && face.smallCaps) wish.smallCaps = true
  const look = fonts.look(wish)
  return {
    style,
    color,
    wish,
    look,
    small: { ...look, key: `${look.key} small` },
    metrics: measureSpan(style, face),
    face,
  }
}

const segmenter = new Intl.Segmenter()
const simple = /^[\x20-\x7e\n\uac00-\ud7a3]*$/ // no two of these characters ever form one letter
export const lettersOf = (text: string) =>
  simple.test(text) ? text.split('') : Array.from(segmenter.segment(text), part => part.segment)

const blank = /^[\t \xa0\u1680\u2000-\u200a\u202f\u205f\u3000]+$/
const hard_break = /^[\v\f\x85\u2028]$/
const paragraph_end = /^(\r\n|[\n\r\u2029])$/

// Letters that share their glyphs. Nearly always there is only one.
interface Unit {
  first: number
  end: number
  width: number
  spacing: number
  span: number
  level: number
  white: boolean
  hard: boolean
  mayStart: boolean
}
interface Paragraph {
  first: number
  end: number // letters
  span: number // the span of the first letter
  units: Unit[]
  shaped: Shaped | null
  scales: number[]
  start: number
  firstIndent: number
  marker: string
  ordered: boolean
}
interface Row extends SpanMetrics {
  paragraph: Paragraph
  first: number
  end: number
  counted: number // indices of units; `counted` leaves out white space at the end
  x: number
  width: number
  top: number
  baseline: number
  forced: boolean
  closes: boolean
  mark?: Mark
}
interface Mark {
  letters: ShapedLetter[]
  width: number
  span: number
}

const letterNumber = (number: number): string =>
  number > 0 ? letterNumber(Math.floor((number - 1) / 26)) + String.fromCharCode(97 + ((number - 1) % 26)) : ''
const roman = [
  [1000, 'm'],
  [900, 'cm'],
  [500, 'd'],
  [400, 'cd'],
  [100, 'c'],
  [90, 'xc'],
  [50, 'l'],
  [40, 'xl'],
  [10, 'x'],
  [9, 'ix'],
  [5, 'v'],
  [4, 'iv'],
  [1, 'i'],
] as const
function romanNumber(number: number): string {
  let text = ''
  for (const [value, digits] of roman) for (; number >= value; number -= value) text += digits
  return text
}
export const itemNumber = (number: number, level: number) =>
  `${level === 2 || level === 5 ? letterNumber(number) : level === 3 ? romanNumber(number) : number}.`

class Setter {
  private spans: Span[]
  private spanOf: Uint16Array
  private letters: string[]
  private paragraphs: Paragraph[] = []
  private rows: Row[] = []
  private style: Required<TextStyle>
  private ready = true
  private out: Block

  constructor(
    private node: Text,
    fonts: Fonts,
    private apart: boolean,
  ) {
    const { text = '', style = {}, ranges = [] } = node
    this.letters = lettersOf(text)
    this.spans = [spanOf(fonts, style), ...ranges.map(range => spanOf(fonts, style, range.style))]
    this.style = this.spans[0]!.style
    this.spanOf = new Uint16Array(this.letters.length + 1)
    ranges.forEach((range, i) => this.spanOf.fill(i + 1, range.start, Math.min(range.end, this.letters.length)))
    this.out = {
      w: node.w ?? 100,
      h: node.h ?? 100,
      lines: [],
      letters: new Array(this.letters.length),
      glyphs: [],
      bands: [],
      colors: this.spans.map(span => span.color),
      clip: false,
      ready: true,
    }
  }

  set(): Block {
    this.findParagraphs()
    const width = this.style['text.box'] === 'auto' ? Infinity : (this.node.w ?? 100)
    for (const paragraph of this.paragraphs) {
      this.shape(paragraph)
      this.breakLines(paragraph, width)
    }
    this.cutLines(width)
    this.placeRows()
    this.placeOthers()
    this.out.clip = this.style['text.box'] === 'fixed' && this.style['text.overflow'] === 'clip'
    this.out.ready = this.ready
    return this.out
  }

  private findParagraphs() {
    let first = 0
    const counters = [0, 0, 0, 0, 0, 0]
    const add = (end: number) => {
      const span = this.spanOf[Math.min(first, Math.max(0, this.letters.length - 1))]!
      const { style } = this.spans[span]!
      const list = style['list.type']
      const paragraph: Paragraph = {
        first,
        end,
        span,
        units: [],
        shaped: null,
        scales: [],
        start: 0,
        firstIndent: 0,
        marker: '',
        ordered: list === 'ordered',
      }
      let level = Math.min(style['paragraph.level'], 5)
      if (list === 'none') {
        counters.fill(0)
        paragraph.firstIndent = style['paragraph.indent']
      } else {
        level = Math.max(level, 1)
        counters.fill(0, level + 1)
        counters[level] = paragraph.ordered ? counters[level]! + 1 : 0
        paragraph.marker = paragraph.ordered ? itemNumber(counters[level]!, level) : '•'
      }
      paragraph.start = level_indent * style['font.size'] * level
      this.paragraphs.push(paragraph)
    }
    this.letters.forEach((letter, i) => {
      if (!paragraph_end.test(letter)) return
      add(i)
      first = i + 1
    })
    add(this.letters.length)
  }

  // Returns a letter as it is drawn, and whether it is a small capital.
  private shown(letter: string, { style, wish }: Span): [string, boolean] {
    if (letter === '\t') return [' ', false]
    const letters = style['text.case']
    if (letters === 'upper') return [letter.toLocaleUpperCase('en'), false]
    if (letters === 'lower') return [letter.toLocaleLowerCase('en'), false]
    if (letters === 'small_caps' && !wish.smallCaps && letter !== letter.toLocaleUpperCase('en'))
      return [letter.toLocaleUpperCase('en'), true]
    return [letter, false]
  }

  private shape(paragraph: Paragraph) {
    const { first, end } = paragraph
    if (first === end) return
    const letters: string[] = [],
      looks: Look[] = []
    for (let i = first; i < end; i++) {
      const span = this.spans[this.spanOf[i]!]!
      const [letter, small] = this.shown(this.letters[i]!, span)
      letters.push(letter)
      looks.push(small ? span.small : span.look)
      paragraph.scales.push(span.style['font.size'] * (small ? small_capital : 1))
    }
    const shaped = (paragraph.shaped = shapeParagraph(letters, looks, this.style['text.direction'], this.apart))
    for (let i = 0; i < shaped.letters.length;) {
      const unit = this.unitAt(paragraph, shaped, i)
      paragraph.units.push(unit)
      i = unit.end
    }
  }

  private unitAt(paragraph: Paragraph, { letters }: Shaped, first: number): Unit {
    let end = first + 1
    while (end < letters.length && letters[end]!.continues) end++
    const head = letters[first]!,
      span = this.spanOf[paragraph.first + first]!
    const text = this.letters[paragraph.first + first]!
    const spacing = this.spans[span]!.style['text.letter_spacing']
    const unit: Unit = {
      first,
      end,
      width: 0,
      spacing,
      span,
      level: head.level,
      white: true,
      hard: end === first + 1 && hard_break.test(text),
      mayStart: head.mayStartLine,
    }
    for (let i = first; i < end; i++) unit.white &&= blank.test(this.letters[paragraph.first + i]!)
    if (unit.hard) return { ...unit, spacing: 0 }
    if (!head.glyphs.length) this.ready &&= !head.advance // its width is only an estimate
    unit.width = head.advance * paragraph.scales[first]! + (head.advance || head.glyphs.length ? spacing : 0)
    if (text === '\t') unit.width = 4 * (unit.width - spacing) + spacing
    return unit
  }

  private measureRow(row: Row) {
    const { units, span } = row.paragraph
    const used = row.first < row.end ? new Set(units.slice(row.first, row.end).map(unit => unit.span)) : [span]
    row.lineHeight = row.ascent = row.descent = row.capHeight = 0
    for (const span of used) this.growRow(row, span)
    row.counted = row.end
    while (row.counted > row.first && (units[row.counted - 1]!.white || units[row.counted - 1]!.hard)) row.counted--
    row.width = 0
    for (let i = row.first; i < row.counted; i++) row.width += units[i]!.width
    if (row.counted > row.first) row.width -= units[row.counted - 1]!.spacing
  }
  private growRow(row: Row, span: number) {
    const { metrics } = this.spans[span]!
    for (const part of ['lineHeight', 'ascent', 'descent', 'capHeight'] as const)
      row[part] = Math.max(row[part], metrics[part])
  }

  private breakLines(paragraph: Paragraph, width: number) {
    const { units } = paragraph
    const start = this.rows.length
    const add = (first: number, end: number) => {
      const row: Row = {
        paragraph,
        first,
        end,
        counted: end,
        x: paragraph.start + (this.rows.length === start ? paragraph.firstIndent : 0),
        width: 0,
        top: 0,
        baseline: 0,
        forced: end > first && units[end - 1]!.hard,
        closes: false,
        lineHeight: 0,
        ascent: 0,
        descent: 0,
        capHeight: 0,
      }
      this.measureRow(row)
      this.rows.push(row)
    }
    for (let first = 0; first < units.length;) {
      const limit = width - paragraph.start - (this.rows.length === start ? paragraph.firstIndent : 0) + overrun
      let sum = 0,
        end = first,
        chance = first
      for (; end < units.length; end++) {
        const unit = units[end]!
        sum += unit.width
        if (end > first && unit.mayStart) chance = end
        if (unit.hard) {
          end++
          break
        }
        if (end > first && !unit.white && sum - unit.spacing > limit) {
          if (chance > first) end = chance
          break
        }
      }
      add(first, end)
      first = end
    }
    if (!units.length || units.at(-1)!.hard) add(units.length, units.length)
    this.rows.at(-1)!.closes = true
  }

  private gapAfter(row: Row): number {
    const next = this.paragraphs[this.paragraphs.indexOf(row.paragraph) + 1]
    if (!row.closes || !next) return 0
    const { style } = this.spans[row.paragraph.span]!
    return row.paragraph.marker && next.marker ? style['list.spacing'] : style['paragraph.space_after']
  }

  // The first line is always shown.
  private cutLines(width: number) {
    const overflow = this.style['text.overflow']
    if (overflow !== 'hidden' && overflow !== 'ellipsis') return
    const limit = this.style['text.box'] === 'fixed' ? (this.node.h ?? 100) + 0.01 : Infinity
    const most = this.style['text.max_lines'] || Infinity
    let height = this.rows[0]!.lineHeight,
      seen = 1
    for (; seen < this.rows.length && seen < most; seen++) {
      height += this.gapAfter(this.rows[seen - 1]!) + this.rows[seen]!.lineHeight
      if (height > limit) break
    }
    if (seen === this.rows.length) return
    this.rows.length = seen
    if (overflow === 'ellipsis') this.truncate(this.rows.at(-1)!, width)
  }

  private markOf(text: string, span: number): Mark {
    const { look, style } = this.spans[span]!
    const shape = (mark: string) =>
      shapeParagraph(
        [...mark],
        [...mark].map(() => look),
        'ltr',
      ).letters
    let letters = shape(text)
    if (text === '…' && letters[0]!.missing) letters = shape('...')
    return {
      letters,
      span,
      width: letters.reduce(
        (sum, letter) =>
          sum + letter.advance * style['font.size'] + (letter.glyphs.length ? style['text.letter_spacing'] : 0),
        0,
      ),
    }
  }

  private truncate(row: Row, room: number) {
    const { units, span: own } = row.paragraph
    const span = row.end > row.first ? units[row.end - 1]!.span : own
    const mark = this.markOf('…', span)
    const last = mark.letters.at(-1)!.glyphs.at(-1)
    // The visible part of the ellipsis may be narrower than its advance.
    const ink = last
      ? Math.max(0, ...last.font.outline(last.id).points.filter((_, i) => !(i % 2))) *
          this.spans[span]!.style['font.size'] +
        mark.width -
        mark.letters.at(-1)!.advance * this.spans[span]!.style['font.size'] -
        this.spans[span]!.style['text.letter_spacing']
      : mark.width
    let width = 0,
      end = row.first
    while (end < row.end && !units[end]!.hard) {
      // White space is kept or removed together with what comes before it.
      let next = end + 1,
        more = units[end]!.width
      for (; next < row.end && units[next]!.white; next++) more += units[next]!.width
      if (room - row.x + 1e-6 < ink + width + more) break
      width += more
      end = next
    }
    row.end = end
    this.measureRow(row)
    if (end === row.first) row.lineHeight = row.ascent = row.descent = row.capHeight = 0
    this.growRow(row, span)
    Object.assign(row, { counted: end, width: width + mark.width, forced: false, mark })
  }

  private placeRows() {
    const { style, node, out, rows } = this
    let y = 0
    rows.forEach((row, i) => {
      row.top = y
      row.baseline = y + Math.floor(row.ascent + (row.lineHeight - row.ascent - row.descent) / 2 + 0.5)
      y += row.lineHeight + (i < rows.length - 1 ? this.gapAfter(row) : 0)
    })
    const [first, last] = [rows[0]!, rows.at(-1)!]
    const trims = style['text.trim'] === 'cap'
    const top = trims ? Math.max(0, first.baseline - first.top - first.capHeight) : 0
    const bottom = trims ? Math.max(0, last.top + last.lineHeight - last.baseline) : 0
    const height = Math.max(0, y - top - bottom)
    const fixed = style['text.box'] === 'fixed'
    out.h = fixed ? (node.h ?? 100) : height
    const share = { top: 0, middle: 0.5, bottom: 1 }[style['text.vertical_align']]
    const offset = (fixed ? (out.h - height) * share : 0) - top
    if (style['text.box'] === 'auto')
      out.w = Math.max(0, Math.ceil(Math.max(...rows.map(row => row.x + row.width)) - 0.0001))
    rows.forEach((row, i) => {
      row.top += offset
      row.baseline += offset
      this.placeRow(row, i)
    })
  }

  // Returns how much each white space in a justified line is widened.
  private growth(row: Row, room: number): number {
    if (this.style['text.align'] !== 'justify' || row.closes || row.forced || row.mark) return 0
    const spaces = row.paragraph.units.slice(row.first, row.counted).filter(unit => unit.white).length
    const growth = spaces ? Math.max(0, (room - row.width) / spaces) : 0
    row.width += growth * spaces
    return growth
  }

  private placeRow(row: Row, index: number) {
    const { paragraph } = row
    const room = this.out.w - row.x,
      growth = this.growth(row, room)
    const left = row.x + { left: 0, justify: 0, center: 0.5, right: 1 }[this.style['text.align']] * (room - row.width)
    this.out.lines.push({
      first: paragraph.first + (paragraph.units[row.first]?.first ?? paragraph.end - paragraph.first),
      end: paragraph.first + (paragraph.units[row.end - 1]?.end ?? 0),
      top: row.top,
      bottom: row.top + row.lineHeight,
      baseline: row.baseline,
      left,
      width: row.width,
    })
    const base = paragraph.shaped?.rightToLeft ? 1 : 0
    const units = paragraph.units.slice(row.first, row.end),
      counted = row.counted - row.first
    let pen = left + (base && row.mark ? row.mark.width : 0)
    if (base) for (const unit of units.slice(counted)) pen -= unit.width
    let contentEnd = pen
    for (const i of visualOrder(units.map((unit, i) => (i < counted ? unit.level : base)))) {
      const unit = units[i]!
      const advance =
        unit.width +
        (unit.white && i + 1 < counted ? growth : 0) -
        (i + 1 === counted && !row.mark && !unit.level ? unit.spacing : 0)
      this.placeUnit(row, index, unit, pen, advance, i < counted)
      pen += advance
      if (i < counted) contentEnd = pen
    }
    if (row.mark)
      this.placeMark(
        row,
        row.mark,
        base ? left : contentEnd,
        Math.max(0, paragraph.first + (units.at(-1)?.first ?? 0)),
        true,
      )
    if (!paragraph.marker || this.rows[index - 1]?.paragraph === paragraph) return
    const mark = this.markOf(paragraph.marker, paragraph.span),
      size = this.spans[paragraph.span]!.style['font.size']
    this.placeMark(
      row,
      mark,
      paragraph.ordered ? paragraph.start - size / 3 - mark.width : paragraph.start - 0.75 * size - mark.width / 2,
      paragraph.first,
      false,
    )
  }

  private placeUnit(row: Row, line: number, unit: Unit, pen: number, advance: number, counted: boolean) {
    const { shaped, first, scales } = row.paragraph
    const count = unit.end - unit.first
    for (let i = unit.first; i < unit.end; i++) {
      const { glyphs } = shaped!.letters[i]!,
        size = scales[i]!
      for (const { font, id, x, y } of glyphs)
        this.out.glyphs.push({
          font,
          id,
          size,
          span: unit.span,
          letter: first + i,
          x: pen + x * size,
          y: row.baseline + y * size,
        })
      // Letters that share a glyph divide its width.
      const place = unit.level & 1 ? unit.end - 1 - i : i - unit.first
      this.out.letters[first + i] = {
        left: pen + (advance * place) / count,
        right: pen + (advance * (place + 1)) / count,
        top: row.top,
        bottom: row.top + row.lineHeight,
        baseline: row.baseline,
        line,
      }
    }
    if (counted) this.decorate(row, unit.span, pen, pen + advance, first + unit.first)
  }

  private placeMark(row: Row, mark: Mark, pen: number, letter: number, decorated: boolean) {
    const { 'font.size': size, 'text.letter_spacing': spacing } = this.spans[mark.span]!.style
    if (decorated) this.decorate(row, mark.span, pen, pen + mark.width, letter)
    for (const { glyphs, advance } of mark.letters) {
      for (const { font, id, x, y } of glyphs)
        this.out.glyphs.push({ font, id, size, span: mark.span, letter, x: pen + x * size, y: row.baseline + y * size })
      pen += advance * size + spacing
    }
  }

  private decorate(row: Row, span: number, left: number, right: number, letter: number) {
    const { style, face } = this.spans[span]!
    const kind = style['text.decoration'],
      size = style['font.size']
    if (kind === 'none') return
    const { position, thickness } = kind === 'underline' ? face.underline : face.strikeout
    const middle = row.baseline - size * position + size * thickness
    const band: Band = {
      left,
      right,
      top: middle - (size * thickness) / 2,
      bottom: middle + (size * thickness) / 2,
      span,
      letter,
      through: kind !== 'underline',
    }
    const last = this.out.bands.at(-1)
    if (!this.apart && last && last.span === span && last.top === band.top && Math.abs(last.right - left) < 0.5)
      last.right = right
    else this.out.bands.push(band)
  }

  // Places line breaks, and letters that were cut off, at the end of their paragraph.
  private placeOthers() {
    const { lines, letters } = this.out
    let line = 0
    for (let i = 0; i < letters.length; i++) {
      while (line + 1 < lines.length && lines[line + 1]!.first <= i) line++
      if (letters[i]) continue
      const { left, width, top, bottom, baseline } = lines[line]!
      letters[i] = { left: left + width, right: left + width, top, bottom, baseline, line }
    }
  }
}

// With `apart`, letters are animated separately, so they never share glyphs.
export const layOut = (
  node: Text,
  { fonts = all_fonts, apart = false }: { fonts?: Fonts; apart?: boolean } = {},
): Block => new Setter(node, fonts, apart).set()

// Returns the size that a text needs, for boxes that fit their text, or null while its font is loading.
export function measure(node: Text, fonts = all_fonts): { w: number; h: number } | null {
  const { w, h, ready } = layOut(node, { fonts })
  return ready ? { w, h } : null
}
