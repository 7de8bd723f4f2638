// Makes a title film of three scenes from scratch with keys and pointer alone: an imported picture and song, a drawn
// path, a mask, animated text and an effect. Then it is exported. PAGE_SERVER names the program that serves the pages.
import assert from 'node:assert/strict'
import { execFileSync } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { before, test } from 'node:test'
import { fileURLToPath } from 'node:url'
import { address, boxOf, call, faults, page, program, startPages } from './program.mjs'

const media = name => fileURLToPath(new URL(`../../examples/film/media/${name}`, import.meta.url))
const edits = []

before(async () => {
  await startPages()
  page.on('request', request => {
    const { name, args } = request.url().endsWith('stage_document') ? request.postDataJSON() : {}
    if (name === 'stage_import') edits.push(args)
    if (request.url().endsWith('stage_import_batch')) {
      const body = request.postDataBuffer() // the length of the JSON, the JSON, then files
      edits.push(JSON.parse(body.subarray(4, 4 + body.readUInt32LE(0))))
    }
    if (name === 'stage_seek_history') edits.length = args.index
  })
  await page.goto(address)
})

const film = async () =>
  (await program.ask({ do: 'call', name: 'stage_document', args: { name: 'stage_read', args: {} } })).document
const step = label => page.locator('.hist [aria-current=true]', { hasText: label }).waitFor()
const press = keys => page.keyboard.press(keys)

// Positions are parts of the picture's width and height.
async function at([x, y]) {
  const box = await boxOf(page.locator('.room canvas'))
  return [box.x + box.width * x, box.y + box.height * y]
}
async function drag(from, to, leave = () => page.mouse.up()) {
  await page.mouse.move(...(await at(from)))
  await page.mouse.down()
  await page.mouse.move(...(await at(to)), { steps: 6 })
  await leave()
}
const click = async (place, options) => page.mouse.click(...(await at(place)), options)
async function carry(name, to) {
  const box = await boxOf(page.getByRole('button', { name }))
  await page.mouse.move(box.x + 40, box.y + box.height / 2)
  await page.mouse.down()
  await page.mouse.move(...to, { steps: 6 })
  await page.mouse.up()
}

// Returns the file that the engine makes from the same edits on its own.
function sameByEngine(files) {
  const media = files.values()
  const added = ({ id, kind, path }) => [{ op: 'add_media', id, kind, path }]
  const batches = edits.map(({ label, commands }) => ({
    label,
    commands: commands ?? added(media.next().value),
    snap: true,
  }))
  const lines = [{ do: 'new' }, ...batches.map(request => ({ do: 'apply', request })), { do: 'text' }].map(line =>
    JSON.stringify(line),
  )
  const answers = execFileSync(process.env.STAGE_DRIVER, { input: `${lines.join('\n')}\n`, encoding: 'utf8' })
    .trim()
    .split('\n')
    .map(line => JSON.parse(line))
  assert.deepEqual(
    answers.filter(({ error }) => error),
    [],
  )
  return answers.at(-1).ok
}

test('a film from nothing', { timeout: 240000 }, async () => {
  await page.getByRole('button', { name: /^새 영상, 가로/ }).click()
  await page.getByRole('button', { name: /^장면 1/ }).waitFor()

  // The first scene is a picture with an effect, cut out by a mask.
  await program.ask({ do: 'dialog', paths: [media('lake.webp'), media('music.ogg')] })
  await press('Control+i')
  await step('2개 가져오기')
  await carry('lake.webp', await at([0.5, 0.5]))
  await step('“lake” 놓기')
  await page.getByRole('tab', { name: '효과' }).click()
  await page.locator('[data-effect=glow]').click()
  await step('빛 더하기')
  await press('m')
  await drag([0.3, 0.3], [0.7, 0.7])
  await step('마스크 그리기')
  await drag([0.5, 0.3], [0.5, 0.26])
  await step('점 옮기기')
  await press('Escape')

  // The second one is a path drawn with the pen, with a bent line. Escape cancels a drag.
  await press('End')
  await page.locator('[data-action=add_scene]').click()
  await page.getByRole('button', { name: /^장면 2/ }).waitFor()
  await press('p')
  for (const place of [
    [0.2, 0.7],
    [0.5, 0.3],
    [0.8, 0.7],
    [0.2, 0.7],
  ])
    await click(place)
  await step('펜 그리기')
  await press('v')
  await page.locator('[data-grip]').first().waitFor()
  await click([0.5, 0.5], { clickCount: 2 })
  await page.locator('[data-vertex]').first().waitFor()
  await drag([0.65, 0.5], [0.75, 0.4], async () => {
    await press('Escape')
    await page.mouse.up()
  })
  await step('펜 그리기')
  await drag([0.65, 0.5], [0.75, 0.4])
  await step('곡선 바꾸기')
  await press('Escape')

  // The third one is a title, typed in Korean, that moves in from the side.
  await press('End')
  await page.locator('[data-action=add_scene]').click()
  await page.getByRole('button', { name: /^장면 3/ }).waitFor()
  await press('t')
  await click([0.2, 0.5])
  await page.getByRole('textbox', { name: '글', exact: true }).waitFor()
  const typing = await page.context().newCDPSession(page)
  for (const [syllable, ...parts] of [
    ['첫', 'ㅊ', '처'],
    ['눈', 'ㄴ', '누'],
  ]) {
    for (const text of [...parts, syllable])
      await typing.send('Input.imeSetComposition', { text, selectionStart: 1, selectionEnd: 1 })
    await typing.send('Input.insertText', { text: syllable })
  }
  await press('Escape')
  await step('글 쓰기')
  await page.locator('[data-grip]').first().waitFor()
  await page
    .getByRole('button', { name: /위치.*키/ })
    .first()
    .click()
  await step('위치 키 넣기')
  await page.getByRole('treeitem', { name: /첫눈/ }).click() // from here, arrow keys move through time
  for (let count = 0; count < 3; count++) await press('Shift+ArrowRight')
  await drag([0.23, 0.5], [0.5, 0.4])
  await step('위치 옮기기')
  await page.locator('[data-stop="1"]').waitFor()

  // Adds a song below everything else.
  await page.getByRole('tab', { name: '자료', exact: true }).click()
  await page.getByRole('button', { name: 'music.ogg' }).click({ button: 'right' })
  await page.getByRole('menuitem', { name: '영상 전체에 깔기' }).click()
  await step('배경음 깔기')

  const { scenes, artboards, overlay, media: files } = await film()
  const [lake, path, title] = scenes.map(({ artboard }) => artboards.find(({ id }) => id === artboard).layers[0])
  assert.deepEqual(
    files.map(({ kind }) => kind),
    ['image', 'audio'],
  )
  assert.deepEqual([lake.parts.effects[0].kind, lake.parts.masks[0].kind], ['glow', 'path_mask'])
  const bent = path.parts.shapes[0].children[0].props.path
  assert.ok(bent.closed && bent.points.length === 3 && bent.points[1].out[0] > 0)
  assert.equal(title.props.text.text, '첫눈')
  assert.deepEqual(
    title.channels['position.x'].keys.map(({ time }) => time),
    [0, 1],
  )
  assert.equal(artboards.find(({ id }) => id === overlay).layers[0].kind.type, 'media')

  await press('Control+s')
  await page.getByLabel('영상 이름').fill('첫눈')
  await press('Enter')
  await page.getByRole('button', { name: '첫눈', exact: true }).first().waitFor()
  assert.equal(readFileSync(join(program.data, 'stage-projects', '첫눈.stage.json'), 'utf8'), sameByEngine(files))

  await press('Control+m')
  await page.getByRole('dialog', { name: '내보내기' }).getByRole('button', { name: '확인용' }).click()
  await page.getByRole('dialog').getByRole('button', { name: '내보내기' }).click()
  await page.getByRole('button', { name: /첫눈.*폴더에서 보기/ }).waitFor({ timeout: 150000 })
  const probe = execFileSync('ffprobe', [
    '-v',
    'error',
    '-show_entries',
    'stream=codec_type:format=duration',
    '-of',
    'json',
    join(program.data, 'stage-projects', 'exports', '첫눈.mp4'),
  ])
  const { streams, format } = JSON.parse(probe)
  assert.deepEqual(streams.map(({ codec_type }) => codec_type).sort(), ['audio', 'video'])
  assert.ok(Math.abs(format.duration - 15) < 0.1)
  assert.deepEqual(faults, [])
})
test('on the picture', { timeout: 60000 }, async () => {
  await page.goto(address)
  await page.getByRole('button', { name: /^새 영상, 가로/ }).click()
  await page.getByRole('button', { name: /^장면 1/ }).waitFor()
  const board = async () => (await film()).artboards[0]

  // Text that is typed right after a click belongs to the new text layer, even in a film that was just created.
  await press('t')
  await click([0.4, 0.2])
  await page.keyboard.type('first snow')
  await press('Escape')
  await step('글 쓰기')
  assert.equal((await board()).layers[0].props.text.text, 'first snow')
  await press('Control+z')

  // A line that begins outside the picture can be clicked where it was drawn.
  await press('p')
  for (const place of [
    [0.3, -0.02],
    [0.3, 0.5],
  ])
    await click(place)
  await press('Enter')
  await step('펜 그리기')
  await press('v')
  await press('Escape')
  await click([0.3, 0.3])
  await page.getByRole('treeitem', { name: '펜', selected: true }).waitFor()
  await press('Control+z')

  // A click selects what is drawn there, not the canvas of the last drawing.
  await press('r')
  await drag([0.1, 0.1], [0.6, 0.6])
  await step('사각형 그리기')
  await page.locator('[data-action=star]').click()
  await drag([0.65, 0.5], [0.85, 0.9])
  await step('별 그리기')
  await click([0.3, 0.3])
  await page.getByRole('treeitem', { name: '사각형', selected: true }).waitFor()

  // A group moves as a whole. When it is dissolved, its layers stay where they are, whatever was done to the group.
  await press('Control+a')
  await press('Control+g')
  await step('그룹으로 묶기')
  const apart = (await board()).layers.slice(0, 2)
  await drag([0.3, 0.3], [0.35, 0.32])
  await step('위치 옮기기')
  assert.deepEqual((await board()).layers.slice(0, 2), apart)
  const group = (await board()).layers.find(({ kind }) => kind.type === 'group').id
  const values = { 'position.x': 700, rotation: 30, 'scale.x': 0.5, 'scale.y': 0.8 }
  const commands = Object.entries(values).map(([prop, value]) => ({
    op: 'set_prop',
    path: { target: group, prop },
    value,
  }))
  const { revision } = await call('stage_document', { name: 'stage_read', args: {} })
  await call('stage_document', { name: 'stage_batch', args: { base_revision: revision, label: '돌리기', commands } })
  await step('돌리기')
  const outlines = async () =>
    (
      await call('stage_controls', {
        revision: (await call('stage_document', { name: 'stage_read', args: {} })).revision,
        frame: 0,
      })
    ).flatMap(({ points }) => points.flat())
  const before = await outlines()
  await press('Control+Shift+g')
  await step('그룹 풀기')
  const after = await outlines()
  assert.equal(after.length, 16)
  after.forEach((value, index) => assert.ok(Math.abs(value - before[index]) < 0.01))

  // Dropping a file is one undo step.
  const [{ media: known }, { layers }] = [await film(), await board()]
  const [x, y] = await at([0.5, 0.5])
  await page.evaluate(
    ({ bytes, x, y }) => {
      const dataTransfer = new DataTransfer()
      dataTransfer.items.add(new File([Uint8Array.from(atob(bytes), letter => letter.charCodeAt(0))], 'hill.webp'))
      document
        .elementFromPoint(x, y)
        .dispatchEvent(new DragEvent('drop', { bubbles: true, cancelable: true, dataTransfer, clientX: x, clientY: y }))
    },
    { bytes: readFileSync(media('lake.webp')).toString('base64'), x, y },
  )
  await step('“hill” 놓기')
  assert.equal((await board()).layers.length, layers.length + 1)
  await press('Control+z')
  await step('그룹 풀기')
  assert.deepEqual([(await film()).media, (await board()).layers], [known, layers])
  assert.deepEqual(faults, [])
})
