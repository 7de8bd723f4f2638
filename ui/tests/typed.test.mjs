// Whatever somebody types is there again, however the program ends: by its menu, by a signal as when the computer shuts
// down, or because the page's process dies. One field of each page gets a text, and is never left by hand. APP_DRIVER
// names the program, PICTURES a folder for screenshots.
import assert from 'node:assert/strict'
import { execFileSync } from 'node:child_process'
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { before, test } from 'node:test'
import { setTimeout as sleep } from 'node:timers/promises'
import { call, found, press, program, run, shot, startWindow, until, useTools } from './program.mjs'

const keys = text => program.ask({ do: 'key', keys: text })
const go = path =>
  run(`history.pushState(null, '', '${path}'); dispatchEvent(new PopStateEvent('popstate')); location.pathname`)
async function type(text) {
  await until(`document.activeElement.matches('input, textarea, [contenteditable=plaintext-only]')`)
  await keys([...text].join(' '))
  await until(`(field => (field.value ?? field.innerText).includes('${text}'))(document.activeElement)`)
}

async function ended(end) {
  const { child } = program
  const exit = new Promise(done => child.once('exit', done))
  await end(child)
  await exit
  await startWindow()
  await until(`window.hear && document.querySelector('button')`)
}
const ends = {
  quit: () => ended(() => keys('Control+q')),
  signal: () => ended(child => child.kill('SIGTERM')),
  // The program goes on and loads the page again. Some pages keep what is typed every few seconds.
  async page() {
    await sleep(3500)
    await run('window.old = true')
    const children = execFileSync('ps', ['-o', 'pid=,comm=', '--ppid', program.child.pid], { encoding: 'utf8' })
    for (const [, id] of children.matchAll(/(\d+) WebKitWebProces/g)) process.kill(Number(id), 'SIGKILL')
    await until(`window.hear && !window.old && document.querySelector('button')`)
  },
}

// ---- A field of each page, and where its text is afterwards

const inField = (path, selector, open = async () => {}) => ({
  async write(text) {
    await go(path)
    await open()
    await press(selector)
    await type(text)
    await sleep(1500) // a busy disk takes its time
  },
  async find(text) {
    await go(path)
    await until(`[...document.querySelectorAll('${selector}')].some(each => each.value.includes('${text}'))`)
  },
})
async function writeOnPicture(text, picture) {
  await keys('t')
  await press(picture)
  await type(text)
}
// Returns the names of files with a text.
const filesWith = (folder, text) =>
  readdirSync(join(program.data, folder), { withFileTypes: true }).flatMap(file =>
    file.isFile() && readFileSync(join(program.data, folder, file.name), 'utf8').includes(text) ? file.name : [],
  )

const video = 'learned'
let cut
const pages = {
  'a cut film': {
    async write(text) {
      await go(`/editor?project=${cut}`)
      const use = await useTools()
      await until(`document.querySelector('canvas')`)
      await use('upsert_node', { track_id: 'a', label: '제목' }) // this selects it
      await press('textarea[data-words]')
      await type(text)
    },
    async find(text) {
      const { tracks } = await call('foundry_get_composition', { jobId: cut })
      assert.ok(tracks[0].params.text.includes(text), tracks[0].params.text)
    },
  },
  'a design': {
    async write(text) {
      await go('/design')
      await until(`document.querySelector('canvas')`)
      await writeOnPicture(text, 'canvas')
    },
    // The first page lists the copy.
    async find(text) {
      await go('/')
      await until(`${found('.art button', '새 디자인 복구')}?.innerText`)
      assert.ok(filesWith('design-projects', text).length, text)
    },
  },
  'a correction in the video library': inField(`/video?open=${video}`, '.body textarea', async () => {
    await until(`document.querySelector('.body h2, .body textarea')`)
    if (await run(`!!${found('button', '고치기')}`)) await press('button', '고치기')
  }),
  'a brand': inField('/brand', 'textarea'),
  'a template': inField('/templates', '.slots input'),
  'a wish for a sound': inField('/sound', 'textarea'),
  'a text to be read aloud': inField('/sound/voice', 'textarea'),
  // The last one, since each start offers its unsaved changes.
  'a layered film': {
    async write(text) {
      await go('/editor')
      const isEmpty = `document.body.innerText.includes('아직 장면이 없습니다')`
      await until(`${isEmpty} || document.querySelector('.axis')`)
      if (await run(isEmpty)) await press('.room button, button.main', '장면 더하기')
      await until(`!${isEmpty}`)
      await writeOnPicture(text, '.room')
    },
    // The next start offers a copy of the unsaved film. If only the page has ended, the film is still open.
    async find(text, end) {
      if (end !== 'page') await press('[role=dialog] button', '열기')
      await until(`${found('[role=treeitem]', text)}?.innerText`)
    },
  },
}

before(async () => {
  await startWindow()
  await until(`window.hear && document.querySelector('button')`)
  const clip = { id: 'a', label: '제목', module_id: 'basic-text', kind: 'ui-component', layer: 1 }
  const tracks = [{ ...clip, start_frame: 0, end_frame: 90, params: { text: '' }, keyframes: [], muted: false }]
  const spec = { width: 1920, height: 1080, fps: 30, total_frames: 90, title: 'typed', tracks }
  cut = await call('editor_project_create', { spec })

  const folder = join(program.data, 'videos', video)
  mkdirSync(folder, { recursive: true })
  writeFileSync(join(folder, 'meta.json'), JSON.stringify({ source: '/a.mp4', title: '배운 영상', created_at: 1 }))
  const result = { title: '배운 영상', duration: 3, transcript: [], moments: [], notes: [], frame_count: 0 }
  writeFileSync(join(folder, 'result.json'), JSON.stringify(result))
  await call('video_jobs') // finds the folder
  await call('video_save_motion', { id: video, motion: { title: '짜임', visual_style: '밝게' } })
})

test('the code of a module can be undone, also after an agent has replaced it', { timeout: 60000 }, async () => {
  const html = text => `<b>${text}</b>`
  const module = {
    id: 'my-card',
    kind: 'ui-component',
    title: '내 카드',
    format: 'html',
    html: html('mine'),
    css: '',
    js: '',
  }
  await call('foundry_save_module', { module: { ...module, params_schema: [], default_params: {} } })
  const stored = async text => {
    const code = async () => (await call('foundry_list_modules')).find(({ id }) => id === module.id).html
    for (const end = Date.now() + 5000; (await code()) !== html(text); await sleep(50))
      assert.ok(Date.now() < end, `${await code()} instead of ${text}`)
  }
  await go(`/editor?project=${cut}`)
  const use = await useTools()
  await until(`document.querySelectorAll('iframe').length > 0`) // the film is open
  await use('save_custom_module', { id: module.id, html: html('theirs') })
  await until(`!!${found('button', '되돌리기: 모듈 코드 바꾸기')}`)
  await keys('Control+z')
  await stored('mine')
  await keys('Control+Shift+z')
  await stored('theirs')
  await use('edit_history', { action: 'undo_ai' })
  await stored('mine')
  await use('edit_history', { action: 'redo' })
  await stored('theirs')

  const shows = text => until(`document.querySelector('.cm-content')?.innerText.trim() === '${text}'`)
  await use('edit_module_code', { action: 'open', module_id: module.id })
  await shows(html('theirs'))
  await press('.cm-content')
  await keys('a b')
  await shows(`${html('theirs')}ab`)
  await press('.seg button', 'CSS')
  await shows('')
  await press('.seg button', 'HTML')
  await press('.cm-content')
  await keys('Control+z')
  await shows(html('theirs'))
})

test('saving while text is written into the picture', { timeout: 60000 }, async () => {
  const saved = async text => {
    for (const end = Date.now() + 5000; !filesWith('stage-projects', text).includes('film.stage.json'); await sleep(50))
      assert.ok(Date.now() < end, text)
  }
  await pages['a layered film'].write('one')
  await keys('Control+s')
  await until(`document.activeElement.matches('[role=dialog] input')`)
  await type('film')
  await keys('Return')
  await saved('one')
  await until(`!document.querySelector('[role=dialog]')`)
  await writeOnPicture('two', '.room')
  await keys('Control+s')
  await saved('two')
  await type('three') // the field still has the keys
  await keys('Escape')
  await until(`${found('[role=treeitem]', 'twothree')}?.innerText`)
  await keys('Control+s')
  await saved('twothree')
})

for (const [name, { write, find }] of Object.entries(pages))
  for (const [end, make] of Object.entries(ends))
    test(`${name}: ${end}`, { timeout: 60000 }, async () => {
      const text = `${end}${name.replaceAll(' ', '')}`
      await write(text)
      await make()
      await find(text, end)
      await shot(`typed-${name}-${end}`)
    })
