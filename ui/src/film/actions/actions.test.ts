import { expect, test } from 'vitest'
import source from './actions.ts?raw'

// Arrow keys have two meanings: they move the selection or go through time.
test('no two actions share a shortcut but the arrows', () => {
  const keys = [
    ...source.matchAll(
      /(?:keys: |, )'((?:Ctrl\+|Shift\+|Alt\+)*(?:[A-Z\d,.[\]+←→−]|F\d|Space|Home|End|Esc|Delete))'(?=[,) ])/g,
    ),
  ].map(match => match[1])
  expect(keys.length).toBeGreaterThan(30)
  expect(keys.filter((key, index) => !/[←→]/.test(key!) && keys.indexOf(key) !== index)).toEqual([])
})
