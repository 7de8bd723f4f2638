// Makes web fonts for everything that users create: either a file for each weight or one with all weights.
import { cpSync, existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { cutFont } from './cut.mjs'
import { joinFont } from './join.mjs'
import { packWoff2, unpackWoff2 } from './tables.mjs'

const packages = fileURLToPath(new URL('../../node_modules', import.meta.url))
const shipped = JSON.parse(readFileSync(new URL('../src/kit/fonts/shipped.json', import.meta.url), 'utf8'))

export const webFonts = Object.entries(shipped).flatMap(([family, files]) =>
  files.map((weights, at) => {
    const name = family.toLowerCase().replaceAll(' ', '-')
    const [least, most] = [weights].flat()
    return {
      family,
      weights: most ? `${least} ${most}` : `${least}`,
      file: `${name.replaceAll('-', '')}-${least}`,
      from: `${most ? '@fontsource-variable' : '@expo-google-fonts'}/${name}`,
      read: most ? readPieces : readWhole,
      first: at === 0,
      last: at === files.length - 1,
    }
  }),
)

export function makeWebFonts(folder) {
  const rules = []
  for (const font of webFonts) {
    const from = join(packages, font.from),
      to = join(folder, font.file)
    const bytes = font.read(from, font)
    writeFileSync(`${to}.woff2`, packWoff2(bytes))
    if (font.family !== 'JetBrains Mono') rules.push(...rulesOf(font, bytes)) // the pages' own text already uses it
    const licences = [join(from, 'LICENSE_FONT'), join(from, 'LICENSE'), join(from, '../ibm-plex-mono/LICENSE_FONT')]
    cpSync(licences.find(existsSync), to.replace(/-\d+$/, '.txt'))
  }
  writeFileSync(join(folder, 'index.css'), rules.join('\n'))
}

function readWhole(from, { weights }) {
  const name = new RegExp(`_${weights}[A-Za-z]+\\.ttf$`) // italic ones have another "_"
  return readFileSync(
    join(
      from,
      readdirSync(from, { recursive: true }).find(file => name.test(file)),
    ),
  )
}

function readPieces(from, { family }) {
  const pieces = readdirSync(join(from, 'files')).filter(file => file.endsWith('-wght-normal.woff2'))
  const leads = piece => Number(piece.endsWith('-latin-wght-normal.woff2')) // it has most of the shared tables
  pieces.sort((a, b) => leads(b) - leads(a))
  return joinFont(
    pieces.map(piece => unpackWoff2(readFileSync(join(from, 'files', piece)))),
    family,
  )
}

// Returns the font rules for the pages themselves. Of most fonts they only show the name, whose letters are included in
// the style sheet.
function rulesOf({ family, weights, file, first, last }, bytes) {
  // Declares heavier weights too, because the letters would run together if the web view made them bolder itself.
  const rule = `font-family:"${family}";font-weight:${last ? `${parseInt(weights)} 1000` : weights}`
  const whole = `@font-face{${rule};src:url(${file}.woff2)}`
  if (!first) return [whole]
  const letters = [...new Set(family)].map(letter => `U+${letter.codePointAt(0).toString(16)}`)
  const name = cutFont(bytes, family).toString('base64')
  return [whole, `@font-face{${rule};src:url(data:font/ttf;base64,${name});unicode-range:${letters}}`]
}
