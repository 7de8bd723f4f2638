import { test } from 'node:test'
import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { startPages, button, page, address, call, faults, program } from './program.mjs'
const lanes = () => page.locator('canvas[aria-label="클립"]')
const film = (name, color) => {
  const path = join(program.data, name)
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', `color=${color}:size=320x180:rate=30:duration=3`, '-f', 'lavfi', '-i', 'sine=frequency=440:duration=3', '-pix_fmt', 'yuv420p', path])
  return path
}
test('x', { timeout: 180000 }, async () => {
  await startPages('/')
  const id = await call('editor_project_create', { spec: { version: 1, title: 'x', aspect_ratio: '16:9', width: 1920, height: 1080, fps: 30, total_frames: 270, tracks: [] } })
  await call('editor_media_import', { projectId: id, paths: [film('red.mp4', 'red'), film('green.mp4', 'green'), film('blue.mp4', 'blue'), film('gold.mp4', 'gold')] })
  await page.goto(new URL(`/editor?project=${id}`, address).href)
  for (const name of ['red', 'green', 'blue', 'gold']) { await page.getByText(name, { exact: true }).first().dblclick(); await page.keyboard.press('End') }
  let n = 0
  const told = async what => {
    await sleep(2600)
    const { tracks, fps } = await call('foundry_get_composition', { jobId: id })
    const toasts = await page.locator('[role=status], .toast').allInnerTexts()
    console.log(what, '→', tracks.filter(c => c.kind === 'media').sort((a, b) => a.layer - b.layer || a.start_frame - b.start_frame).map(c => `V${c.layer} ${c.label.slice(0, 4)} ${c.start_frame}-${c.end_frame}${c.transition_in ? ' T' : ''}`).join(' | '), '::', toasts.join(' / '))
    await page.screenshot({ path: `/tmp/cuts/p/odd-${n++}.png` })
  }
  const xOf = async frame => { const { total_frames } = await call('foundry_get_composition', { jobId: id }); const box = await lanes().boundingBox(); return [box.x + 16 + (frame / (total_frames * 1.04 + 30)) * (box.width - 32), box.y + 40] }
  const drag = async (from, to, dy = 0) => { const [a, b] = [await xOf(from), await xOf(to)]; await page.mouse.move(...a); await page.mouse.down(); await page.mouse.move(b[0], b[1] + dy, { steps: 6 }); await page.mouse.up() }
  let base = ''
  const now = async () => JSON.stringify((await call('foundry_get_composition', { jobId: id })).tracks.map(c => [c.id, c.start_frame, c.end_frame, c.layer, c.transition_in, c.params]))
  const undo = async () => { for (let i = 0; i < 5 && (await now()) !== base; i++) { await page.keyboard.press('Escape'); await page.keyboard.press('Control+z'); await sleep(2600) } if ((await now()) !== base) console.log('NOT UNDONE') }
  await page.keyboard.press('Escape')
  await page.mouse.click(...await xOf(45)); 
  await told('placed')
  await page.keyboard.press('Control+a'); await page.keyboard.press('Control+t'); await told('transition with all')
  for (const [a] of [[90], [180], [270]]) {
    await page.keyboard.press('Escape')
    const [x] = await xOf(a)
    const b = page.locator('button[aria-label="컷 전환 넣기"]').first()
    if (await b.count()) { await lanes().hover(); await b.click({ force: true }); await page.getByRole('menuitem', { name: '겹쳐 녹이기' }).click() }
  }
  await told('transitions'); base = await now()
  await page.mouse.click(...await xOf(135)); await drag(135, 30); await told('green before red'); await undo()
  await page.keyboard.press('Escape'); await drag(135, 175); await told('green a little right'); await undo()
  await page.keyboard.press('Escape'); await page.mouse.click(...await xOf(135)); await page.keyboard.press('Shift+Delete'); await told('ripple delete green'); await undo()
  await page.mouse.click(...await xOf(135)); await page.keyboard.press('Delete'); await told('delete green'); await undo()
  await page.mouse.click(...await xOf(135)); await page.keyboard.press('Control+d'); await told('duplicate green'); await undo()
  await page.mouse.click(...await xOf(135)); await page.keyboard.press('Control+x'); await told('cut green'); await page.keyboard.press('Control+v'); await told('paste'); await undo(); await undo()
  await page.mouse.click(...await xOf(135)); await drag(135, 135, -60); await told('green up'); await undo()
  await told('undone')
  await page.mouse.click(...await xOf(135)); await page.getByRole('spinbutton', { name: '빠르기' }).first().click().catch(() => {}); await page.keyboard.type('200'); await page.keyboard.press('Enter'); await told('green twice as fast'); await undo()
  await page.keyboard.press('Escape'); await page.mouse.click(...await xOf(45)); await page.mouse.click(...await xOf(45)); await page.keyboard.down('Shift'); await page.mouse.click(...await xOf(135)); await page.keyboard.up('Shift'); await drag(45, 75); await told('red and green right'); await undo()
  await drag(178, 150); await told('trim'); await undo()
  console.log(faults)
})
