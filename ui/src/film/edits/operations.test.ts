// Every operation of the program must have a place on a page. The list comes from the program itself.
import { expect, test } from 'vitest'
import types from '../../native/commands?raw'

const sources = import.meta.glob<string>(
  ['/src/{film,stage}/**/*.{ts,svelte}', '!/src/film/agents/**', '!/**/*.test.ts'],
  {
    query: '?raw',
    import: 'default',
    eager: true,
  },
)

test('every operation can be reached by hand', () => {
  const [, edits] = /interface Edits \{\n(.*?)\n\}/s.exec(types)!
  const names = [...edits!.matchAll(/^  (\w+):/gm)].map(match => match[1]!)
  expect(names).toContain('set_layer')
  const pages = Object.values(sources).join()
  expect(names.filter(name => !pages.includes(`'${name}'`))).toEqual([])
})
