// A library with many videos, in a real browser. It returns to the same place, its tools stay visible, and the search
// also covers what was learned from the videos. PAGE_SERVER names the program.
import assert from 'node:assert/strict'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'node:test'
import { address, button, faults, page, program, startPages } from './program.mjs'

// Imports folders from elsewhere.
function addVideo(number) {
  const id = `v${number}`
  const folder = join(program.data, 'videos', id)
  const job = { id, title: `영상 ${number}`, created_at: 1e12 + number, source: `/films/${number}.mp4` }
  mkdirSync(join(folder, 'frames'), { recursive: true })
  writeFileSync(join(folder, 'meta.json'), JSON.stringify(job))
  writeFileSync(join(folder, 'result.json'), JSON.stringify({ ...job, transcript: [], moments: [], notes: [] }))
}

test('a long list keeps its place and its tools', { timeout: 120000 }, async () => {
  await startPages()
  for (let number = 100; number < 400; number++) addVideo(number)
  await page.goto(new URL('/video', address).href)
  const list = page.locator('.list')
  const inSight = () =>
    list.evaluate(box => {
      const { top, bottom } = box.getBoundingClientRect()
      const places = [...box.querySelectorAll('.card')].map(card => card.getBoundingClientRect())
      return places.filter(place => place.bottom > top && place.top < bottom).length
    })
  await page.getByText('영상 399').waitFor()

  await list.evaluate(box => box.scrollTo(0, 3000))
  await page.getByText('영상 320').hover()
  const place = await list.evaluate(box => box.scrollTop)
  await page.getByText('영상 320').click()
  await page.locator('video, .open').first().waitFor()
  await page.keyboard.press('Escape')
  await page.getByText('영상 320').waitFor()
  assert.equal(await list.evaluate(box => box.scrollTop), place)

  // When something above the list disappears, other rows become visible without any scrolling.
  await list.evaluate(box => box.firstElementChild.insertAdjacentHTML('beforeend', '<p style="height: 3000px">'))
  await list.evaluate(box => box.scrollTo(0, 3000))
  await page.getByText('영상 399').waitFor()
  await list.evaluate(box => box.querySelector('p').remove())
  await page.getByText('영상 320').waitFor()
  assert.ok((await inSight()) > 8)

  await page.keyboard.press('Control+f')
  await page.keyboard.type('없는 말')
  await page.getByText('찾는 영상이 없습니다').waitFor()
  await button('배운 내용에서 찾기').click()
  await button('영상 학습으로').waitFor()
  assert.deepEqual(faults, [])
})
