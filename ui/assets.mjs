// Copies fonts out of their packages into the served folder, licences included.
import { buildSync } from 'esbuild'
import { cpSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { inflateSync } from 'node:zlib'

const here = dirname(fileURLToPath(import.meta.url))
const packages = join(here, '../node_modules')
const pretendard = 'pretendard/dist/web/variable'
const files = [
  ['pretendard/dist/LICENSE.txt', 'studio-fonts/pretendard/LICENSE.txt'],
  [`${pretendard}/woff2-dynamic-subset`, 'studio-fonts/pretendard/woff2-dynamic-subset'],
  ['@fontsource-variable/jetbrains-mono/LICENSE', 'studio-fonts/jetbrains-mono/LICENSE'],
  ['@fontsource-variable/jetbrains-mono/files/jetbrains-mono-latin-wght-normal.woff2', 'studio-fonts/jetbrains-mono/jetbrains-mono-latin-wght-normal.woff2'],
  ['pretendard/dist/public/variable/PretendardVariable.ttf', 'design-fonts/PretendardVariable.ttf'],
  ['pretendard/dist/LICENSE.txt', 'design-fonts/Pretendard-LICENSE.txt'],
  ['inter-font/Inter-VariableFont_slnt,wght.ttf', 'design-fonts/Inter-3.19-roman.ttf'],
  ['inter-font/OFL.txt', 'design-fonts/Inter-LICENSE.txt'],
  ['@fontsource/noto-color-emoji/LICENSE', 'design-fonts/Noto-LICENSE.txt'],
]

for (const [from, to] of files) {
  const target = join(here, 'static', to)
  if (existsSync(target)) continue
  mkdirSync(dirname(target), { recursive: true })
  cpSync(join(packages, from), target, { recursive: true })
}
// The script within a component's frame is one text: the frame can load nothing.
buildSync({
  entryPoints: [join(here, 'src/frames/html.ts')], outfile: join(here, 'static/stage/html.js'),
  bundle: true, minify: true, charset: 'utf8', format: 'iife', target: 'safari17', logLevel: 'error',
})
// Text must never show in another font first.
const sheet = readFileSync(join(packages, pretendard, 'pretendardvariable-dynamic-subset.css'), 'utf8')
writeFileSync(join(here, 'static/studio-fonts/pretendard/pretendardvariable-dynamic-subset.css'), sheet.replaceAll('font-display: swap', 'font-display: block'))

// Emoji come with every glyph twice; the page draws those of the COLR table.
const emoji = join(here, 'static/design-fonts/Noto-COLRv1.ttf')
if (!existsSync(emoji)) writeFileSync(emoji, unpackFont(readFileSync(join(packages, '@fontsource/noto-color-emoji/files/noto-color-emoji-emoji-400-normal.woff')), 'SVG '))

function unpackFont(packed, without) {
  const entries = Array.from({ length: packed.readUInt16BE(12) }, (_, i) => packed.subarray(44 + i * 20, 64 + i * 20)).filter(entry => entry.toString('latin1', 0, 4) !== without)
  const head = Buffer.alloc(12 + entries.length * 16)
  const power = 2 ** Math.floor(Math.log2(entries.length))
  head.writeUInt32BE(packed.readUInt32BE(4), 0)
  ;[entries.length, power * 16, Math.log2(power), (entries.length - power) * 16].forEach((value, i) => head.writeUInt16BE(value, 4 + i * 2))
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
