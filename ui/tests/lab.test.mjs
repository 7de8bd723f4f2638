// The page that measures the viewer, in a real browser. Its film opens and reacts, and every method delivers frames.
import assert from 'node:assert/strict'
import { existsSync, readFileSync } from 'node:fs'
import { before, test } from 'node:test'
import { page, program, startPages } from './program.mjs'

before(() => startPages('/stage2-lab'))

async function report(button) {
  await page.getByRole('button', { name: button }).click()
  const saved = page.getByRole('status').filter({ hasText: /report-.*\.json/ })
  await saved.waitFor({ timeout: 120000 })
  const file = await saved.innerText()
  assert.ok(file.startsWith(program.data) && existsSync(file))
  return JSON.parse(readFileSync(file, 'utf8')).result
}

test('the viewer measured', { timeout: 300000 }, async () => {
  const steps = await report('영상 확인')
  assert.deepEqual(
    steps.filter(({ ok }) => !ok),
    [],
  )
  assert.equal(steps.length, 15)
  assert.equal(steps.find(({ name }) => name === '가운데 누르기').answer.layer, 'lake-view')

  const rows = await report('전송 재기')
  assert.deepEqual(
    rows.map(({ way }) => way),
    ['jpeg', 'channel', 'invoke'],
  )
  for (const row of rows) assert.ok(row.fps > 0 && row.late >= 0 && row.scrub > 0, JSON.stringify(row))
})
