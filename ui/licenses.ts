// Collects the licences of everything in the built pages in one file.
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Plugin } from 'vite'

const apart = ['three'] // in the sandboxed frame's script, which assets.mjs builds
const folderOf = (file: string) => /^\0?(.*\/node_modules\/(?:@[^/]+\/)?[^/]+)\//.exec(file)?.[1]

function licenseOf(folder: string): string {
  const { name, version, license } = JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'))
  const file = readdirSync(folder).find(file => /^(licen[cs]e|copying|ofl)/i.test(file))
  const dist = join(folder, 'dist/LICENSE.txt')
  const text = file ? readFileSync(join(folder, file), 'utf8') : existsSync(dist) ? readFileSync(dist, 'utf8') : license
  return `${name} ${version} (${license})\n\n${text.trim()}\n`
}

export const licenses = (): Plugin => ({
  name: 'licenses',
  apply: 'build',
  generateBundle() {
    const packages = join(import.meta.dirname, '../node_modules')
    const used = [...this.getModuleIds()].flatMap(file => folderOf(file) ?? [])
    const folders = new Set([...used, ...apart.map(name => join(packages, name))])
    const source = [...folders]
      .sort()
      .map(licenseOf)
      .join(`\n${'-'.repeat(80)}\n\n`)
    this.emitFile({ type: 'asset', fileName: 'licenses.txt', source })
  },
})
