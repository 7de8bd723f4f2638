// Copies fonts from their packages into the served folder, with their licences, and builds other files that pages load.
import { buildSync } from 'esbuild'
import { createHash } from 'node:crypto'
import { cpSync, existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { fileOf, tablesOf, unpackWoff2 } from './fonts/tables.mjs'
import { makeWebFonts, webFonts } from './fonts/web.mjs'

const here = dirname(fileURLToPath(import.meta.url))
const packages = join(here, '../node_modules')
const pretendard = 'pretendard/dist/web/variable'

// ---- For the pages themselves

const studio = join(here, 'static/studio-fonts')
for (const [from, to] of [
  ['pretendard/dist/LICENSE.txt', 'pretendard/LICENSE.txt'],
  [`${pretendard}/woff2-dynamic-subset`, 'pretendard/woff2-dynamic-subset'],
  ['@fontsource-variable/jetbrains-mono/LICENSE', 'jetbrains-mono/LICENSE'],
  [
    '@fontsource-variable/jetbrains-mono/files/jetbrains-mono-latin-wght-normal.woff2',
    'jetbrains-mono/jetbrains-mono-latin-wght-normal.woff2',
  ],
])
  cpSync(join(packages, from), join(studio, to), { recursive: true })
// Text must never appear in another font first.
const sheet = readFileSync(join(packages, pretendard, 'pretendardvariable-dynamic-subset.css'), 'utf8')
writeFileSync(
  join(studio, 'pretendard/pretendardvariable-dynamic-subset.css'),
  sheet.replaceAll('font-display: swap', 'font-display: block'),
)

// The script in a sandboxed frame must be a single text, because the frame can't load anything. One draws components,
// the other the timeline.
for (const [from, to] of [
  ['html.ts', 'html.js'],
  ['player/index.ts', 'stage.js'],
])
  buildSync({
    entryPoints: [join(here, 'src/frames', from)],
    outfile: join(here, 'static/stage', to),
    bundle: true,
    minify: true,
    charset: 'utf8',
    format: 'iife',
    target: 'safari17',
    logLevel: 'error',
  })

// Drawings that users can insert into the markup of components and modules.
const drawings = join(packages, 'lucide-static')
cpSync(join(drawings, 'icon-nodes.json'), join(here, 'static/stage/lucide.json'))
cpSync(join(drawings, 'LICENSE'), join(here, 'static/stage/lucide-license.txt'))

const versionOf = name => JSON.parse(readFileSync(join(packages, name, 'package.json'), 'utf8')).version
// Slow steps only run again if their sources have changed.
function renew(folder, sources, make) {
  const told = join(folder, 'SOURCES.txt')
  if (existsSync(told) && readFileSync(told, 'utf8') === sources) return
  rmSync(folder, { recursive: true, force: true })
  mkdirSync(folder, { recursive: true })
  make()
  writeFileSync(told, sources)
}

// ---- For designs, films, brands and components

const sourcesOf = webFonts.map(
  ({ file, family, from }) => `${file}: ${family}, npm package ${from} ${versionOf(from)}\n`,
)
const web = join(here, 'static/google-fonts')
renew(web, sourcesOf.join(''), () => makeWebFonts(web))

// ---- For designs: complete fonts, uncompressed

const design = join(here, 'static/design-fonts')
const fonts = [
  ['Inter-3.19-roman.ttf', 'inter-ui', 'Inter (web)/Inter-roman.var.woff2'],
  ['Inter-3.19-italic.ttf', 'inter-ui', 'Inter (web)/Inter-italic.var.woff2'],
  ['PretendardVariable.ttf', 'pretendard', 'dist/public/variable/PretendardVariable.ttf'],
  ['Noto-COLRv1.ttf', '@fontsource/noto-color-emoji', 'files/noto-color-emoji-emoji-400-normal.woff'],
]
const licences = [
  ['Inter-LICENSE.txt', 'inter-ui', 'LICENSE.txt'],
  ['Pretendard-LICENSE.txt', 'pretendard', 'dist/LICENSE.txt'],
  ['Noto-LICENSE.txt', '@fontsource/noto-color-emoji', 'LICENSE'],
]
const sources = fonts
  .map(([font, name, file]) => `${font}: ${file} of the npm package ${name} ${versionOf(name)}\n`)
  .join('')
renew(design, sources, () => {
  for (const [licence, name, file] of licences) cpSync(join(packages, name, file), join(design, licence))
  const sums = fonts.map(([font, name, file]) => {
    const path = join(design, font)
    unpack(join(packages, name, file), path)
    return `${createHash('sha256').update(readFileSync(path)).digest('hex')}  ${font}\n`
  })
  writeFileSync(join(design, 'SHA256SUMS'), sums.join(''))
})

function unpack(from, to) {
  if (from.endsWith('.ttf')) return cpSync(from, to)
  const file = readFileSync(from)
  if (from.endsWith('.woff2')) return writeFileSync(to, unpackWoff2(file))
  // Emoji fonts contain every glyph twice. The page uses the COLR table, so the other is removed.
  const tables = tablesOf(file)
  tables.delete('SVG ')
  writeFileSync(to, fileOf(tables))
}
