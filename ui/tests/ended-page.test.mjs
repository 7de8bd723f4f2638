// The editor's page ends while a cut film is open: everything that the film holds is still seen and exported. A module that
// really was the cause is left out only after asking. APP_DRIVER names the program, PICTURES a folder for screenshots.
import assert from 'node:assert/strict'
import { execFileSync } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { before, test } from 'node:test'
import { setTimeout as sleep } from 'node:timers/promises'
import { call, program, run, shot, startWindow, until } from './program.mjs'

before(async () => {
  await startWindow()
  await until(`!!document.querySelector('.home')`)
})

const clip = (id, module_id, layer, params = {}) => ({
  ...{ id, label: id, module_id, kind: 'ui-component', layer, muted: false, start_frame: 0, end_frame: 90, params },
  ...{ force_wireframe: false, gizmo_bounds: null, transform: null, keyframes: [] },
})
const spec = {
  ...{ version: 1, title: '섬', width: 320, height: 180, fps: 30, total_frames: 90, half_open: true },
  ...{ background_color: '#000000', accent_color: '#FF9A5C', screens: [] },
  tracks: [clip('title', 'basic-text', 2, { text: '솔섬', size: 40, textColor: '#FFFFFF' }), clip('box', 'own-box', 1)],
}
const box = {
  ...{ id: 'own-box', kind: 'ui-component', title: '내 상자', format: 'html', css: '', js: '', params_schema: [] },
  html: '<div style="position:absolute;left:0;top:0;width:20%;height:20%;background:#00FF00"></div>',
}

// The page's processes are children of the program. Those of unseen windows have parents of their own.
function endPage() {
  const children = execFileSync('ps', ['--ppid', `${program.child.pid}`, '-o', 'pid=,comm='])
    .toString()
    .split('\n')
  const pages = children.filter(line => line.includes('WebKitWebProces')).map(line => parseInt(line))
  assert.ok(pages.length)
  for (const page of pages) process.kill(page, 'SIGKILL')
}
const tool = async (name, args) => JSON.parse((await call('agent_chat_tool', { name, args })).text)
const button = (name, within = 'document') =>
  `[...${within}.querySelectorAll('button')].find(each => each.textContent.trim() === '${name}' && !each.disabled)`
const press = async (name, within) => {
  await until(`!!${button(name, within)}`)
  await run(`${button(name, within)}.click(); 1`)
}
const isOpen = `!!document.querySelector('canvas[aria-label="클립"]') && document.querySelectorAll('iframe').length > 0`

// Tells whether a picture of the film shows its title and the box.
async function still(name) {
  const path = join(program.data, `${name}.png`)
  const { left_out_modules = [] } = await tool('render_video', { action: 'still', frame: 45, path })
  const pixels = execFileSync('ffmpeg', ['-v', 'error', '-i', path, '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-'])
  const has = (...color) => {
    for (let at = 0; at < pixels.length; at += 3)
      if (color.every((value, part) => pixels[at + part] === value)) return true
    return false
  }
  return { title: has(255, 255, 255), box: has(0, 255, 0), left_out_modules }
}
const whole = { title: true, box: true, left_out_modules: [] }

test('a film is whole after its page has ended', { timeout: 180000 }, async () => {
  await call('foundry_save_module', { module: box })
  const id = await call('editor_project_create', { spec })
  await run(`setTimeout(() => location.assign('/editor?project=${id}')); 1`)
  await until(isOpen)
  assert.deepEqual(await still('before'), whole)

  await program.ask({ do: 'key', keys: 'space' }) // plays
  await sleep(500)
  endPage()
  await sleep(500)
  await until(isOpen)
  await until(`document.body.innerText.includes('편집기가 멈춰서 다시 열었습니다')`)
  await until(`!document.body.innerText.includes('다시 켜기')`)
  await shot('ended-again', 'main')
  assert.deepEqual(await still('after'), whole)
})

test('what is switched off is said everywhere, and left out only after asking', { timeout: 180000 }, async () => {
  const id = await run(`new URLSearchParams(location.search).get('project')`)
  const [{ updated_at: changed }] = await call('foundry_list_modules')
  const off = JSON.stringify([{ film: id, module: box.id, title: box.title, changed, frame: 0 }])
  await run(`localStorage.setItem('cut-off', ${JSON.stringify(off)}); setTimeout(() => location.assign('/')); 1`)
  await until(`document.body.innerText.includes('내 상자') && !!${button('다시 켜기')}`)
  await shot('ended-home', 'main')

  await run(`[...document.querySelectorAll('.film')].find(each => each.textContent.includes('섬')).click(); 1`)
  await until(isOpen)
  await until(`!!${button('다시 켜기')}`)
  await shot('ended-film', 'main')
  assert.deepEqual(await still('off'), { title: true, box: false, left_out_modules: ['내 상자'] })

  await program.ask({ do: 'key', keys: 'Control+m' })
  const dialog = `document.querySelector('dialog')`
  await until(`!!${dialog} && !!${button('빼고 내보내기', dialog)}`)
  await shot('ended-export', 'main')
  assert.equal(await run(`!!${button('내보내기', dialog)}`), false)
  await press('다시 켜기', dialog)
  await press('내보내기', dialog)
  await until(`!document.body.innerText.includes('다시 켜기')`)
  assert.deepEqual(await still('on'), whole)
})

test('a draft that ran when the page ended only runs again when somebody wants it', { timeout: 180000 }, async () => {
  const wait = 'for (const end = Date.now() + 2000; Date.now() < end;);'
  const draft = { sources: { html: box.html, css: '', js: wait, fields: '[]' }, track: null }
  const drafts = JSON.stringify(JSON.stringify({ [box.id]: draft }))
  const address = await run(
    `localStorage.setItem('cut-drafts', ${drafts}), setTimeout(() => location.reload()), location.href`,
  )
  const runs = `document.body.innerText.includes('시험 실행 중입니다')`
  const open = () => tool('edit_module_code', { action: 'open', module_id: box.id })
  await sleep(1000)
  await until(isOpen)
  await open()
  await until(runs)
  endPage()
  await sleep(1000)
  await until(`!!document.querySelector('button')`)
  await run(`setTimeout(() => location.assign('${address}')), 1`)
  await until(isOpen)
  await open()
  await until(`document.body.innerText.includes('시험 실행하다가 편집기가 멈췄습니다')`)
  await shot('ended-draft', 'main')
  assert.equal(await run(runs), false)
  await press('다시 실행')
  await until(runs)
})
