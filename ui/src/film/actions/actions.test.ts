import { expect, test } from 'vitest'
import source from './actions.ts?raw'
import keySource from './keyactions.ts?raw'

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

// Nobody reads a list of shortcuts first.
test('every action has a button or stands in a menu', () => {
  const panels = import.meta.glob<string>('/src/stage/**/*.svelte', { query: '?raw', import: 'default', eager: true })
  const [made, menus] = source.split('} satisfies Record<string, EditorAction>') as [string, string]
  const seen = [...Object.values(panels), menus].join('\n')
  const ids = [...`${made}${keySource}`.matchAll(/^ {2}(\w+): (?:\{|tool\(|align\(|nudge\()/gm)].map(match => match[1]!)
  expect(ids.length).toBeGreaterThan(70)
  const shown = (id: string) =>
    seen.includes(`'${id}'`) || seen.includes(`id="${id}"`) || seen.includes(`data-action="${id}"`)
  expect(ids.filter(id => !shown(id))).toEqual(['redo_too']) // has another shortcut for the same
})
