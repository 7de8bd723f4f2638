// Copies fonts out of their packages into the served folder, licences included.
import { cpSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'

const here = dirname(fileURLToPath(import.meta.url))
const packages = join(here, '../node_modules')
const pretendard = 'pretendard/dist/web/variable'
const files = [
  ['pretendard/dist/LICENSE.txt', 'studio-fonts/pretendard/LICENSE.txt'],
  [`${pretendard}/woff2-dynamic-subset`, 'studio-fonts/pretendard/woff2-dynamic-subset'],
  ['@fontsource-variable/jetbrains-mono/LICENSE', 'studio-fonts/jetbrains-mono/LICENSE'],
  ['@fontsource-variable/jetbrains-mono/files/jetbrains-mono-latin-wght-normal.woff2', 'studio-fonts/jetbrains-mono/jetbrains-mono-latin-wght-normal.woff2'],
]

for (const [from, to] of files) {
  const target = join(here, 'static', to)
  if (existsSync(target)) continue
  mkdirSync(dirname(target), { recursive: true })
  cpSync(join(packages, from), target, { recursive: true })
}
// Text must never show in another font first.
const sheet = readFileSync(join(packages, pretendard, 'pretendardvariable-dynamic-subset.css'), 'utf8')
writeFileSync(join(here, 'static/studio-fonts/pretendard/pretendardvariable-dynamic-subset.css'), sheet.replaceAll('font-display: swap', 'font-display: block'))
