// Drags that are easily lost: those that hide their own handle, and those that end before the program knows what was
// pressed. PAGE_SERVER names the program that serves the pages.
import assert from 'node:assert/strict'
import { before, test } from 'node:test'
import { address, boxOf, faults, page, startPages } from './program.mjs'

before(() => startPages())

const press = keys => page.keyboard.press(keys)
const step = label => page.locator('.hist [aria-current=true]', { hasText: label }).waitFor()
const value = async name =>
  Number(await page.getByRole('spinbutton', { name, exact: true }).first().getAttribute('aria-valuenow'))
const middle = async locator => {
  const { x, y, width, height } = await boxOf(locator)
  return [x + width / 2, y + height / 2]
}
// `halfway` is called before the last moves, which a lost handle would miss.
async function drag([x, y], [dx, dy], halfway = () => {}) {
  await page.mouse.move(x, y)
  await page.mouse.down()
  await page.mouse.move(x + dx / 2, y + dy / 2, { steps: 3 })
  await page.mouse.move(x + dx, y + dy, { steps: 3 })
  await halfway()
  await page.mouse.move(x + dx + 1, y + dy)
  await page.mouse.move(x + dx, y + dy)
  await page.mouse.up()
}

test('on the design canvas', { timeout: 120000 }, async () => {
  await page.goto(new URL('/design', address).href)
  const canvas = page.locator('[data-canvas]')
  await canvas.waitFor()
  const { x, y } = await boxOf(canvas)

  // Short sides have no grip.
  await press('r')
  await drag([x + 300, y + 150], [160, 80])
  await step('사각형 그리기')
  const grip = page.locator('[data-grip="1,0"] .grip')
  await page.keyboard.down('Shift')
  await drag(await middle(grip), [-100, 0], () => grip.waitFor({ state: 'hidden' }))
  await page.keyboard.up('Shift')
  await step('크기 바꾸기')
  assert.deepEqual([await value('너비'), await value('높이')], [60, 30])

  // The last step of a gradient is dragged away.
  await page.getByRole('button', { name: '단색', exact: true }).first().click()
  await page
    .getByRole('menuitemcheckbox', { name: /선형/ })
    .or(page.getByRole('menuitem', { name: /선형/ }))
    .click()
  await page.getByRole('button', { name: '채우기 색 고치기' }).click()
  const dialog = page.getByRole('dialog', { name: '채우기 색' })
  await dialog.locator('.steps .ramp').click()
  const stops = dialog.locator('.stops button')
  await stops.nth(2).waitFor()
  await drag(await middle(stops.nth(2)), [0, 90], () => stops.nth(2).waitFor({ state: 'detached' }))
  await step('채우기 바꾸기')
  assert.equal(await stops.count(), 2)
  await press('Escape')

  // A handle is pulled into its point, which makes the curve straight.
  await press('p')
  await page.mouse.click(x + 200, y + 460)
  await drag([x + 300, y + 400], [40, -40])
  await press('Enter')
  await press('v')
  await page.mouse.dblclick(x + 200, y + 460)
  await page.locator('[data-vertex="1"]').click()
  await drag([x + 260, y + 440], [40, -40])
  await step('곡선 바꾸기')
  // A point is moved to the height of the other, which makes the path a line.
  await drag([x + 300, y + 400], [0, 60])
  await step('점 옮기기')
  assert.equal(await value('높이'), 0)
})

test('in the film editor', { timeout: 120000 }, async () => {
  await page.goto(address)
  await page.getByRole('button', { name: /^새 영상, 가로/ }).click()
  await page.getByRole('button', { name: /^장면 1/ }).waitFor()
  const { x, y } = await boxOf(page.locator('.room canvas'))
  await press('r')
  await drag([x + 100, y + 100], [160, 120])
  await step('사각형 그리기')
  const grip = page.locator('[data-grip="0,1"] .grip')
  await page.keyboard.down('Shift')
  await drag(await middle(grip), [0, -100], () => grip.waitFor({ state: 'hidden' }))
  await page.keyboard.up('Shift')
  await step('크기 바꾸기')
  await press('Control+z')
  await step('사각형 그리기')

  // The anchor is only shown in the middle of a layer while its own tool is chosen.
  const anchor = page.locator('[data-anchor]')
  await press('y')
  const [left, top] = await middle(anchor)
  await drag([left, top], [60, 40])
  await step('기준점 옮기기')
  await press('v')
  while (Math.abs((await middle(anchor))[0] - left - 60) > 2); // the viewer follows a moment later
  await drag([left + 60, top + 40], [-60, -40], () => anchor.waitFor({ state: 'hidden' }))
  await page.locator('.hist', { hasText: /기준점 옮기기[^]*기준점 옮기기/ }).waitFor()

  // Only the program knows which layer in space was pressed. Its answer comes after the pointer was released.
  await page.getByRole('button', { name: '공간' }).click()
  await page.getByRole('menuitem', { name: '3D' }).click()
  await step('3D 공간 바꾸기')
  await press('Escape')
  await page.getByRole('treeitem', { name: '사각형', selected: false }).waitFor()
  let release
  const released = new Promise(done => (release = done))
  await page.route('**/ipc/stage_pick', route => released.then(() => route.continue()))
  await drag([x + 140, y + 130], [50, 0])
  release()
  await step('위치 옮기기')
  assert.deepEqual(faults, [])
})
