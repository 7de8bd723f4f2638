// Sends a design with a picture and two fonts to the film, twice, exports it as an MP4, and sends it to a cut film, in a
// real browser on the real program. PAGE_SERVER names the program that serves the pages, PICTURES a folder for screenshots.
import assert from 'node:assert/strict'
import { execFileSync } from 'node:child_process'
import { readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { before, test } from 'node:test'
import { fileURLToPath } from 'node:url'
import { address, call, faults, page, program, shot, startPages } from './program.mjs'

before(async () => {
  await startPages()
  await write('밤', design(await keepPicture()))
  await page.goto(new URL('/design/gallery', address).href)
})

const tool = (name, args = {}) => call('stage_document', { name, args })
const keepPicture = async () =>
  (
    await program.ask({
      do: 'call',
      name: 'design_asset_put',
      bytes: fileURLToPath(new URL('../../examples/film/media/lake.webp', import.meta.url)),
    })
  ).hash
async function write(name, document, baseHash = null) {
  const file = join(program.data, 'sent.json')
  writeFileSync(file, JSON.stringify(document))
  return (await program.ask({ do: 'call', name: 'design_files_write', bytes: file, args: { name, baseHash } })).hash
}
const letters = (id, y, family) => ({
  id,
  kind: 'text',
  x: 20,
  y,
  w: 260,
  h: 60,
  text: 'forest',
  style: { 'font.family': family, 'font.size': 40, 'text.box': 'fixed' },
  fills: [{ kind: 'solid', color: '#f3e6d0ff' }],
})
const design = asset => ({
  format: 1,
  id: '5f0c1d2e3b4a49688776655443322110',
  nodes: [
    {
      id: 'night',
      kind: 'frame',
      w: 320,
      h: 400,
      duration: 500,
      fills: [{ kind: 'solid', color: '#10352aff' }],
      effects: [{ kind: 'drop_shadow', blur: 12 }],
      nodes: [
        { id: 'lake', kind: 'shape', shape: 'rect', x: 20, y: 20, w: 280, h: 180, fills: [{ kind: 'image', asset }] },
        letters('own', 220, 'Pretendard'),
        letters('installed', 300, 'Noto Serif'),
      ],
    },
  ],
})

async function send(name) {
  await page.locator('[data-action=send]').click()
  const dialog = page.getByRole('dialog', { name: '영상으로 보내기' })
  const button = dialog.getByRole('button', { name: '보내기', exact: true })
  await button.and(page.locator(':enabled')).waitFor()
  await shot(name)
  await button.click()
  await dialog.waitFor({ state: 'hidden' })
  return (await tool('stage_read')).document
}
const filesOf = folder =>
  readdirSync(join(program.data, 'stage-projects', folder))
    .filter(name => !name.endsWith('.txt'))
    .sort()

test('a design in the film, and as a film', { timeout: 180000 }, async () => {
  await page.getByRole('link', { name: '밤', exact: true }).click()
  await page.getByRole('treeitem').first().waitFor()

  const first = await send('first')
  assert.deepEqual(first.fonts.map(({ family }) => family).sort(), ['Noto Serif', 'Pretendard Variable'])
  assert.equal(first.media.length, 1)
  assert.deepEqual((await tool('stage_check')).issues ?? [], [])
  const fonts = filesOf('fonts'),
    assets = filesOf('assets')
  assert.deepEqual([fonts.length, assets.length], [2, 1])

  // Nothing is imported twice, and whatever the film has already stays unchanged.
  assert.deepEqual(await send('second'), first)
  assert.deepEqual([filesOf('fonts'), filesOf('assets')], [fonts, assets])

  const target = join(program.data, 'night.mp4')
  await program.ask({ do: 'dialog', paths: [target] })
  await page.keyboard.press('Control+Shift+e')
  const dialog = page.getByRole('dialog', { name: '내보내기' })
  await dialog.getByText('영상', { exact: true }).first().click()
  await shot('export')
  await dialog.getByRole('button', { name: '내보내기' }).click()
  await page.locator('.toast', { hasText: '저장했습니다' }).waitFor()
  const told = execFileSync('ffprobe', [
    '-v',
    'error',
    '-show_entries',
    'stream=codec_name,nb_frames,width',
    '-of',
    'default=noprint_wrappers=1:nokey=1',
    target,
  ])
    .toString()
    .trim()
  assert.equal(told, 'h264\n640\n15')
  assert.deepEqual(faults, [])
})

test('a cut film shows a design as a picture, which changes with it', { timeout: 120000 }, async () => {
  const film = await call('editor_project_create', { spec: { title: '물안개', width: 1080, height: 1920, tracks: [] } })
  // The open film is another one, without the design.
  const { revision } = await tool('stage_summary')
  const empty = await tool('stage_new', { base_revision: revision, discard: true })
  const command = { op: 'add_scene', name: '퀴즈', at: 0, duration: 3, placement: 'push' }
  await tool('stage_apply', { base_revision: empty.revision, command })
  const sent = async (kind, message, choose = () => {}) => {
    await page.locator('[data-action=send]').click()
    const dialog = page.getByRole('dialog', { name: '영상으로 보내기' })
    await choose(dialog)
    await dialog.getByText(kind).waitFor()
    await dialog.getByRole('button', { name: '보내기', exact: true }).click()
    await page.locator('.toast', { hasText: message }).waitFor()
    return (await call('foundry_get_composition', { jobId: film })).tracks
  }
  const [first, ...others] = await sent('새 그림 1개', '컷 편집에 놓았습니다', async dialog => {
    await dialog.getByRole('button', { name: /^영상:/ }).click()
    await page.getByRole('menuitem', { name: /물안개/ }).click()
  })
  assert.deepEqual(others, [])
  await page.getByRole('treeitem', { name: 'forest' }).first().click()
  await page.keyboard.press('Delete')
  await page.keyboard.press('Escape')
  // The film that has the design already is proposed.
  const [{ params, ...same }, ...more] = await sent('바꿀 그림 1개', '컷 편집에 있던 그림을 바꿨습니다')
  assert.notEqual(params.media_id, first.params.media_id)
  assert.deepEqual({ ...same, params: first.params }, first)
  assert.deepEqual(more, [])
  // The earlier picture isn't left among the film's files.
  const files = await call('editor_media_list', { projectId: film })
  assert.deepEqual(
    files.map(({ id }) => id),
    [params.media_id],
  )
  // The frame is as wide as the film, its shadow still there.
  assert.ok(files[0].width > 1080, `${files[0].width}`)
  assert.deepEqual(faults, [])
})
