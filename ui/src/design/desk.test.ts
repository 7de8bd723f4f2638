import { expect, test, vi } from 'vitest'
import { nodeOf, parentOf } from './document/tree'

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
vi.stubGlobal('navigator', {})
vi.stubGlobal('devicePixelRatio', 1)
const { desk } = await import('./desk.svelte')
const { copy, paste } = await import('./copy')
const { clock } = await import('./clock.svelte')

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
  desk.change('', [{ op: 'set', ids: desk.selection, props: { rotation: 60 } }])
  expect(desk.copyStep).toEqual([0, 50])
  desk.select([...desk.selection])
  expect(desk.copyStep).toEqual([0, 0])
})

test('after an undo, parts are selected as their group again, and a copy as its original', () => {
  desk.create()
  const shape = { op: 'add' as const, node: { kind: 'shape' as const, w: 20, h: 20 } }
  const ids = desk.add('', [shape, shape])!.created
  const [group] = desk.add('', [{ op: 'group', ids }])!.created as [string]
  desk.change('', [{ op: 'ungroup', ids: [group] }])
  desk.select(ids)
  desk.undo()
  expect(desk.selection).toEqual([group])
  desk.add('', [{ op: 'duplicate', ids: [group] }])
  desk.undo()
  expect(desk.selection).toEqual([group])
})

test('what is pasted comes back into its frame, into another one, and frames beside those that are there', () => {
  desk.create()
  const frame = (x: number) => ({ op: 'add' as const, node: { kind: 'frame' as const, x, w: 100, h: 100 } })
  const [first, second] = desk.add('', [frame(0), frame(200)])!.created as [string, string]
  desk.add('', [{ op: 'add', parent: second, node: { kind: 'shape', x: 10, w: 20, h: 20 } }])
  copy()
  const pastedInto = (...selection: string[]) => {
    desk.select(selection)
    paste()
    const [id] = desk.selection as [string]
    expect(nodeOf(desk.design, id)).toMatchObject({ x: 10 })
    return parentOf(desk.design, id)?.id
  }
  expect([pastedInto(), pastedInto(first)]).toEqual([second, first])

  desk.select([first])
  copy()
  paste()
  expect(desk.nodes[0]!.x).toBe(372)
})

test('what is pasted into a frame can be seen there', () => {
  desk.create()
  const [panel, over, far] = desk.add('', [
    { op: 'add', node: { kind: 'frame', x: 300, y: 100, w: 100, h: 60 } },
    { op: 'add', node: { kind: 'shape', x: 310, y: 120, w: 20, h: 20 } },
    { op: 'add', node: { kind: 'shape', x: 900, y: 30, w: 20, h: 20 } },
  ])!.created as [string, string, string]
  const placeIn = (frame: string, shape: string) => {
    desk.select([shape])
    copy()
    desk.select([frame])
    paste()
    const { x, y } = nodeOf(desk.design, desk.selection[0]!)!
    return [x, y]
  }
  expect([placeIn(panel, over), placeIn(panel, far)]).toEqual([
    [10, 20],
    [40, 20],
  ])
})

test('a pattern comes along into a design that lacks what it repeats', () => {
  desk.create()
  const add = (fills: readonly object[], id?: string) =>
    desk.add('', [{ op: 'add', node: { kind: 'shape', w: 20, h: 20, fills, ...(id && { id }) } as never }])
  add([], 'flake')
  add([{ kind: 'pattern', node: 'flake' }])
  copy()
  paste()
  expect(desk.design.nodes).toHaveLength(3)
  desk.create()
  paste()
  expect(desk.design.nodes).toMatchObject([{ id: 'flake', hidden: true }, { fills: [{ node: 'flake' }] }])
  expect(desk.selection).toEqual([desk.design.nodes![1]!.id])
})

test('the time stays with the frame that was selected last, until another design is opened', () => {
  const frame = { op: 'add' as const, node: { kind: 'frame' as const, w: 20, h: 20 } }
  desk.create()
  const [first, second] = desk.add('', [frame, frame])!.created as [string, string]
  desk.select([])
  expect(clock.frame?.id).toBe(first)
  for (const ids of [[second], []]) {
    desk.select(ids)
    expect(clock.frame?.id).toBe(second)
  }
  desk.create(structuredClone(desk.design))
  expect(clock.frame?.id).toBe(first)
})
