// Groups, parents and scenes of a layered film: what moves together does so in time and in the picture, and halves of a
// scene don't share their layers. PAGE_SERVER names the program that serves the pages.
import assert from 'node:assert/strict'
import { before, test } from 'node:test'
import { boxOf, call, faults, page, startPages, useTools } from './program.mjs'

before(() => startPages('/'))

const read = async () => (await call('stage_document', { name: 'stage_read', args: {} })).document
const layer = async name => (await read()).artboards.flatMap(({ layers }) => layers ?? []).find(it => it.name === name)
const step = label => page.locator('.hist [aria-current=true]', { hasText: label }).waitFor()
const row = name => page.getByRole('treeitem', { name, exact: true })
const field = name => page.getByRole('spinbutton', { name, exact: true }).first()
async function type(name, value) {
  await field(name).click()
  await page.keyboard.press('Control+a')
  await page.keyboard.type(value)
  await page.keyboard.press('Enter')
}
async function drag([x, y], [toX, toY]) {
  await page.mouse.move(x, y)
  await page.mouse.down()
  await page.mouse.move((x + toX) / 2, (y + toY) / 2, { steps: 3 })
  await page.mouse.move(toX, toY, { steps: 3 })
  await page.mouse.up()
}
async function draw(name, from, to) {
  const { x, y } = await boxOf(page.locator('.room canvas'))
  await page.keyboard.press('r')
  await drag([x + from[0], y + from[1]], [x + to[0], y + to[1]])
  await row(name).waitFor()
}
// The corners of a layer in the picture
async function corners(name) {
  const { revision } = await call('stage_document', { name: 'stage_read', args: {} })
  const { id } = await layer(name)
  const all = await call('stage_controls', { revision, frame: 0 })
  return all.find(entry => entry.id === id).points.flat()
}
const near = (a, b) => a.forEach((value, index) => assert.ok(Math.abs(value - b[index]) < 0.1, `${a} is not ${b}`))

test('a group moves in time with what it holds', { timeout: 120000 }, async () => {
  await page.getByRole('button', { name: /^새 영상, 가로/ }).click()
  await page.getByRole('button', { name: /^장면 1/ }).waitFor()
  await draw('사각형', [100, 100], [200, 180])
  await draw('사각형 2', [250, 100], [350, 180])
  await page.keyboard.press('Control+a')
  await page.keyboard.press('Control+g')
  await row('그룹').waitFor()
  await page.getByRole('button', { name: '한 프레임 앞으로' }).click()
  await page.keyboard.press('[')
  await step('레이어 옮기기')
  const starts = await Promise.all(['그룹', '사각형', '사각형 2'].map(async name => (await layer(name)).range.start))
  assert.ok(starts[0] > 0 && starts.every(start => start === starts[0]), `${starts}`)
  await page.keyboard.press('Control+z')
  await page.keyboard.press('Home')
})

test('a layer stays where it is when it joins a turned group', { timeout: 60000 }, async () => {
  await type('회전', '30')
  await step('회전 바꾸기')
  await draw('사각형 3', [420, 200], [520, 260])
  const before = await corners('사각형 3')
  const [from, to] = [await boxOf(row('사각형 3')), await boxOf(row('그룹'))]
  await drag([from.x + 90, from.y + 12], [to.x + 90, to.y + 12])
  await step('레이어 순서 바꾸기')
  assert.equal((await layer('사각형 3')).parent, (await layer('그룹')).id)
  near(await corners('사각형 3'), before)
})

test('after a number was typed, all arrow keys move the layer', { timeout: 60000 }, async () => {
  await type('회전', '20px')
  const { 'position.x': x, 'position.y': y } = (await layer('사각형 3')).props
  await page.keyboard.press('ArrowRight')
  await page.keyboard.press('ArrowDown')
  await step('위치 옮기기')
  await page.waitForFunction(
    ([x, y]) =>
      ['X', 'Y'].every(
        (axis, index) =>
          Math.abs(
            document.querySelector(`[role=spinbutton][aria-label="위치 ${axis}"]`).ariaValueNow - [x, y][index],
          ) > 0.01,
      ),
    [x, y],
  )
  assert.equal((await layer('사각형 3')).props.rotation, 20)
})

test('the halves of a scene have their own layers', { timeout: 60000 }, async () => {
  await page.getByRole('button', { name: /^지금 / }).click()
  await page.keyboard.type('2')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: /^장면 1/ }).click({ button: 'right' })
  await page.getByRole('menuitem', { name: '여기서 나누기' }).click()
  await page.getByRole('button', { name: /^장면 2/ }).click()
  const { scenes, artboards } = await read()
  assert.deepEqual(
    scenes.map(({ name }) => name),
    ['장면 1', '장면 2'],
  )
  assert.notEqual(scenes[0].artboard, scenes[1].artboard)
  assert.equal(artboards.length, 2)
})

test('undo shows what it changes', { timeout: 60000 }, async () => {
  const scene = name => page.getByRole('button', { name: new RegExp(`^${name}`) })
  const seen = name => page.locator('.scene [aria-current=true]', { hasText: name }).waitFor()
  await scene('장면 1').click()
  await draw('사각형 4', [500, 100], [560, 160])
  await scene('장면 2').click()
  await seen('장면 2')
  await page.keyboard.press('Control+z')
  await seen('장면 1')
  await row('사각형 4').waitFor({ state: 'detached' })
  // The new scene shows at once, and without it the one before does.
  await page.getByRole('button', { name: '장면 더하기' }).click()
  await seen('장면 3')
  await page.keyboard.press('Control+z')
  await seen('장면 1')
  await scene('장면 2').click()
})

test('layers become a board in one step', { timeout: 60000 }, async () => {
  await draw('사각형 4', [500, 100], [560, 160])
  await draw('사각형 5', [530, 130], [590, 190])
  await row('사각형 4').click({ modifiers: ['Control'] })
  await row('사각형 4').click({ button: 'right' })
  await page.getByRole('menuitem', { name: '그림판으로 만들기' }).click()
  await row('그림판').waitFor()
  await row('사각형 4').waitFor({ state: 'detached' })
  const { id } = (await read()).artboards.find(({ name }) => name === '그림판')
  assert.equal((await layer('그림판')).kind.artboard, id)
  await page.keyboard.press('Control+z')
  await row('사각형 4').waitFor()
  assert.ok(!(await read()).artboards.some(board => board.id === id))
})

test('what isn’t drawn yet takes no room', { timeout: 60000 }, async () => {
  const { revision } = await call('stage_document', { name: 'stage_read', args: {} })
  const commands = [{ op: 'add_part', layer: (await layer('사각형 5')).id, list: 'shapes', kind: 'shape_group' }]
  await call('stage_document', { name: 'stage_batch', args: { base_revision: revision, label: '비우기', commands } })
  await step('비우기')
  await row('사각형 5').click()
  await row('사각형 4').click({ modifiers: ['Control'] })
  await page.keyboard.press('Control+g')
  await step('그룹으로 묶기')
  const group = (await read()).artboards.at(-1).layers.findLast(({ kind }) => kind.type === 'group')
  const [seen, empty] = [await layer('사각형 4'), await layer('사각형 5')]
  for (const [axis, side] of [
    ['position.x', 'size.width'],
    ['position.y', 'size.height'],
  ]) {
    const [middle, half] = [seen.props[axis], seen.props[side] / 2]
    const edges = [middle - half, middle + half, empty.props[axis]]
    const wanted = (Math.min(...edges) + Math.max(...edges)) / 2
    assert.ok(Math.abs(group.props[axis] - wanted) <= 1, `${group.props[axis]} is not ${wanted}`)
  }
  await page.keyboard.press('Control+z')
  await page.keyboard.press('Control+z')
  await step('사각형 그리기')
})

test('a text that is being written stays alone in its place while others edit', { timeout: 60000 }, async () => {
  const { x, y } = await boxOf(page.locator('.room canvas'))
  await page.keyboard.press('t')
  await page.mouse.click(x + 60, y + 320)
  await page.keyboard.type('-----------------')
  await page.keyboard.press('Control+Enter')
  await row('-----------------').waitFor()
  await page.keyboard.press('v')
  await page.mouse.dblclick(x + 100, y + 321)
  await page.locator('.written').waitFor()
  await page.keyboard.type('.')
  // The brightest pixel of the film where the old text was, and the red of the square
  const colors = () =>
    page.evaluate(async () => {
      const canvas = document.querySelector('.room canvas')
      const copy = new OffscreenCanvas(canvas.width, canvas.height).getContext('2d')
      copy.drawImage(await createImageBitmap(canvas), 0, 0)
      const scale = canvas.width / canvas.clientWidth
      const read = (...box) => copy.getImageData(...box.map(side => side * scale)).data
      return [Math.max(...read(80, 300, 150, 40).filter((_, index) => index % 4 < 3)), read(580, 180, 1, 1)[1]]
    })
  const { id } = await layer('사각형 5')
  const { revision } = await call('stage_document', { name: 'stage_read', args: {} })
  const commands = [{ op: 'set_prop', path: { target: id, prop: 'fill.color' }, value: '#ff0000ff' }]
  await call('stage_document', { name: 'stage_batch', args: { base_revision: revision, commands } })
  for (let now; `${now}` !== '0,0'; await page.waitForTimeout(50)) now = await colors()
  await page.waitForTimeout(300)
  assert.deepEqual(await colors(), [0, 0])
  await page.keyboard.press('Escape')
  await step('글 바꾸기')
})

test('a board is opened where a layer shows it, and drawn on there', { timeout: 60000 }, async () => {
  const { revision, document } = await call('stage_document', { name: 'stage_read', args: {} })
  const props = {
    'anchor.x': 960,
    'anchor.y': 540,
    'position.x': 960,
    'position.y': 540,
    'scale.x': 0.5,
    'scale.y': 0.5,
  }
  const commands = [
    { op: 'add_artboard', id: 'logo', name: '로고', width: 1920, height: 1080 },
    {
      op: 'add_layer',
      artboard: document.scenes[1].artboard,
      name: '로고',
      kind: { type: 'artboard', artboard: 'logo' },
      range: { start: 0, end: 5 },
      props: { ...props, rotation: 90 },
    },
  ]
  await call('stage_document', { name: 'stage_batch', args: { base_revision: revision, commands } })
  await row('로고').click({ button: 'right' })
  await page.getByRole('menuitem', { name: '그림판 열기' }).click()
  await page.getByRole('button', { name: '로고', exact: true }).and(page.locator('.inside')).waitFor()
  const { width, height } = await boxOf(page.locator('.room canvas'))
  // From the middle of the picture to the right and down, which is up and to the right on the board.
  await draw('사각형', [width / 2, height / 2], [width / 2 + 100, height / 2 + 50])
  const { artboards } = await read()
  const [drawn] = artboards.find(({ id }) => id === 'logo').layers
  const size = 2 * (1920 / width)
  const middle = [drawn.props['position.x'], drawn.props['position.y']]
  near(
    middle.map(value => value / 10),
    [960 + 25 * size, 540 - 50 * size].map(value => value / 10),
  )
  await page.keyboard.press('Escape')
  await page.keyboard.press('Escape')
  await row('로고').waitFor()
})

test('what somebody types, selects and exports belongs to the film that is open', { timeout: 60000 }, async () => {
  const tool = await useTools({ cut: false })
  const { x, y } = await boxOf(page.locator('.room canvas'))
  const save = async () => {
    const { revision } = await call('stage_document', { name: 'stage_read', args: {} })
    return tool('stage_save', { base_revision: revision, path: 'first.stage.json' })
  }
  const { revision } = await save()
  await page.keyboard.press('t')
  await page.mouse.click(x + 60, y + 60)
  await page.keyboard.type('words')
  // The words arrive first, so an agent can't open another film before they are saved.
  await assert.rejects(tool('stage_new', { base_revision: revision }), /stale_revision/)
  assert.equal((await layer('words')).kind.type, 'text')

  // In another scene, keys don't reach a layer that isn't seen.
  await row('words').click()
  await page.keyboard.press('Home')
  await row('words').waitFor({ state: 'detached' })
  await page.keyboard.press('Delete')
  await page.keyboard.press('End')
  await page.locator('[role=treeitem][aria-selected=true]', { hasText: 'words' }).waitFor()

  await page.keyboard.press('Control+m')
  await assert.rejects(tool('stage_new', { base_revision: revision }), /stale_revision/)
  await page.getByRole('dialog', { name: '내보내기' }).waitFor()
  await tool('stage_new', { base_revision: (await save()).revision })
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  assert.deepEqual(faults, [])
})
