// Joins the pieces of a font into one. Each piece has some of its letters, and all vary along the same axes. Everything
// that isn't about single glyphs, such as names, heights and kerning, comes from the first piece.
import { Blob, Face, Font } from 'harfbuzzjs'
import { fileOf, numbers, padded, tablesOf } from './tables.mjs'

const shared_tables = 'GDEF GPOS GSUB MVAR OS/2 STAT avar fvar gasp head hhea maxp prep'.split(' ')

export function joinFont(files, family) {
  const pieces = files.map(readPiece)
  const glyphs = [],
    letters = new Map(),
    peaks = []
  for (const piece of pieces) {
    // Every piece starts with the glyph for missing letters.
    const before = Math.max(0, glyphs.length - 1)
    const number = glyph => glyph && glyph + before
    const places = piece.peaks.map(peak => {
      const at = peaks.findIndex(other => other.equals(peak))
      return at < 0 ? peaks.push(peak) - 1 : at
    })
    for (const glyph of piece.glyphs.slice(before && 1)) {
      renumberParts(glyph.outline, number)
      renumberPeaks(glyph.changes, places, piece.peak_size)
      glyphs.push(glyph)
    }
    for (const [letter, glyph] of piece.letters) if (!letters.has(letter)) letters.set(letter, number(glyph))
  }

  const [first] = pieces
  const tables = new Map(
    shared_tables.flatMap(tag => (first.tables.has(tag) ? [[tag, Buffer.from(first.tables.get(tag))]] : [])),
  )
  const [head, hhea, maxp] = ['head', 'hhea', 'maxp'].map(tag => tables.get(tag))
  const greatest = (tag, at) => Math.max(...pieces.map(({ tables }) => tables.get(tag).readUInt16BE(at)))
  head.writeInt16BE(1, 50) // use 32 bits for each offset in `loca`
  hhea.writeUInt16BE(greatest('hhea', 10), 10)
  hhea.writeUInt16BE(glyphs.length, 34)
  for (let at = 6; at < 32; at += 2) maxp.writeUInt16BE(greatest('maxp', at), at)
  maxp.writeUInt16BE(glyphs.length, 4)

  const outlines = oneBehindOther(glyphs.map(({ outline }) => outline))
  tables.set('glyf', outlines.bytes).set('loca', outlines.places)
  tables.set('hmtx', Buffer.concat(glyphs.map(({ width }) => width)))
  tables.set('gvar', writeChanges(glyphs, peaks, first.peak_size))
  tables.set('cmap', writeLetters(letters))
  tables.set('name', writeNames(first.face, family))
  tables.set('post', Buffer.concat([numbers(4, 0x30000), first.tables.get('post').subarray(4, 32)]))
  return fileOf(tables)
}

function readPiece(file) {
  const tables = tablesOf(file)
  const [glyf, gvar, head, hhea, hmtx, loca, maxp] = 'glyf gvar head hhea hmtx loca maxp'
    .split(' ')
    .map(tag => tables.get(tag))
  const part = (table, places, long, glyph) =>
    Buffer.from(
      table.subarray(
        ...[glyph, glyph + 1].map(i => (long ? places.readUInt32BE(i * 4) : places.readUInt16BE(i * 2) * 2)),
      ),
    )
  const last = hhea.readUInt16BE(34) - 1 // later glyphs have the same width, and only store their left side
  const width = glyph => {
    const side = glyph <= last ? glyph * 4 + 2 : last * 4 + 4 + (glyph - last - 1) * 2
    return numbers(2, hmtx.readUInt16BE(Math.min(glyph, last) * 4), hmtx.readUInt16BE(side))
  }
  const changes = gvar.subarray(gvar.readUInt32BE(16))
  const glyphs = Array.from({ length: maxp.readUInt16BE(4) }, (_, glyph) => ({
    outline: part(glyf, loca, head.readInt16BE(50), glyph),
    changes: part(changes, gvar.subarray(20), gvar.readUInt16BE(14) & 1, glyph),
    width: width(glyph),
  }))
  const peak_size = gvar.readUInt16BE(4) * 2
  const peaks = Array.from({ length: gvar.readUInt16BE(6) }, (_, i) =>
    gvar.subarray(gvar.readUInt32BE(8) + i * peak_size).subarray(0, peak_size),
  )
  const face = new Face(new Blob(file)),
    font = new Font(face)
  const letters = [...face.collectUnicodes()].map(letter => [letter, font.nominalGlyph(letter)])
  return { tables, face, glyphs, peaks, peak_size, letters }
}

// Composite glyphs refer to their parts by number.
function renumberParts(outline, number) {
  if (!outline.length || outline.readInt16BE() >= 0) return
  for (let at = 10, flags = 0x20; flags & 0x20;) {
    flags = outline.readUInt16BE(at)
    outline.writeUInt16BE(number(outline.readUInt16BE(at + 2)), at + 2)
    at += 4 + (flags & 1 ? 4 : 2) + (flags & 8 ? 2 : flags & 0x40 ? 4 : flags & 0x80 ? 8 : 0)
  }
}
// Updates how a glyph changes towards peaks on the axes. A peak is either its own or one from a shared list.
function renumberPeaks(changes, places, size) {
  if (!changes.length) return
  for (let count = changes.readUInt16BE() & 0xfff, at = 4; count; --count) {
    const peak = changes.readUInt16BE(at + 2)
    if (!(peak & 0x8000)) changes.writeUInt16BE((peak & 0xf000) | places[peak & 0xfff], at + 2)
    at += 4 + (peak & 0x8000 ? size : 0) + (peak & 0x4000 ? size * 2 : 0)
  }
}

function oneBehindOther(parts) {
  const bytes = parts.map(padded)
  let end = 0
  return { places: numbers(4, 0, ...bytes.map(part => (end += part.length))), bytes: Buffer.concat(bytes) }
}

function writeChanges(glyphs, peaks, peak_size) {
  const { places, bytes } = oneBehindOther(glyphs.map(({ changes }) => changes))
  const begin = 20 + places.length
  return Buffer.concat([
    numbers(2, 1, 0, peak_size / 2, peaks.length),
    numbers(4, begin),
    numbers(2, glyphs.length, 1),
    numbers(4, begin + peaks.length * peak_size),
    places,
    ...peaks,
    bytes,
  ])
}

function writeLetters(letters) {
  const runs = []
  for (const [letter, glyph] of [...letters].sort(([a], [b]) => a - b)) {
    const run = runs.at(-1)
    if (run?.[1] + 1 === letter && run[2] + letter - run[0] === glyph) run[1] = letter
    else runs.push([letter, letter, glyph])
  }
  return Buffer.concat([
    numbers(2, 0, 1, 3, 10),
    numbers(4, 12),
    numbers(2, 12, 0),
    numbers(4, 16 + runs.length * 12, 0, runs.length, ...runs.flat()),
  ])
}

// Pieces are named after the thinnest weight or the smallest size.
function writeNames(face, family) {
  const own = { 1: family, 2: 'Regular', 4: family, 6: `${family.replaceAll(' ', '')}-Regular`, 16: '', 17: '' }
  const names = face.listNames().flatMap(({ nameId, language }) => {
    const text = own[nameId] ?? face.getName(nameId, language)
    return text && language === 'en' ? [[nameId, Buffer.from(text, 'utf16le').swap16()]] : []
  })
  let at = 0
  const rows = names.map(([id, text]) => numbers(2, 3, 1, 0x409, id, text.length, (at += text.length) - text.length))
  const texts = names.map(([, text]) => text)
  return Buffer.concat([numbers(2, 0, names.length, 6 + names.length * 12), ...rows, ...texts])
}
