// Marks words in the text of a long recording and cuts them out of the film. The transcript is made up. PAGE_SERVER names
// the program.
import assert from 'node:assert/strict'
import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { before, test } from 'node:test'
import { boxOf, call, faults, page, program, shot, startPages } from './program.mjs'

before(() => startPages('/'))

const minutes = 20
const words = Array.from({ length: minutes * 120 }, (_, at) => ({ text: `말${at}`, start: at / 2, end: at / 2 + 0.45 }))

test('words are marked by pointer and keys, without looking at all others', { timeout: 120000 }, async () => {
  const clip = (id, kind, layer) => ({
    ...{ id, label: id, kind, module_id: kind, layer, muted: false, start_frame: 0, end_frame: minutes * 1800 },
    ...{ source_offset: 0, source_span: minutes * 60, link_id: 'both', force_wireframe: false },
    ...{ gizmo_bounds: null, transform: null, keyframes: [] },
  })
  const spec = {
    ...{ version: 1, title: '말', width: 320, height: 180, fps: 30, total_frames: minutes * 1800, half_open: true },
    ...{ background_color: '#000000', accent_color: '#FF9A5C', screens: [], tracks: [] },
  }
  const id = await call('editor_project_create', { spec })
  const path = join(program.data, 'talk.wav')
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', `aevalsrc=0:s=8000:d=${minutes * 60}`, path])
  const [media] = await call('editor_media_import', { projectId: id, paths: [path] })
  const tracks = [{ ...clip('voice', 'audio', 0), params: { media_id: media.id } }]
  await call('editor_project_save', { id, spec: { ...spec, job_id: id, tracks }, manual: false })

  await page.route('**/ipc/editor_speech', route => route.fulfill({ json: { words, pauses: [], language: 'ko' } }))
  await page.evaluate(heard => localStorage.setItem('cut-heard', heard), JSON.stringify([`${media.id} ${media.path}`]))
  await page.goto(new URL(`/editor?project=${id}`, page.url()).href)
  await page.getByRole('tab', { name: '말', exact: true }).click()
  const word = at => page.locator(`[data-at="${at}"]`)
  const cut = page.getByRole('button', { name: '영상에서 잘라 내기' })
  await word(2).waitFor()
  await page.evaluate(() => {
    window.compared = 0
    const { compareBoundaryPoints } = Range.prototype
    Range.prototype.compareBoundaryPoints = function (...asked) {
      window.compared++
      return compareBoundaryPoints.apply(this, asked)
    }
  })

  const [from, to] = [await boxOf(word(2)), await boxOf(word(21))]
  await page.mouse.move(from.x + 1, from.y + 9)
  await page.mouse.down()
  await page.mouse.move(to.x + to.width - 1, to.y + 9, { steps: 20 })
  await page.mouse.up()
  await cut.waitFor()
  await page.keyboard.press('Shift+ArrowRight') // only touches the next word
  await page.keyboard.press('Shift+ArrowRight')
  await shot('words-marked')
  assert.ok((await page.evaluate(() => window.compared)) < 500)
  await page.keyboard.press('Delete')
  await word(2).getByText('말22', { exact: true }).waitFor()
  await page.keyboard.press('Control+s')
  await page.getByText('버전으로 저장했습니다').waitFor()
  const { total_frames } = await call('foundry_get_composition', { jobId: id })
  assert.equal(total_frames, minutes * 1800 - 299) // from second 1 to 10.95

  // Whole paragraphs can be marked, with ends that lie in no word.
  await page.evaluate(() => getSelection().selectAllChildren(document.querySelector('.paragraph')))
  await cut.waitFor()
  await page.evaluate(() => getSelection().removeAllRanges())
  await cut.waitFor({ state: 'detached' })
  assert.deepEqual(faults, [])
})
