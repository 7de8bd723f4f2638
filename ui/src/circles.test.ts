import { expect, test } from 'vitest'

const sources = import.meta.glob<string>(['./**/*.{ts,svelte}', '!./**/*.test.ts'], {
  query: '?raw',
  import: 'default',
  eager: true,
})

// Returns the files that a file imports.
function importsOf(file: string): string[] {
  const folder = new URL(file, 'file:///')
  const all = [...sources[file]!.matchAll(/^\s*(?:import|export|\}) [^'\n]*'(\.[^']+)'/gm)].flatMap(([, path]) => {
    const found = `.${decodeURI(new URL(path!, folder).pathname)}`
    return ['', '.ts', '.svelte', '/index.ts'].map(end => found + end).find(name => name in sources) ?? []
  })
  return all.filter(other => other !== file) // components may contain themselves
}

test('no files import one another in a circle', () => {
  const left = new Map(Object.keys(sources).map(file => [file, importsOf(file)]))
  expect([...left.values()].flat().length).toBeGreaterThan(1000)
  // What imports nothing that is left isn't in a circle, and neither is what nothing left imports.
  for (let before = 0; before !== left.size;) {
    before = left.size
    for (const [file, others] of left) if (!others.some(other => left.has(other))) left.delete(file)
    const wanted = new Set([...left.values()].flat())
    for (const file of left.keys()) if (!wanted.has(file)) left.delete(file)
  }
  expect([...left.keys()]).toEqual([])
})
