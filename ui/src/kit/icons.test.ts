import { expect, test } from 'vitest'
import { icons } from './icons'

// An icon that is missing from the list would appear as an empty square.
test('every icon that a page names is there', () => {
  const sources = import.meta.glob<string>('../**/*.{svelte,ts}', { query: '?raw', import: 'default', eager: true })
  const named = Object.values(sources).flatMap(text =>
    [...text.matchAll(/(?:<Icon name=|icon(?:=|: ))["']([a-z0-9-]+)["']/g)].map(match => match[1]!),
  )
  expect(named.length).toBeGreaterThan(5)
  expect([...new Set(named)].filter(name => !icons[name])).toEqual([])
})
