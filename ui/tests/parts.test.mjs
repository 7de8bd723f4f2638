// Chooses which part of a horizontal film an upright one shows, in a real browser on the real program.
import assert from 'node:assert/strict'
import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { before, test } from 'node:test'
import { boxOf, call, faults, page, program, shot, startPages } from './program.mjs'

before(() => startPages('/'))

test(
  'a film that fills the picture shows another part when it is moved, up to its edges',
  { timeout: 120000 },
  async () => {
    const path = join(program.data, 'three.png')
    const colors = ['red', 'lime', 'blue'].flatMap(color => ['-f', 'lavfi', '-i', `color=${color}:size=640x1080`])
    execFileSync('ffmpeg', ['-v', 'error', ...colors, '-filter_complex', 'hstack=3', '-frames:v', '1', path])
    const film = {
      version: 1,
      title: '세로',
      aspect_ratio: '9:16',
      width: 1080,
      height: 1920,
      fps: 30,
      total_frames: 90,
    }
    const looks = { background_color: '#FFFFFF', accent_color: '#000000', half_open: true, screens: [], tracks: [] }
    const id = await call('editor_project_create', { spec: { ...film, ...looks } })
    const [{ id: media_id }] = await call('editor_media_import', { projectId: id, paths: [path] })
    const clip = { id: 'a', label: 'a', module_id: 'media', kind: 'media', layer: 1, start_frame: 0, end_frame: 90 }
    const tracks = [{ ...clip, muted: false, params: { media_id, fit: 'cover' } }]
    await call('editor_project_save', { id, spec: { ...film, ...looks, job_id: id, tracks }, manual: true })
    await page.goto(new URL(`/editor?project=${id}`, page.url()).href)

    // Names the colours at the left edge, in the middle and at the right edge of the picture.
    const picture = page.locator('[data-area="viewer"] .picture')
    const seen = async () => {
      const out = execFileSync(
        'ffmpeg',
        ['-v', 'error', '-i', '-', '-vf', 'scale=out_range=full,format=rgb24', '-f', 'rawvideo', '-'],
        {
          input: await picture.screenshot(),
          maxBuffer: 1e8,
        },
      )
      const { width, height } = await boxOf(picture)
      const across = Math.round(out.length / 3 / Math.round(height))
      const row = Math.floor(height / 4) * across
      return [3, Math.round(width / 2), across - 4]
        .map(x => [...out.subarray(3 * (row + x), 3 * (row + x) + 3)].map(value => (value > 128 ? 1 : 0)).join(''))
        .join(' ')
    }
    const shows = async wanted => {
      for (let turn = 0; turn < 100 && (await seen()) !== wanted; turn++) await page.waitForTimeout(50)
      assert.equal(await seen(), wanted)
    }
    const [red, green, blue] = ['100', '010', '001'].map(color => `${color} ${color} ${color}`)
    await shows(green)
    await page.locator('canvas[aria-label="클립"]').click({ position: { x: 60, y: 40 } })
    await page.locator('[data-area="viewer"] polygon').first().waitFor({ state: 'attached' })
    const { x, y, width, height } = await boxOf(picture)
    const drag = async by => {
      await page.mouse.move(x + width / 2, y + height / 2)
      await page.mouse.down()
      await page.mouse.move(x + width / 2 + by, y + height / 2 + 60, { steps: 5 })
    }
    await drag(600)
    await shows(red)
    await page.keyboard.press('Escape')
    await page.mouse.up()
    await shows(green)
    await drag(-600)
    await page.mouse.up()
    await shows(blue)
    await shot('part')
    await page.getByRole('spinbutton', { name: '위치 X' }).click()
    await page.keyboard.press('Control+a')
    await page.keyboard.type('1100')
    await page.keyboard.press('Enter')
    await shows(red)
    await page.keyboard.press('Control+z')
    await page.keyboard.press('Control+z')
    await shows(green)
    assert.deepEqual(faults, [])
  },
)
