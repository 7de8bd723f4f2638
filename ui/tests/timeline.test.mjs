// The timeline and the properties as people use them: keys, curves, bars, layers, scenes, markers and parts.
// PAGE_SERVER names the program that serves the pages, PICTURES a folder for screenshots.
import assert from 'node:assert/strict'
import { before, test } from 'node:test'
import { boxOf, faults, page, program, shot, startPages } from './program.mjs'

const tool = (name, args = {}) => program.ask({ do: 'call', name: 'stage_document', args: { name, args } })
const film = async () => (await tool('stage_read')).document
const layer = async id => (await tool('stage_get', { id })).item
const keys = async (id, prop) =>
  ((await layer(id)).channels?.[prop]?.keys ?? []).map(key => [Number(key.time.toFixed(3)), key.value])
const steps = async () => (await tool('stage_read')).history.index

const channel = (target, prop, ...keys) => ({
  op: 'set_channel',
  path: { target, prop },
  keys: keys.map(([time, value]) => ({ time, value, interp: { type: 'linear' } })),
})

before(async () => {
  await startPages('/', { height: 1000 })
  await page.getByRole('button', { name: /^새 영상, 가로/ }).click()
  await page.getByRole('button', { name: /^장면 1/ }).waitFor()

  const { revision, document } = await tool('stage_read')
  const board = document.scenes[0].artboard
  const add = (id, name, shape, start, end) => ({
    op: 'add_layer',
    id,
    artboard: board,
    name,
    kind: { type: 'shape', shape },
    range: { start, end },
    props: { 'size.width': 200, 'size.height': 200 },
  })
  await tool('stage_batch', {
    base_revision: revision,
    label: '준비',
    commands: [
      add('hill', '언덕', 'rect', 0, 5),
      add('hut', '오두막', 'rect', 1, 3),
      add('moon', '달', 'ellipse', 0, 4),
      channel('moon', 'position.x', [0.5, 100], [2, 500], [4, 900]),
      channel('moon', 'opacity', [1, 0], [3, 1]),
    ],
  })
  await row('달').click()
  await page.keyboard.press('u')
})

const row = name => page.getByRole('treeitem', { name }).first()
const pick = name => page.locator('.menu').getByText(name, { exact: true }).first().click()
async function at(seconds, name) {
  const [lanes, line] = [await boxOf(page.locator('.lanes').first()), name ? await boxOf(row(name)) : null]
  return [lanes.x + 16 + (seconds / 5) * (lanes.width - 32), line ? line.y + line.height / 2 : lanes.y]
}
// `held` are keys that are held down. `escape` cancels the drag.
async function drag([x, y], [toX, toY], { held = [], escape = false, name } = {}) {
  await page.mouse.move(x, y)
  await page.mouse.down()
  for (const key of held) await page.keyboard.down(key)
  await page.mouse.move((x + toX) / 2, (y + toY) / 2, { steps: 3 })
  await page.mouse.move(toX, toY, { steps: 3 })
  if (name) await shot(name)
  if (escape) await page.keyboard.press('Escape')
  await page.mouse.up()
  for (const key of held) await page.keyboard.up(key)
}
// Returns the result of an edit as soon as the program has it.
async function comes(read, wanted) {
  let seen
  for (let left = 100; left > 0; left--) {
    seen = await read()
    if (JSON.stringify(seen) === JSON.stringify(wanted)) return
    await page.waitForTimeout(50)
  }
  assert.deepEqual(seen, wanted)
}

test('keys move, stop at lines, come back and go', async () => {
  const before = await steps()
  await drag(await at(2, /^위치/), await at(2.97, /^위치/), { name: 'keys' }) // 3 s, where another value has a key
  await comes(
    () => keys('moon', 'position.x'),
    [
      [0.5, 100],
      [3, 500],
      [4, 900],
    ],
  )
  assert.equal(await steps(), before + 1)
  await drag(await at(3, /^위치/), await at(1.5, /^위치/), { escape: true })
  assert.equal(await steps(), before + 1)

  await drag(
    [(await at(0.2))[0], (await at(0, /^위치/))[1] - 8],
    [(await at(3.5))[0], (await at(0, /^불투명도/))[1] + 8],
    { name: 'frame' },
  )
  await page.keyboard.press('Control+c')
  await page.keyboard.press('Delete')
  await comes(() => keys('moon', 'position.x'), [[4, 900]])
  assert.deepEqual(await keys('moon', 'opacity'), [])
  await page.keyboard.press('Control+z')
  await comes(
    () => keys('moon', 'opacity'),
    [
      [1, 0],
      [3, 1],
    ],
  )

  await row('오두막').click()
  await page.keyboard.press('Home')
  await page.keyboard.press('Control+v')
  await comes(
    () => keys('hut', 'position.x'),
    [
      [0, 100],
      [2.5, 500],
    ],
  )
  assert.deepEqual(await keys('hut', 'opacity'), [
    [0.5, 0],
    [2.5, 1],
  ])
})

test('curves bend and change their kind', async () => {
  await row('달').click()
  await row(/^위치/).click()
  await page.keyboard.press('Shift+F3')
  const lanes = await boxOf(page.locator('.lanes').first())
  const point = async (seconds, value) => [
    (await at(seconds))[0],
    lanes.y + lanes.height * 0.12 + (lanes.height * 0.88 - 50) * (1 - (value - 100) / 800),
  ]
  await page.mouse.click(...(await point(3, 500)))
  await drag(await point(3, 500), await point(3, 700), { held: ['Shift'], name: 'curve' })
  await comes(async () => Math.abs((await keys('moon', 'position.x'))[1][1] - 700) < 8, true)
  await page.getByRole('button', { name: '스프링', exact: true }).click()
  await comes(async () => (await layer('moon')).channels['position.x'].keys[1].interp.type, 'spring')

  // Width and height grow equally, so their handles are in the same place and one drag changes both curves.
  const { revision } = await tool('stage_read')
  const commands = ['scale.x', 'scale.y'].map(prop => channel('hill', prop, [1, 1], [4, 2]))
  await tool('stage_batch', { base_revision: revision, label: '준비', commands })
  await row('언덕').click()
  const grown = async (seconds, part) => point(seconds, 100 + 800 * part)
  await page.mouse.click(...(await grown(1, 0)))
  await drag(await grown(2, 1 / 3), await grown(3, 0.1), { name: 'handles' })
  const interps = async () => {
    const { channels } = await layer('hill')
    return ['scale.x', 'scale.y'].map(prop => channels[prop].keys[0].interp)
  }
  await comes(async () => (await interps()).map(({ type }) => type), ['value_curve', 'value_curve'])
  const [wide, high] = await interps()
  assert.deepEqual(wide, high)
  await page.keyboard.press('Shift+F3')
})

test('bars move with their keys, trim, split and copy', async () => {
  await drag(await at(2, '오두막'), await at(3, '오두막'), { name: 'bar' })
  await comes(async () => (await layer('hut')).range, { end: 4, start: 2 })
  assert.deepEqual(await keys('hut', 'opacity'), [
    [1.5, 0],
    [3.5, 1],
  ])
  await drag(await at(3.99, '오두막'), await at(3.5, '오두막'))
  await comes(async () => (await layer('hut')).range, { end: 3.5, start: 2 })

  const names = async () => (await film()).artboards[0].layers.map(layer => layer.name)
  await page.keyboard.press('Control+c')
  await page.keyboard.press('Control+v')
  await page.getByRole('treeitem', { name: '오두막' }).nth(1).waitFor()
  await page.keyboard.press('Delete')
  await comes(names, ['언덕', '오두막', '달'])
})

test('layers are grouped, set free and put in order', async () => {
  await row('언덕').click()
  await row('오두막').click({ modifiers: ['Control'] })
  await page.keyboard.press('Control+g')
  await row('그룹').waitFor()
  await comes(async () => !!(await layer('hut')).parent, true)
  await page.keyboard.press('Control+Shift+g')
  await comes(async () => (await layer('hut')).parent, undefined)
  const [from, to] = [await boxOf(row('달')), await boxOf(row('언덕'))]
  await drag([from.x + 90, from.y + 12], [to.x + 90, to.y + 22], { name: 'order' })
  await comes(async () => (await film()).artboards[0].layers[0].name, '달')
})

test('several layers show what they share', async () => {
  await row('언덕').click()
  await row('달').click({ modifiers: ['Control'] })
  const width = page.getByRole('spinbutton', { name: '너비' })
  assert.equal(await width.getAttribute('aria-valuenow'), '200')
  await page.getByRole('button', { name: /^섞기/ }).click()
  await pick('스크린')
  await comes(async () => [(await layer('hill')).blend, (await layer('moon')).blend], ['screen', 'screen'])
})

test('parts lie within parts, and effects take their picture from others', async () => {
  await row('언덕').click()
  await page.getByRole('button', { name: '도형 더하기' }).click()
  await pick('별')
  await page.getByRole('button', { name: '채우기', exact: true }).last().click()
  await page.getByRole('button', { name: '채우기 안에 더하기' }).click()
  await pick('선형 그러데이션')
  const star = async () => (await layer('hill')).parts.shapes[1] // behind the existing rectangle
  await comes(async () => (await star()).children[1].children?.[0].kind, 'shape_linear')
  await page.getByRole('button', { name: /색 단계 고치기/ }).click()
  const ramp = await boxOf(page.locator('.steps .ramp'))
  await page.mouse.click(ramp.x + ramp.width / 2, ramp.y + 8)
  await comes(async () => (await star()).children[1].children[0].props?.gradient?.stops.length, 3)
  await page.keyboard.press('Escape')
  await shot('parts')
})

test('scenes change their order, markers stand in them', async () => {
  await page.getByRole('button', { name: '장면 더하기' }).click()
  const second = await boxOf(page.getByRole('button', { name: /^장면 2/ }))
  await drag([second.x + 30, second.y + 10], [second.x - 380, second.y + 10], { name: 'scenes' })
  await comes(
    async () => (await film()).scenes.map(scene => [scene.name, scene.range.start]).sort(),
    [
      ['장면 1', 5],
      ['장면 2', 0],
    ],
  )
  const axis = await boxOf(page.locator('.axis'))
  await page.mouse.click(axis.x + axis.width / 2, axis.y + 8, { button: 'right' })
  await pick('마커 넣기')
  await page.getByLabel('마커 이름').fill('퇴장')
  await page.keyboard.press('Enter')
  await comes(async () => (await film()).annotations?.markers.map(marker => marker.label), ['퇴장'])
  assert.deepEqual(faults, [])
})
