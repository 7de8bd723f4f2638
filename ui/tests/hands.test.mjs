// Things that people do a hundred times a day in the film editor: typing in one field after another, drags and arrow
// keys in the picture, and letters that are animated one by one. PAGE_SERVER names the program that serves the pages.
import assert from 'node:assert/strict'
import { before, test } from 'node:test'
import { boxOf, faults, page, program, startPages } from './program.mjs'

before(() => startPages('/'))

const layers = async () =>
  (await program.ask({ do: 'call', name: 'stage_document', args: { name: 'stage_read', args: {} } })).document
    .artboards[0].layers
const step = label => page.locator('.hist [aria-current=true]', { hasText: label }).waitFor()
const field = name => page.getByRole('spinbutton', { name, exact: true }).first()
async function drag([x, y], [toX, toY], keys) {
  await page.mouse.move(x, y)
  if (keys) await page.keyboard.down(keys)
  await page.mouse.down()
  await page.mouse.move((x + toX) / 2, (y + toY) / 2, { steps: 3 })
  await page.mouse.move(toX, toY, { steps: 3 })
  await page.mouse.up()
  if (keys) await page.keyboard.up(keys)
}
const middle = async locator => {
  const { x, y, width, height } = await boxOf(locator)
  return [x + width / 2, y + height / 2]
}

test('two quick clicks are a double click, also if the program was too busy to count them', async () => {
  const doubles = places =>
    page.evaluate(async places => {
      let count = 0
      addEventListener('dblclick', () => ++count)
      const clicks = places.map(clientX => new MouseEvent('click', { bubbles: true, detail: 1, clientX }))
      await new Promise(done => setTimeout(done, 500))
      for (const click of clicks) document.body.dispatchEvent(click)
      return count
    }, places)
  assert.equal(await doubles([10, 12, 12]), 1)
  assert.equal(await doubles([40, 90]), 0)
})

test('a rectangle is sized, moved by arrows and copied on the picture', { timeout: 120000 }, async () => {
  await page.getByRole('button', { name: /^새 영상, 가로/ }).click()
  await page.getByRole('button', { name: /^장면 1/ }).waitFor()
  const { x, y } = await boxOf(page.locator('.room canvas'))
  await page.keyboard.press('r')
  await drag([x + 100, y + 100], [x + 200, y + 180])
  await step('사각형 그리기')
  const [drawn] = await layers()

  const [gripX, gripY] = await middle(page.locator('[data-grip="1,1"] .grip'))
  await drag([gripX, gripY], [gripX + 50, gripY + 40])
  await step('크기 바꾸기')
  const [sized] = await layers()
  assert.ok(sized.props['size.width'] > 1.3 * drawn.props['size.width'])
  assert.equal(sized.props['scale.x'], undefined)

  await page.keyboard.press('Shift+ArrowRight')
  await step('위치 옮기기')
  assert.equal((await layers())[0].props['position.x'], sized.props['position.x'] + 10)

  // The copy is on top, and the next one is moved by the same distance again.
  await drag([x + 150, y + 150], [x + 350, y + 150], 'Alt')
  await step('레이어 복사')
  await page.keyboard.press('Control+d')
  await step('레이어 복제')
  const [first, second, third] = (await layers()).map(({ props }) => props['position.x'])
  assert.equal(first, sized.props['position.x'] + 10)
  assert.ok(second > first)
  assert.equal(third - second, second - first)
})

test('Tab opens the next field, and a scale keeps its proportion', { timeout: 60000 }, async () => {
  await field('위치 X').hover()
  await page.mouse.down()
  await page.keyboard.press('3') // fast users don't wait for the button
  await page.mouse.up()
  await page.keyboard.type('00')
  await page.keyboard.press('Tab')
  await page.keyboard.press('Control+a') // selects the text of the field, not the film's layers
  await page.keyboard.type('200')
  await page.keyboard.press('Tab')
  await page.keyboard.type('50')
  await page.keyboard.press('Enter')
  await step('크기 X 바꾸기')
  const changed = (await layers()).filter(({ props }) => props['position.x'] === 300)
  assert.equal(changed.length, 1)
  const { 'position.y': y, 'scale.x': width, 'scale.y': height } = changed[0].props
  assert.deepEqual([y, width, height], [200, 0.5, 0.5])
  // If nothing was typed in the open field, Ctrl+Z undoes the last step of the film.
  await page.keyboard.press('Tab')
  await page.keyboard.press('Control+z')
  await page.locator('.hist [aria-current=true]', { hasText: '위치 Y 바꾸기' }).waitFor()
})

test('a layer in space has keys like any other', { timeout: 60000 }, async () => {
  await page.getByRole('button', { name: '공간' }).click()
  await page.getByRole('menuitem', { name: '3D' }).click()
  await page.getByRole('button', { name: '3D 회전 키 넣기' }).click()
  await step('3D 회전 키 넣기')
  await page.keyboard.press('End')
  await field('3D 회전 Y').click()
  await page.keyboard.press('Control+a')
  await page.keyboard.type('60')
  await page.keyboard.press('Enter')
  await step('3D 회전 Y 바꾸기')
  const { transform_3d } = (await layers()).find(layer => layer.transform_3d)
  assert.deepEqual(
    transform_3d.channels['rotation.y'].keys.map(({ value }) => value),
    [0, 60],
  )
  await page.keyboard.press('Home')
})

test('letters come one by one, and go along with their layer', { timeout: 60000 }, async () => {
  const { x, y } = await boxOf(page.locator('.room canvas'))
  await page.keyboard.press('t')
  await page.mouse.click(x + 80, y + 330)
  await page.getByRole('textbox', { name: '글', exact: true }).waitFor()
  await page.keyboard.type('가나다')
  await page.keyboard.press('Escape')
  await step('글 쓰기')
  await page.getByRole('button', { name: '글자 움직임' }).click()
  await page.getByRole('button', { name: '떠오르기' }).click()
  await step('글자 차례로 떠오르기')
  await page.getByRole('treeitem', { name: '글자 · 이동' }).waitFor()
  const starts = async () =>
    (await layers())
      .at(-1)
      .char_channels.filter(({ prop }) => prop === 'opacity')
      .map(({ keys }) => keys[0].time)
  const before = await starts()
  assert.equal(before.length, 3)
  assert.ok(before[0] < before[1] && before[1] < before[2])
  await page.getByRole('button', { name: '한 프레임 앞으로' }).click()
  await page.keyboard.press('[')
  await step('레이어 옮기기')
  for (const [index, time] of (await starts()).entries()) assert.ok(time > before[index])
})

test('fields change the letters that are chosen, and only these', { timeout: 60000 }, async () => {
  const text = page.getByRole('textbox', { name: '글', exact: true })
  await text.click()
  await page.keyboard.press('Control+End')
  await page.keyboard.press('Shift+ArrowLeft')
  await page.getByText('“다”만 바뀝니다').waitFor()
  const size = async value => {
    await field('글자 크기').click()
    await page.keyboard.press('Control+a')
    await page.keyboard.type(value)
    await page.keyboard.press('Enter')
    await step('글자 크기 바꾸기')
  }
  const sizes = async () => {
    const { props, text_styles } = (await layers()).at(-1)
    return [props['font.size'], text_styles]
  }
  const [whole] = await sizes()
  await size('90')
  assert.deepEqual(await sizes(), [whole, [{ start: 2, end: 3, props: { 'font.size': 90 } }]])
  assert.equal(await field('글자 크기').getAttribute('aria-valuenow'), '90')
  await page.getByRole('button', { name: '모든 글자' }).click()
  assert.equal(await field('글자 크기').getAttribute('aria-valuenow'), `${whole}`)
})

test('a press means the shape that is drawn there, and its group', { timeout: 60000 }, async () => {
  const { x, y } = await boxOf(page.locator('.room canvas'))
  await page.keyboard.press('e')
  await drag([x + 420, y + 250], [x + 520, y + 350])
  await step('타원 그리기')
  await page.keyboard.press('e')
  await drag([x + 490, y + 320], [x + 590, y + 420])
  await page.locator('[role=treeitem]', { hasText: '타원' }).nth(1).waitFor()
  const place = async (dx, dy) => {
    await page.keyboard.press('Escape')
    await page.mouse.click(x + dx, y + dy)
    return Number(await field('위치 X').getAttribute('aria-valuenow'))
  }
  const [upper, lower] = [await place(500, 330), await place(510, 340)] // both points are in both boxes
  assert.ok(upper < lower)

  const selected = name => page.getByRole('treeitem', { name, selected: true }).waitFor()
  // The grips of a small layer reach over what is beside it.
  await page.keyboard.press('r')
  await drag([x + 452, y + 282], [x + 458, y + 288])
  await step('사각형 그리기')
  const [gripX, gripY] = await middle(page.locator('[data-grip="1,1"] .grip'))
  await page.mouse.move(gripX + 8, gripY + 8)
  await page.locator('.room .hint').waitFor()
  await page.mouse.click(gripX + 8, gripY + 8)
  await selected('타원')
  await page.keyboard.press('Control+z')
  await step('타원 그리기')

  await page.mouse.click(x + 460, y + 280, { modifiers: ['Control'] })
  await page.keyboard.press('Control+g')
  await step('그룹으로 묶기')
  await page.keyboard.press('Escape')
  await page.mouse.click(x + 460, y + 280)
  await selected('그룹')
  await page.mouse.dblclick(x + 460, y + 280)
  await selected('타원')
  await page.keyboard.press('Control+z')
  await page.keyboard.press('Control+z')
  await page.keyboard.press('Control+z')
  assert.deepEqual(faults, [])
})
