// Turns letters into glyphs. A paragraph is shaped as one endless line, and measured in shares of an em.
import bidiFactory from 'bidi-js'
import type * as Shaper from 'harfbuzzjs'
import { LineBreaker } from 'linebreak'
import type { Font } from './face'
import { hb } from './shaper'

const bidi = bidiFactory()
const max_known = 2000 // paragraphs

export interface Look {
  key: string // everything that decides which glyphs there are
  find: (letter: string) => Font | null // null if no loaded font has the letter
  spaced: boolean
  smallCaps: boolean
}
export interface Glyph {
  font: Font
  id: number
  x: number
  y: number
}
export interface ShapedLetter {
  advance: number
  glyphs: Glyph[]
  continues: boolean // it shares the glyphs of the letter before
  missing: boolean
  level: number
  mayStartLine: boolean
}
export interface Shaped {
  letters: ShapedLetter[]
  rightToLeft: boolean
}

const scripts = Object.entries({
  Latn: 'Latin',
  Hang: 'Hangul',
  Hani: 'Han',
  Hira: 'Hiragana',
  Kana: 'Katakana',
  Cyrl: 'Cyrillic',
  Grek: 'Greek',
  Arab: 'Arabic',
  Hebr: 'Hebrew',
  Deva: 'Devanagari',
  Thai: 'Thai',
}).map(([tag, name]) => [tag, new RegExp(`^\\p{Script=${name}}`, 'u')] as const)
const neutral = /^[\p{Script=Common}\p{Script=Inherited}]/u
const known_scripts = new Map<number, string>()
function scriptOf(letter: string): string {
  const code = letter.codePointAt(0)!
  let script = known_scripts.get(code)
  if (script === undefined)
    known_scripts.set(
      code,
      (script = neutral.test(letter) ? '' : (scripts.find(([, test]) => test.test(letter))?.[0] ?? 'Zyyy')),
    )
  return script
}

const turning =
  /[\u0590-\u08ff\u200f\u202b\u202e\u2067\ufb1d-\ufdff\ufe70-\ufefc]|[\u{10800}-\u{10fff}\u{1e800}-\u{1efff}]/u
const control = /[\0-\x1f\x7f-\x9f\u2028\u2029]/g // characters without width in any font

interface Item {
  look: Look
  font: Font | null
  level: number
  script: string
  begin: number
  end: number
}

function itemsOf(letters: readonly string[], looks: readonly Look[], levels: (i: number) => number): Item[] {
  const items: Item[] = []
  letters.forEach((letter, i) => {
    const last = items.at(-1),
      look = looks[i]!,
      level = levels(i),
      script = scriptOf(letter)
    const same = last && last.look === look && last.level === level
    const stays = same && letter === ' ' && !last.font?.face.colors // keeps the font of the word before it, as in films
    const font = stays ? last.font : look.find(letter)
    if (same && last.font === font && (!script || !last.script || last.script === script)) {
      last.end = i + 1
      last.script ||= script
    } else {
      items.push({ look, font, level, script: script || last?.script || '', begin: i, end: i + 1 })
    }
  })
  return items
}

let buffer: Shaper.Buffer | undefined
function shapeItem(
  text: string,
  starts: readonly number[],
  letterAt: Uint32Array,
  { look, font, level, script, begin, end }: Item,
  letters: ShapedLetter[],
  apart: boolean,
) {
  const widest = (i: number) =>
    /^[\u1100-\u11ff\u2e80-\ua4cf\uac00-\ud7ff\uf900-\ufaff\uff00-\uff60]/.test(text.slice(starts[i])) ? 1 : 0.5
  if (!font) {
    for (let i = begin; i < end; i++) letters[i]!.advance = widest(i)
    return
  }
  buffer ??= new hb.Buffer()
  buffer.clearContents()
  buffer.addText(text, starts[begin]!, starts[end]! - starts[begin]!)
  buffer.guessSegmentProperties()
  buffer.setDirection(level & 1 ? hb.Direction.RTL : hb.Direction.LTR)
  if (script && script !== 'Zyyy') buffer.setScript(script)
  buffer.setClusterLevel(hb.ClusterLevel.MONOTONE_CHARACTERS)
  const off = apart ? ['liga', 'clig', 'dlig', 'hlig', 'calt'] : look.spaced ? ['liga', 'clig'] : []
  hb.shape(font.hb, buffer, [
    ...off.map(tag => new hb.Feature(tag, 0)),
    ...(look.smallCaps ? [new hb.Feature('smcp', 1)] : []),
  ])
  const em = font.face.hb.upem
  for (const { codepoint, cluster, xAdvance = 0, xOffset = 0, yOffset = 0 } of buffer.getGlyphInfosAndPositions()) {
    const letter = letters[letterAt[cluster]!]!
    letter.glyphs.push({ font, id: codepoint, x: letter.advance + xOffset / em, y: -yOffset / em })
    letter.advance += xAdvance / em
    letter.missing ||= !codepoint
  }
  for (let i = begin + 1; i < end; i++) letters[i]!.continues = !letters[i]!.glyphs.length
}

const known = new Map<string, Shaped>()
export function forgetShapes() {
  known.clear()
}

// `letters` are as they are drawn, each with its look. With `apart`, every letter gets glyphs of its own.
export function shapeParagraph(
  letters: readonly string[],
  looks: readonly Look[],
  direction: 'auto' | 'ltr' | 'rtl',
  apart = false,
): Shaped {
  let key = `${direction} ${apart}`
  looks.forEach((look, i) => {
    if (look !== looks[i - 1]) key += `\0${i} ${look.key}`
  })
  key += `\0\0${letters.join('\0')}`
  const before = known.get(key)
  if (before) return before

  const plain = letters.join('')
  const text = plain.replace(control, '\u200b')
  const starts = [0]
  for (const letter of letters) starts.push(starts.at(-1)! + letter.length)
  const letterAt = new Uint32Array(text.length)
  letters.forEach((_, i) => letterAt.fill(i, starts[i]!, starts[i + 1]!))
  const order = direction === 'rtl' || turning.test(plain) ? bidi.getEmbeddingLevels(text, direction) : null
  const shaped: ShapedLetter[] = letters.map((_, i) => ({
    advance: 0,
    glyphs: [],
    continues: false,
    missing: false,
    level: order?.levels[starts[i]!] ?? 0,
    mayStartLine: false,
  }))

  const breaker = new LineBreaker(plain)
  for (let next = breaker.nextBreak(); next; next = breaker.nextBreak())
    if (!next.required && next.position < plain.length && starts[letterAt[next.position]!] === next.position)
      shaped[letterAt[next.position]!]!.mayStartLine = true

  const items = itemsOf(letters, looks, i => shaped[i]!.level)
  for (const item of items) shapeItem(text, starts, letterAt, item, shaped, apart)
  const result = { letters: shaped, rightToLeft: !!((order?.paragraphs[0]?.level ?? 0) & 1) }
  if (items.every(item => item.font)) {
    if (known.size >= max_known) known.delete(known.keys().next().value!)
    known.set(key, result)
  }
  return result
}

// Returns the order, from left to right, of runs with these levels.
export function visualOrder(levels: readonly number[]): number[] {
  const order = levels.map((_, i) => i)
  for (let level = Math.max(0, ...levels); level > 0; level--)
    for (let from = 0; from < order.length; from++) {
      let to = from
      while (to < order.length && levels[order[to]!]! >= level) to++
      if (to > from) order.splice(from, to - from, ...order.slice(from, to).reverse())
      from = to
    }
  return order
}
