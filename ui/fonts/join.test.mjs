import { readdirSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { Blob, Face, Font, Variation } from 'harfbuzzjs'
import { expect, test } from 'vitest'
import { joinFont } from './join.mjs'
import { packWoff2, unpackWoff2 } from './tables.mjs'

// Roboto's pieces use shared peaks as well as their own, and have composite letters.
test('each letter of a joined font is drawn as in its piece', () => {
  const folder = fileURLToPath(new URL('../../node_modules/@fontsource-variable/roboto/files/', import.meta.url))
  const pieces = readdirSync(folder)
    .filter(file => file.endsWith('-wght-normal.woff2'))
    .map(file => unpackWoff2(readFileSync(folder + file)))
  const joined = new Face(new Blob(unpackWoff2(packWoff2(joinFont(pieces, 'Roboto')))))
  const drawn = (face, letter, weight) => {
    const font = new Font(face)
    font.setVariations([new Variation('wght', weight)])
    const glyph = font.nominalGlyph(letter)
    return [font.glyphHAdvance(glyph), font.glyphToPath(glyph)]
  }
  const seen = new Set()
  for (const face of pieces.map(piece => new Face(new Blob(piece))))
    for (const letter of [...face.collectUnicodes()]) {
      if (seen.has(letter)) continue // the letter comes from the first piece that has it
      seen.add(letter)
      for (const weight of [100, 900]) expect(drawn(joined, letter, weight)).toEqual(drawn(face, letter, weight))
    }
  expect(new Set([...joined.collectUnicodes()])).toEqual(seen)
  expect(joined.getName(1, 'en')).toBe('Roboto')
})
