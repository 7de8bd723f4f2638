import { expect, test } from 'vitest'
import source from './actions.ts?raw'

const panels: Record<string, string> = import.meta.glob('../**/*.svelte', {
  query: '?raw',
  import: 'default',
  eager: true,
})
const [, list = '', menus = ''] = source.split(/export const actions = \{|satisfies Record<string, Action>/)
const rows = list.split(/\n {2}(?=\w+: )/).slice(1)

test('each shortcut is told by a button or a menu, and none means two things', () => {
  const keyed = rows.filter(row => /keys: '|tool\(/.test(row)).map(row => row.split(':')[0]!)
  expect(keyed.length).toBeGreaterThan(40)
  const buttons = Object.values(panels).flatMap(panel => panel.match(/.*(<Act |menuItem|actions\.|as id).*/g) ?? [])
  const shown = buttons.join() + menus
  expect(keyed.filter(id => !new RegExp(`(id="|'|actions\\.)${id}\\b`).test(shown))).toEqual([])
  const keys = rows.flatMap(row => row.match(/keys: '([^']+)'/)?.[1] ?? row.match(/'([A-Z])'[,)]/)?.[1] ?? [])
  expect(keys.filter((key, at) => keys.indexOf(key) !== at)).toEqual([])
})
