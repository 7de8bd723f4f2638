import { beforeEach, expect, test, vi } from 'vitest'

// Imitates the program with a single layer, as far as this needs it.
const program = vi.hoisted(() => {
  const layer = (opacity: number) => ({
    id: 'a',
    name: 'a',
    kind: { type: 'shape' },
    range: { start: 0, end: 1 },
    locked: false,
    visible: true,
    blend: 'normal',
    props: { opacity },
  })
  const state = {
    revision: 0,
    opacity: [1],
    made: [] as number[],
    at: 0,
    asked: [] as string[],
    hear: (_: unknown) => {},
    stale: 0,
  }
  const header = () => ({
    revision: state.revision,
    path: null,
    dirty: state.at > 0,
    undo: state.at ? 'fade' : null,
    redo: state.at + 1 < state.opacity.length ? 'fade' : null,
  })
  const changed = (label: string, layers?: object[]) => {
    state.revision++
    const outcome = {
      revision: state.revision,
      label,
      changes: [{ op: 'updated', target: 'a', field: 'props' }],
      path: null,
      dirty: true,
    }
    state.hear({ ...outcome, layers })
    return outcome
  }
  const change = (opacity: number) => {
    state.made = [...state.made.slice(0, state.at), state.revision + 1]
    state.opacity = [...state.opacity.slice(0, ++state.at), opacity]
    return changed('fade', [layer(opacity)])
  }
  const tools: Record<string, (args: any) => unknown> = {
    stage_read: () => ({
      ...header(),
      document: {
        width: 1,
        height: 1,
        fps: { num: 30, den: 1 },
        artboards: [{ id: 'main', name: '', width: 1, height: 1, layers: [layer(state.opacity[state.at]!)] }],
      },
      history: { labels: state.made.map(() => 'fade'), made: state.made, index: state.at },
    }),
    stage_undo: () => (state.at--, changed('fade')),
    stage_try: ({ batches }) => ({ refusals: batches.map(() => ({ error: { code: 'unknown', message: 'unknown' } })) }),
  }
  const stale = { error: { code: 'stale_revision', message: '개정이 다릅니다' } }
  const call = async (_: string, { name, args }: { name: string; args: { base_revision?: number } }) => {
    state.asked.push(name)
    await Promise.resolve()
    if (args.base_revision !== undefined && (state.stale-- > 0 || args.base_revision !== state.revision)) throw stale
    return tools[name]!(args)
  }
  // Reads the body of a request without files: the length of its JSON, and the JSON.
  const upload = async (name: string, body: ArrayBuffer) => {
    state.asked.push(name)
    const { base_revision, commands } = JSON.parse(new TextDecoder().decode(body.slice(4)))
    await Promise.resolve()
    if (state.stale-- > 0 || base_revision !== state.revision) throw stale
    return change(commands[0].value)
  }
  return { state, call, upload, change }
})
vi.mock('../native/native', () => ({
  call: program.call,
  upload: program.upload,
  on: (_: string, hear: (payload: unknown) => void) => {
    program.state.hear = hear
    return () => {}
  },
}))

const { film } = await import('./film.svelte')
const { draft } = await import('./draft.svelte')
const { state } = program
const fade = (value: number) => film.edit('fade', [{ op: 'set_prop', path: { target: 'a', prop: 'opacity' }, value }])
const opacity = () => film.project.artboards[0]!.layers[0]!.props!.opacity

beforeEach(async () => {
  film.follow()
  await film.read()
  state.asked = []
})

test('an edit shows at once, and nothing has to be read after it', async () => {
  const before = film.project.artboards[0]!
  const sent = fade(0.5)
  expect(film.held('a', 'opacity')).toBe(0.5)
  await sent
  expect(film.held('a', 'opacity')).toBeUndefined()
  expect(opacity()).toBe(0.5)
  expect(state.asked).toEqual(['stage_import_batch'])
  expect(film.project.artboards[0]).not.toBe(before)
  expect(film.steps).toHaveLength(film.at)
})
test('edits in a row each follow the revision that the last one left', async () => {
  await Promise.all([fade(0.4), fade(0.3), fade(0.2)])
  expect(opacity()).toBe(0.2)
  expect(film.revision).toBe(state.revision)
})
test('a stale edit is read and sent again, but only once', async () => {
  state.stale = 1
  await fade(0.6)
  expect(opacity()).toBe(0.6)
  state.stale = 2
  await expect(fade(0.7)).rejects.toMatchObject({ code: 'stale_revision' })
  expect(film.held('a', 'opacity')).toBeUndefined()
  state.stale = 0
})
test('going back keeps the steps, and what others do is told apart', async () => {
  await fade(0.1)
  const { length } = film.steps
  await film.move('stage_undo')
  expect([film.at, film.steps.length]).toEqual([length - 1, length])
  expect(film.steps.at(-1)!.agent).toBe(false)
  // The new step has the same name and place as the one that was taken back.
  program.change(0.9)
  await vi.waitFor(() => expect(opacity()).toBe(0.9))
  expect(film.steps.map(step => step.agent).slice(-2)).toEqual([false, true])
})
test("an agent's step among the user's own ones is told apart", async () => {
  const { length } = film.steps
  const first = fade(0.1)
  program.change(0.2)
  await first
  await fade(0.3)
  expect(film.steps.slice(length).map(step => step.agent)).toEqual([true, false, false])
})
test('what is still a draft takes any look, although the program knows nothing of it', async () => {
  const aligned = (target: string) => [{ op: 'set_prop' as const, path: { target, prop: 'text.align' }, value: 0 }]
  const layer = film.project.artboards[0]!.layers[0]!
  draft.begin({ ...layer, id: 'new' })
  expect(await film.whyNot([aligned('new'), aligned('a')])).toEqual([null, expect.any(String)])
  draft.end()
})
