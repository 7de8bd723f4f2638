// Sends a design to the film of the running program, which must accept everything and return it unchanged. APP_DRIVER
// names the program.
import assert from 'node:assert/strict'
import { after, before, test } from 'node:test'
import { fileURLToPath } from 'node:url'
import { createServer } from 'vite'
import { startProgram } from './start.mjs'

let program, vite, parts
before(async () => {
  vite = await createServer({
    root: fileURLToPath(new URL('..', import.meta.url)),
    server: { middlewareMode: true, hmr: false, watch: null },
    optimizeDeps: { noDiscovery: true },
    appType: 'custom',
    logLevel: 'error',
  })
  const load = name => vite.ssrLoadModule(`/src/design/${name}.ts`)
  parts = Object.assign(
    {},
    ...(await Promise.all(
      ['document/read', 'document/edit', 'document/example', 'handoff/convert', 'handoff/merge'].map(load),
    )),
    await vite.ssrLoadModule('/src/film/document/document.ts'),
  )
  program = await startProgram(process.env.APP_DRIVER, ['--no-window'])
})
after(async () => {
  program?.stop()
  await vite?.close()
})

const tool = (name, args = {}) => program.ask({ do: 'call', name: 'stage_document', args: { name, args } })
const edit = async commands => tool('stage_batch', { base_revision: (await tool('stage_summary')).revision, commands })

async function send(design, choices) {
  const film = parts.complete((await tool('stage_read')).document)
  const [board] = film.artboards
  const wanted = parts.convert(
    {
      design,
      fps: film.fps,
      board,
      known: parts.layersFrom(board, design.id),
      pictures: new Map(),
      pictureOf: () => null,
      familyOf: () => 'Pretendard',
    },
    ['forest'],
  )
  const merged = parts.merge(film, design.id, [{ board, range: { start: 0, end: 4 }, wanted }], choices)
  if (merged.commands.length) await edit(merged.commands)
  return merged
}

test('a poster sent twice, with changes on both sides', { timeout: 120000 }, async () => {
  await edit([
    { op: 'add_scene', id: 'night', name: '밤', at: 0, duration: 4, placement: 'strict', new_artboard_id: 'poster' },
    { op: 'add_font', family: 'Pretendard', path: await program.ask({ do: 'call', name: 'stage_default_font' }) },
  ])
  let design = parts.readDesign(parts.example)
  assert.equal((await send(design)).add.length, 6)
  assert.deepEqual((await tool('stage_check')).issues ?? [], [])
  assert.deepEqual((await send(design)).commands, [])

  await edit([
    { op: 'set_prop', path: { target: 'grass-fill-1', prop: 'color' }, value: '#0000ffff' },
    { op: 'set_prop', path: { target: 'moon', prop: 'rotation' }, value: 20 },
  ])
  design = parts.edit(design, [
    { op: 'set', ids: ['grass', 'moon'], props: { fills: [{ kind: 'solid', color: '#ff0000ff' }] } },
  ]).design
  const second = await send(design)
  assert.deepEqual(
    second.conflicts.map(({ key }) => key),
    ['grass/fill-1.color'],
  )
  assert.ok(second.change.some(({ key }) => key === 'moon/fill-1.color'))
  assert.deepEqual((await send(design, { 'grass/fill-1.color': 'design' })).conflicts, [])
  assert.deepEqual((await send(design)).commands, [])
  assert.equal((await tool('stage_get', { id: 'moon' })).item.props.rotation, 20)
})

// The program adjusts styles itself when a text changes, and only accepts keys for existing letters.
test('a text whose letters appear in turn becomes longer and shorter', { timeout: 120000 }, async () => {
  let design = parts.readDesign(parts.example)
  const titled = (text, end) => {
    const motion = { presets: [{ style: 'TextStagger' }] }
    const ranges = [{ start: 0, end, style: { 'fill.color': '#ff0000ff' } }]
    design = parts.edit(design, [{ op: 'set', ids: ['title'], props: { text, ranges, motion } }]).design
  }
  for (const [text, end] of [
    ['숲', 1],
    ['여름밤의 숲', 1],
    ['밤', 1],
    ['낮과 밤', 2],
  ]) {
    titled(text, end)
    await send(design)
    assert.deepEqual((await tool('stage_check')).issues ?? [], [])
    const { item } = await tool('stage_get', { id: 'title' })
    assert.equal(item.props.text.text, text)
    assert.deepEqual(
      item.text_styles.map(({ start, end }) => [start, end]),
      [[0, end]],
    )
    assert.deepEqual((await send(design)).commands, [])
  }
})

test('boxes grow from nothing, and sharp corners become round', { timeout: 120000 }, async () => {
  const motion = {
    presets: [{ style: 'Size' }],
    tracks: {
      CORNER_RADIUS: [
        { time: 0, value: 0 },
        { time: 400, value: 20 },
      ],
    },
  }
  const { design } = parts.edit(parts.emptyDesign(), [
    {
      op: 'add',
      node: {
        id: 'forest',
        kind: 'frame',
        motion,
        nodes: [
          { id: 'grown', kind: 'text', text: '숲', motion: { presets: motion.presets } },
          { id: 'leaf', kind: 'shape', motion },
        ],
      },
    },
  ])
  assert.equal((await send(design)).add.length, 3)
  assert.deepEqual((await send(design)).commands, [])
})
