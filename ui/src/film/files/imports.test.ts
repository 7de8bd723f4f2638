import { expect, test, vi } from 'vitest'
import program from '../../../../app/files/names.cpp?raw'

const asked = vi.hoisted(() => ({ filters: [] as { extensions: string[] }[] }))
vi.mock('../../native/native', () => ({
  call: () => {},
  on: () => () => {},
  upload: () => {},
  shell: async (_: string, { filters }: typeof asked) => ((asked.filters = filters), []),
}))
const { imports, kindOf } = await import('./imports.svelte')

test('what may be chosen is what the program takes', async () => {
  const formats = [...program.matchAll(/\{"(\w+)", AssetKind::(\w+)\}/g)].map(
    ([, name, kind]) => [name!, kind!.toLowerCase()] as const,
  )
  await imports.choose()
  expect(asked.filters[0]!.extensions.toSorted()).toEqual(formats.map(([name]) => name).toSorted())
  for (const [name, kind] of formats) expect(kindOf(`a.${name}`)).toBe(kind)
})
