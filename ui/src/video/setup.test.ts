import { expect, test } from 'vitest'
import types from '../native/commands?raw'
import page from './Setup.svelte?raw'

test('the page has a field for each setting of the program', () => {
  const [, members] = /interface VideoSettings \{\n(.*?)\n\}/s.exec(types)!
  const names = [...members!.matchAll(/^  (\w+):/gm)].map(match => match[1]!)
  expect(names).toContain('model')
  expect(names.filter(name => !page.includes(`settings.${name}`))).toEqual([])
})
