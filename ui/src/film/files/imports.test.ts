import { expect, test, vi } from 'vitest'

const asked = vi.hoisted(() => ({
  filters: [] as { extensions: string[] }[],
  offered: [] as number[],
  revisions: [] as number[],
}))
vi.mock('../../native/native', () => ({
  call: async () => ({ asset: { path: 'assets/a.png' }, revision: asked.revisions.shift() }),
  on: () => () => {},
  upload: () => {},
  shell: async (name: string, { filters, index }: { filters: typeof asked.filters; index: number }) => {
    if (name === 'offer_file') asked.offered.push(index)
    else asked.filters = filters
    return []
  },
}))
const { imports, kindOf, nameOfCopy } = await import('./imports.svelte')
const { film } = await import('../film.svelte')
const { floating } = await import('../../kit/floating/floating.svelte')

test('what may be chosen is what films made of layers take', async () => {
  await imports.choose()
  expect(asked.filters[0]!.extensions).toEqual(expect.arrayContaining(['png', 'avi', 'opus', 'ttc']))
  for (const name of ['svg', 'wma', 'mts']) expect(asked.filters[0]!.extensions).not.toContain(name)
  expect(['a.PNG', 'a.b.opus', 'a.svg'].map(kindOf)).toEqual(['image', 'audio', undefined])
})

test.each([
  ['바다 2.png', '바다 2.png'],
  ['왜? "그날": 밤\t1.mp4', '왜_ _그날__ 밤_1.mp4'],
  ['.hidden.png', '_hidden.png'],
  ['con.png', '_con.png'],
  ['concert.png', 'concert.png'],
])('the copy of %s', (name, copy) => expect(nameOfCopy(name)).toBe(copy))

// The program uses the same numbers for them.
test('what is dropped while files come in is not taken for them', async () => {
  vi.spyOn(film, 'turn').mockImplementation(send => send(0))
  await Promise.all([imports.bring(['1.png', '2.png']), imports.bring(['3.png'])])
  expect(asked.offered).toEqual([0, 0]) // "1.png" and "3.png"
  expect(floating.toasts.map(({ text }) => text.slice(0, 6))).toEqual(['2.png:'])
  expect(imports.under).toEqual([])
})

test('files that come in one after another are one step, and what is done meanwhile stays before it', async () => {
  const made: [string, number][] = []
  vi.spyOn(film, 'turn').mockImplementation(send => send(7))
  vi.spyOn(film, 'change').mockImplementation(async (label, commands) => {
    made.push([label, commands.length])
    return { revision: 9, label, changes: [], path: null, dirty: true }
  })
  asked.revisions = [1, 2, 5, 6, 7] // something else led to 3 and 4
  await imports.bring(['1.png', '2.png', '3.png', '4.png', '5.png'])
  expect(made).toEqual([['3개 가져오기', 3]])
})
