import { expect, test } from 'vitest'
import source from './actions.ts?raw'

test('no two actions share a shortcut', () => {
  const keys = [
    ...source.matchAll(
      /(?:keys: |, )'((?:Ctrl\+|Shift\+|Alt\+)*(?:[A-Z\d,.[\]+←→−]|F\d|Space|Home|End|Esc|Delete))'(?=[,) ])/g,
    ),
  ].map(match => match[1])
  expect(keys.length).toBeGreaterThan(30)
  expect(keys.filter((key, index) => keys.indexOf(key) !== index)).toEqual([])
})
