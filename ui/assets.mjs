// Copies fonts out of their packages into the served folder, licences included.
import { buildSync } from 'esbuild'
import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { cpSync, existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { inflateSync } from 'node:zlib'

const here = dirname(fileURLToPath(import.meta.url))
const packages = join(here, '../node_modules')
const pretendard = 'pretendard/dist/web/variable'

// ---- Of the pages themselves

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
// Text must never show in another font first.
const sheet = readFileSync(join(packages, pretendard, 'pretendardvariable-dynamic-subset.css'), 'utf8')
writeFileSync(
  join(studio, 'pretendard/pretendardvariable-dynamic-subset.css'),
  sheet.replaceAll('font-display: swap', 'font-display: block'),
)

// The script within a sandboxed frame is one text: the frame can load nothing. One draws components, one the timeline.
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

// Drawings that people put into the markup of components and modules.
const drawings = join(packages, 'lucide-static')
cpSync(join(drawings, 'icon-nodes.json'), join(here, 'static/stage/lucide.json'))
cpSync(join(drawings, 'LICENSE'), join(here, 'static/stage/lucide-license.txt'))

const versionOf = name => JSON.parse(readFileSync(join(packages, name, 'package.json'), 'utf8')).version
// What takes its time is made again only when it comes from something else than before.
function renew(folder, sources, make) {
  const told = join(folder, 'SOURCES.txt')
  if (existsSync(told) && readFileSync(told, 'utf8') === sources) return
  rmSync(folder, { recursive: true, force: true })
  mkdirSync(folder, { recursive: true })
  make()
  writeFileSync(told, sources)
}

// ---- Of cut films and components, in pieces: a frame gets those that hold its letters

const web = join(here, 'static/google-fonts')
const families = Object.entries(JSON.parse(readFileSync(join(here, 'src/frames/web-fonts.json'), 'utf8'))).map(
  ([family, weights]) => {
    const folder = family.toLowerCase().replaceAll(' ', '-')
    // One file has all weights where none are named.
    const name = `${weights.length ? '@fontsource' : '@fontsource-variable'}/${folder}`
    return { family, folder, name, sheets: weights.length ? weights : ['index'] }
  },
)
renew(
  web,
  families.map(({ family, name, sheets }) => `${family}: ${name} ${versionOf(name)} ${sheets}\n`).join(''),
  () => {
    for (const { family, folder, name, sheets } of families) {
      const [from, to] = [join(packages, name), join(web, folder)]
      const sheet = sheets
        .map(sheet => readFileSync(join(from, `${sheet}.css`), 'utf8'))
        .join('\n')
        .replaceAll(`${family} Variable`, family)
        .replace(/, url\([^)]*\.woff\) format\('woff'\)/g, '')
      for (const [, piece] of sheet.matchAll(/url\(([^)]+)\)/g)) cpSync(join(from, piece), join(to, piece))
      cpSync(join(from, 'LICENSE'), join(to, 'LICENSE'))
      writeFileSync(join(to, 'index.css'), sheet)
    }
  },
)

// ---- Of designs, whole and unpacked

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
  // Emoji come with every glyph twice; the page draws those of the COLR table.
  if (from.endsWith('.woff')) return writeFileSync(to, unpackFont(readFileSync(from), 'SVG '))
  const packed = to.replace('.ttf', '.woff2') // it is unpacked beside itself
  cpSync(from, packed)
  execFileSync('woff2_decompress', [packed])
  rmSync(packed)
}

function unpackFont(packed, without) {
  const entries = Array.from({ length: packed.readUInt16BE(12) }, (_, i) =>
    packed.subarray(44 + i * 20, 64 + i * 20),
  ).filter(entry => entry.toString('latin1', 0, 4) !== without)
  const head = Buffer.alloc(12 + entries.length * 16)
  const power = 2 ** Math.floor(Math.log2(entries.length))
  head.writeUInt32BE(packed.readUInt32BE(4), 0)
  ;[entries.length, power * 16, Math.log2(power), (entries.length - power) * 16].forEach((value, i) =>
    head.writeUInt16BE(value, 4 + i * 2),
  )
  const parts = [head]
  let end = head.length
  entries.forEach((entry, i) => {
    const [offset, size, full, sum] = [4, 8, 12, 16].map(at => entry.readUInt32BE(at))
    const stored = packed.subarray(offset, offset + size)
    entry.copy(head, 12 + i * 16, 0, 4)
    ;[sum, end, full].forEach((value, k) => head.writeUInt32BE(value, 16 + i * 16 + k * 4))
    parts.push(size < full ? inflateSync(stored) : stored, Buffer.alloc(-full & 3))
    end += full + (-full & 3)
  })
  return Buffer.concat(parts)
}
