import { expect, test, vi } from 'vitest'

const disk = vi.hoisted(() => ({ files: new Map<string, string>(), written: Promise.resolve() }))
vi.mock('../native/native', () => ({ call: async () => [], on: () => () => {}, upload: async () => {} }))
vi.mock('./thumbnail', () => ({ keepThumbnail: async () => {} }))
vi.mock('./files', () => ({
  files: {
    read: async (name: string) => ({ text: disk.files.get(name)!, hash: name }),
    write: async (name: string, text: string) => {
      await disk.written
      disk.files.set(name, text)
      return { hash: name }
    },
  },
}))
vi.stubGlobal('localStorage', { getItem: () => null, setItem: () => {}, removeItem: () => {} })
const { desk } = await import('./desk.svelte')

test('a design that is opened while another is being saved keeps its own file', async () => {
  for (const name of ['one', 'two']) {
    desk.create()
    await desk.save(name)
  }
  let done = () => {}
  disk.written = new Promise(written => (done = written))
  const saved = desk.save()
  await desk.open('one')
  done()
  await saved
  expect(desk.file).toBe('one')
})

test('a copy that was moved is copied with the same step', () => {
  desk.create()
  const shapes = [0, 30].map(x => ({ op: 'add' as const, node: { kind: 'shape' as const, x, w: 20, h: 20 } }))
  const ids = desk.add('', shapes)!.created.toReversed()
  desk.add('', [{ op: 'duplicate', ids, by: [0, 40] }])
  expect(desk.copyStep).toEqual([0, 40])
  desk.change('', [{ op: 'set', ids: [desk.selection[0]!], props: { y: 50 } }])
  desk.change('', [{ op: 'set', ids: [desk.selection[1]!], props: { y: 50 } }])
  expect(desk.copyStep).toEqual([0, 50])
  desk.select([...desk.selection])
  expect(desk.copyStep).toEqual([0, 0])
})
