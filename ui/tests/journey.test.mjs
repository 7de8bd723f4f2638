// Somebody's first film, in a real browser on the real program: create, draw, change, undo, play, save, export.
// PAGE_SERVER names the program that serves the pages, CHROMIUM a browser other than Debian's.
import assert from 'node:assert/strict'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { before, test } from 'node:test'
import { boxOf, faults, page, program, startPages } from './program.mjs'

before(() => startPages('/'))

const value = name => page.getByRole('spinbutton', { name, exact: true }).first()
const steps = () => page.locator('.hist button').allInnerTexts()

test('a first film', { timeout: 180000 }, async () => {
  await page.getByRole('button', { name: /^새 영상, 가로/ }).click()
  await page.getByRole('button', { name: /^장면 1/ }).waitFor()

  await page.keyboard.press('r')
  const picture = await boxOf(page.locator('.room canvas'))
  await page.mouse.move(picture.x + 100, picture.y + 100)
  await page.mouse.down()
  await page.mouse.move(picture.x + 300, picture.y + 200, { steps: 4 })
  await page.mouse.up()
  await page.getByRole('treeitem', { name: /사각형/ }).waitFor()

  await value('불투명도').click()
  await page.keyboard.type('40+10')
  await page.keyboard.press('Enter')
  await page.getByText('불투명도 바꾸기').waitFor()
  assert.equal(await value('불투명도').getAttribute('aria-valuenow'), '50')
  await page.keyboard.press('Control+z')
  await page.waitForFunction(
    () => document.querySelector('[aria-label="불투명도"]')?.getAttribute('aria-valuenow') === '100',
  )
  assert.match((await steps()).join(), /사각형 그리기/)

  const clock = () => page.getByRole('button', { name: /^지금/ }).innerText()
  await page.locator('.room').click({ position: { x: 4, y: 4 } })
  await page.keyboard.press('Space')
  await page.waitForFunction(() => !document.querySelector('button.time')?.textContent?.startsWith('0:00:0'))
  await page.keyboard.press('Space')
  assert.notEqual(await clock(), '0:00:00')

  await page.keyboard.press('Control+s')
  await page.getByLabel('영상 이름').fill('첫 영상')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: '첫 영상', exact: true }).waitFor()
  await page.getByLabel('영상 이름').waitFor({ state: 'detached' }) // until then, keys belong to that dialog

  await page.keyboard.press('Control+m')
  await page.getByRole('dialog', { name: '내보내기' }).getByRole('button', { name: '확인용' }).click()
  await page.getByRole('dialog').getByRole('button', { name: '내보내기' }).click()
  await page.getByRole('button', { name: /첫 영상.*폴더에서 보기/ }).waitFor({ timeout: 120000 })
  assert.ok(existsSync(join(program.data, 'stage-projects', 'exports', '첫 영상.mp4')))
  assert.deepEqual(faults, [])
})

test('every property, part and choice has a short name', async () => {
  const read = path => JSON.parse(readFileSync(new URL(path, import.meta.url), 'utf8'))
  const labels = { ...read('../src/film/document/labels.json'), ...read('../effects/effects.json') }
  const known = (...names) => names.some(name => name in labels)
  const missing = []
  const look = (defs, part, isName = () => false) => {
    for (const { name, label, choices = [] } of defs) {
      if (!isName(label, name) && !known(`${part}.${name}`, `*.${name}`, name)) missing.push(`${part}.${name}`)
      for (const choice of choices)
        if (!known(`${part}.${name}=${choice}`, `${name}=${choice}`, `*=${choice}`))
          missing.push(`${part}.${name}=${choice}`)
    }
  }
  const props = args => program.ask({ do: 'call', name: 'stage_document', args: { name: 'stage_props', args } })
  for (let offset = 0; offset !== null;) {
    const { parts, next_offset } = await props({ kind: 'parts', offset })
    for (const { kind, props } of parts) {
      if (!known(kind)) missing.push(kind)
      // Short labels are names as well. Those of effects aren't Korean.
      look(props, kind, (label, name) => label !== name && label.length <= 7)
    }
    offset = next_offset
  }
  for (const kind of ['shape', 'solid', 'text', 'media', 'group', 'artboard']) look((await props({ kind }))[kind], kind)
  assert.deepEqual(missing, [])
})
