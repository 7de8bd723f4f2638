// The same font everywhere: a brand has it, a template uses it in a cut film, and so do a design and the layered film
// that the design is sent to. All must draw the same letter. APP_DRIVER names the program.
import assert from 'node:assert/strict'
import { execFileSync } from 'node:child_process'
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { before, test } from 'node:test'
import { call, program, run, shot, startWindow, until, useTools } from './program.mjs'

const family = 'Black Han Sans',
  letter = '섬'
const file = name => join(program.data, name)
const press = (name, within = 'button, a') =>
  until(`(() => {
    const found = [...document.querySelectorAll('${within}')].filter(each => each.innerText.includes('${name}')).at(-1)
    if (found && !found.disabled) found.click()
    return found && !found.disabled
  })()`)

// Returns how much of each field is covered by the only letter of a picture, on a grid of 16 x 16.
function shapeOf(picture) {
  const width = readFileSync(picture).readUInt32BE(16)
  const pixels = execFileSync('ffmpeg', ['-v', 'error', '-i', picture, '-f', 'rawvideo', '-pix_fmt', 'gray', '-'], {
    maxBuffer: 1 << 28,
  })
  const ink = []
  pixels.forEach((value, at) => value > 128 && ink.push([at % width, Math.floor(at / width)]))
  const ends = [0, 1].map(axis =>
    ink.reduce(([low, high], at) => [Math.min(low, at[axis]), Math.max(high, at[axis] + 1)], [1e9, 0]),
  )
  const sizes = ends.map(([low, high]) => high - low)
  const parts = Array(256).fill(0)
  for (const place of ink) {
    const [x, y] = place.map((value, axis) => Math.floor(((value - ends[axis][0]) / sizes[axis]) * 16))
    parts[y * 16 + x] += 256 / (sizes[0] * sizes[1])
  }
  return parts
}
const differ = (a, b) => a.reduce((sum, part, at) => sum + Math.abs(part - b[at]), 0) / 256

before(() => startWindow({ size: '1440x900' }))

test('from a template to brand, design, layered and cut film', { timeout: 240000 }, async () => {
  const colors = { background: '#FFFFFF', text: '#000000', accent: '#000000', second: '#000000' }
  await call('brand_save', { brand: { name: '솔섬', colors, font: family, body_font: family } })
  await until(`document.querySelector('a[href="/templates"]')`)
  await run(`document.querySelector('a[href="/templates"]').click()`)
  await until(`document.querySelector('.kit')?.innerText.includes('솔섬')`)
  await press('알림')
  await press('영상 만들기')
  await until(`location.pathname === '/editor' && location.search.includes('project=')`, 'main', 90)
  const project = () => run(`new URLSearchParams(location.search).get('project')`)
  const film = await call('foundry_get_composition', { jobId: await project() })
  const title = film.tracks.find(({ module_id }) => module_id === 'big-letters')
  const spec = { ...film, tracks: [{ ...title, params: { ...title.params, words: letter } }] }
  const id = await call('editor_project_create', { spec })
  await run(`location.href = '/editor?project=${id}'`)
  const opened = `document.querySelector('[data-area=timeline]')?.innerText.includes('${title.label}')`
  await until(`location.search.includes('${id}') && ${opened}`)
  const use = await useTools()
  await use('render_video', { action: 'still', frame: 60, path: file('cut.png') })
  await shot('cut')

  const fill = color => [{ kind: 'solid', color }]
  const style = { 'font.family': family, 'font.size': 300 }
  const text = { id: 'letter', kind: 'text', x: 80, y: 60, text: letter, style, fills: fill('#ffffffff') }
  const design = {
    format: 1,
    nodes: [{ id: 'sheet', kind: 'frame', w: 500, h: 500, fills: fill('#000000ff'), nodes: [text] }],
  }
  writeFileSync(file('letter.json'), JSON.stringify({ ...design, id: '5f0c1d2e3b4a49688776655443322110' }))
  const args = { name: letter, baseHash: null }
  await program.ask({ do: 'call', name: 'design_files_write', bytes: file('letter.json'), args })
  await run(`location.href = '/design/gallery'`)
  await press(letter, 'a')
  await press('영상으로')
  await press('보내기', 'dialog button')
  await until(`!document.querySelector('dialog')`)
  await program.ask({ do: 'dialog', paths: [file('design.png')] })
  await press('내보내기')
  await press('내보내기', 'dialog button')
  await until(`!document.querySelector('dialog')`)
  const { revision } = await call('stage_document', { name: 'stage_read', args: {} })
  await program.ask({ do: 'call', name: 'stage_still', args: { revision, frame: 0 }, out: file('layered.png') })

  const [cut, ...others] = ['cut', 'design', 'layered'].map(name => shapeOf(file(`${name}.png`)))
  for (const other of others) assert.ok(differ(cut, other) < 0.08, `${differ(cut, other)}`) // other fonts differ by 0.2
})
