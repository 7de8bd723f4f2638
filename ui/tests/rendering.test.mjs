// Exports films from scenes with the real web view. Every frame must be there once and in its place, with the sound
// exactly in time, whatever happens to the pages that draw. APP_DRIVER names the program.
import assert from 'node:assert/strict'
import { execFileSync } from 'node:child_process'
import { once } from 'node:events'
import { readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { before, test } from 'node:test'
import { setTimeout as sleep } from 'node:timers/promises'
import { call, openBrowser, page, program, run, shot, startWindow, until } from './program.mjs'

const width = 640,
  height = 360,
  fps = 30
const ffmpeg = (...args) => execFileSync('ffmpeg', ['-v', 'error', '-y', ...args], { maxBuffer: 1 << 30 })

// Shows the number of its frame as black and white cells, the lowest bit first.
const cell = 40
const counter = {
  id: 'counter',
  kind: 'anim-plugin',
  params_schema: [],
  default_params: {},
  code_js: `const cells = Array.from({ length: 12 }, (_, bit) => {
  const cell = host.domLayer.appendChild(document.createElement('div'))
  cell.style.cssText = 'position: absolute; top: 160px; width: ${cell}px; height: ${cell}px; left: ' + (40 + bit * ${cell}) + 'px'
  return cell
})
return {
  seek(frame) {
    if (frame === params.fails) throw new Error('그림이 없어요')
    cells.forEach((cell, bit) => (cell.style.background = (Math.round(frame) >> bit) & 1 ? '#fff' : '#000'))
  },
  updateParams(next) {
    params = { ...params, ...next }
  },
  dispose() {
    cells.forEach(cell => cell.remove())
  },
}`,
}
const scene = (frames, params = {}) => ({
  composition: {
    width,
    height,
    fps,
    total_frames: frames,
    background_color: '#335577',
    half_open: true,
    tracks: [
      {
        id: 'a',
        label: 'a',
        module_id: 'counter',
        kind: 'anim-plugin',
        layer: 1,
        start_frame: 0,
        end_frame: frames,
        muted: false,
        keyframes: [],
        transform: null,
        params,
      },
    ],
  },
  modules: [counter],
  media: {},
})
const spec = (name, to, more = {}) => ({
  title: name,
  output_path: join(program.data, 'films', name),
  width,
  height,
  fps,
  from: 0,
  to,
  codec: 'h264',
  quality: 80,
  audio: [],
  scene: scene(to),
  ...more,
})

// Returns the state of a job when it has ended.
async function finished(id, seconds = 90) {
  for (let left = seconds * 10; left > 0; --left) {
    const job = (await call('editor_render_list')).find(job => job.id === id)
    if (!['queued', 'running'].includes(job.state)) return job
    await sleep(100)
  }
  assert.fail(`${id} doesn't end`)
}
async function exported(given) {
  const job = await finished((await call('editor_render_enqueue', { spec: given })).id)
  assert.deepEqual([job.state, job.error, job.done], ['done', '', job.total])
  return job
}

// Returns the number that each frame of a film shows.
function numbers(path) {
  const row = ffmpeg('-i', path, '-vf', 'crop=640:2:0:180', '-f', 'rawvideo', '-pix_fmt', 'gray', '-')
  return Array.from({ length: row.length / 1280 }, (_, frame) =>
    Array.from({ length: 12 }, (_, bit) => +(row[frame * 1280 + 60 + bit * cell] > 128) << bit).reduce((a, b) => a | b),
  )
}
const upTo = count => Array.from({ length: count }, (_, index) => index)
const left = () => readdirSync(join(program.data, 'films')).filter(name => name.startsWith('.'))

before(() => startWindow())

test('a film has every frame', { timeout: 120000 }, async () => {
  const { path, encoder } = await exported(spec('numbers.mp4', 300))
  assert.equal(encoder, 'libx264')
  assert.deepEqual(numbers(path), upTo(300))
  assert.deepEqual(left(), [])
})

// Returns the processes below another one whose names begin with a text.
function below(pid, name, all = processes()) {
  return all
    .filter(one => one.parent === pid)
    .flatMap(one => [...(one.name.startsWith(name) ? [one.pid] : []), ...below(one.pid, name, all)])
}
const processes = () =>
  readdirSync('/proc').flatMap(pid => {
    try {
      const [, name, parent] = readFileSync(`/proc/${+pid}/stat`, 'utf8').match(/\((.*)\) \S (\d+)/s)
      return [{ pid: +pid, name, parent: +parent }]
    } catch {
      return [] // not a process, or one that has just ended
    }
  })

test('pages and their processes may die meanwhile', { timeout: 180000 }, async () => {
  const own = new Set(below(program.child.pid, 'WebKitWebProces'))
  const { id } = await call('editor_render_enqueue', { spec: spec('killed.mp4', 600) })
  const at = async done => {
    while ((await call('editor_render_list')).find(job => job.id === id).done < done) await sleep(20)
  }
  await at(60)
  process.kill(
    below(program.child.pid, 'WebKitWebProces').find(page => !own.has(page)),
    'SIGKILL',
  )
  await at(200)
  // Ends another process than that of the closed page, which ends by itself.
  const drawing = below(program.child.pid, 'exe').find(one => below(one, 'WebKitWebProces').length)
  process.kill(drawing, 'SIGKILL')
  assert.equal((await finished(id)).state, 'done')
  assert.deepEqual(numbers(join(program.data, 'films/killed.mp4')), upTo(600))
})

test('sound lies on its sample', { timeout: 120000 }, async () => {
  // A click after one second, and a low tone for music that becomes quieter.
  const click = join(program.data, 'click.wav'),
    tone = join(program.data, 'tone.wav')
  ffmpeg('-f', 'lavfi', '-i', 'aevalsrc=if(eq(n\\,48000)\\,0.9\\,0):s=48000:d=3', click)
  ffmpeg('-f', 'lavfi', '-i', 'sine=frequency=200:sample_rate=48000:duration=90', '-ac', '2', tone)
  const project = 'proj_1'
  const media = await call('editor_media_import', { projectId: project, paths: [click, tone] })
  const idOf = name => media.find(item => item.path.endsWith(name)).id
  const clip = (media_id, at, source_in, source_len, more = {}) => ({
    ...{ media_id, at, source_in, source_len, speed: 1, volume: 1, fade_in: 0, fade_out: 0 },
    ...more,
  })
  const heard = (path, from, length) => {
    const bytes = ffmpeg('-i', path, '-f', 'f32le', '-ac', '1', '-ar', '48000', '-')
    return new Float32Array(bytes.buffer.slice(bytes.byteOffset)).slice(from * 48000, (from + length) * 48000)
  }
  const loudest = list => list.reduce((best, value, at) => (Math.abs(value) > Math.abs(list[best]) ? at : best), 0)

  for (const name of ['click.mp4', 'click.wav', 'click.m4a']) {
    const format = name.endsWith('mp4') ? 'mp4' : 'audio'
    const { path } = await exported(spec(`out-${name}`, 90, { format, audio: [clip(idOf('click.wav'), 1.5, 0.5, 2)] }))
    assert.equal(loudest(heard(path, 0, 3)), 96000, name)
  }
  // Forty sentences, which each lower the tone, and more clips than one run of ffmpeg takes.
  const gain = Array.from({ length: 40 }, (_, n) => [
    [2 * n + 0.4, 1],
    [2 * n + 0.5, 0.1],
    [2 * n + 1.5, 0.1],
    [2 * n + 1.6, 1],
  ]).flat()
  const ducked = [clip(idOf('tone.wav'), 0, 0, 80, { gain })]
  const clicks = Array.from({ length: 70 }, (_, n) => clip(idOf('click.wav'), n + 0.1, 0.9, 0.2))
  const { path } = await exported(spec('mix.wav', 2400, { format: 'audio', audio: [...ducked, ...clicks] }))
  const level = at => Math.max(...heard(path, at, 0.1))
  assert.ok(Math.abs(level(60.85) / level(61.7) - 0.1) < 0.01)
  assert.equal(loudest(heard(path, 61.1, 0.2)), 4800)
})

const folder = () => join(program.data, 'films')
const blur = { shutter_samples: 4, shutter_angle: 180 }

test('each form of a film', { timeout: 180000 }, async () => {
  // Exports half of the frames in a smaller size, from the middle on.
  const part = { from: 20, out_fps: 15, out_width: 320, out_height: 180 }
  const told = path => execFileSync('ffprobe', ['-v', 'error', '-show_streams', path], { encoding: 'utf8' })
  const half = await exported(spec('half.mp4', 80, part))
  assert.match(told(half.path), /width=320\nheight=180\n[^]*r_frame_rate=15\/1\n/)
  const row = ffmpeg(
    '-i',
    half.path,
    '-vf',
    'scale=640:360:flags=neighbor',
    '-c:v',
    'ffv1',
    join(folder(), 'large.mkv'),
  )
  assert.equal(row.length, 0)
  assert.deepEqual(
    numbers(join(folder(), 'large.mkv')),
    upTo(30).map(frame => 20 + 2 * frame),
  )
  // Effects that need layers are drawn in another way.
  const layered = { ...scene(30), modules: [{ ...counter, css: '/* perspective */' }] }
  assert.deepEqual(numbers((await exported(spec('layers.mp4', 30, { scene: layered }))).path), upTo(30))
  const gif = await exported(spec('a.gif', 12, { format: 'gif' }))
  assert.deepEqual(numbers(gif.path), upTo(12))

  const cover = { codec: 'hevc', cover_frame: 5, cover_file: true, optics: { ...blur, grain: 0.04, bloom: 0.3 } }
  const finished = await exported(spec('cover.mp4', 12, cover))
  assert.deepEqual([finished.encoder, finished.note], ['libx265 + cpu-optics', ''])
  assert.match(told(finished.path), /codec_name=hevc[^]*attached_pic=1/)
  assert.deepEqual(numbers(finished.path), upTo(12)) // every moment of a frame shows its number
  assert.deepEqual(numbers(join(folder(), 'cover.jpg')), [5])
  assert.deepEqual(left(), [])
})

test('stills', { timeout: 120000 }, async () => {
  const ask = (more, name = 'editor_stills') => call(name, { scene: scene(100), width, height, ...more })
  const [stills, large] = await Promise.all([
    ask({ frames: [7, 99, 3], maxSize: 320 }),
    ask({ frames: [8], maxSize: 0 }),
  ])
  assert.deepEqual([large[0].frame, large[0].width], [8, 16])
  assert.deepEqual(
    stills.map(({ frame, width, height, url }) => [frame, width, height, url.slice(0, 23)]),
    [7, 99, 3].map(frame => [frame, 320, 180, 'data:image/jpeg;base64,']),
  )
  for (const name of ['still.PNG', 'still.jpg']) {
    const path = join(folder(), name)
    assert.equal(await ask({ frame: 77, path, optics: blur }, 'editor_save_still'), path)
    assert.deepEqual(numbers(path), [77])
  }
})

test('what goes wrong leaves nothing behind', { timeout: 180000 }, async () => {
  const refused = (given, message) => assert.rejects(call('editor_render_enqueue', { spec: given }), message)
  const failing = { spec: spec('fails.mp4', 200, { scene: scene(200, { fails: 100 }) }) }
  const { state, error } = await finished((await call('editor_render_enqueue', failing)).id)
  assert.equal(state, 'error')
  assert.match(error, /그림이 없어요/)
  await refused(spec('a.mp4', 0), /내보낼 구간이 비어 있어요/)
  await refused(spec('a.m4a', 9, { format: 'audio' }), /내보낼 소리가 없어요/)
  await refused(spec('cover.mp4', 9, { cover_frame: 1, cover_file: true }), /이미 파일이 있어요: .*cover\.jpg/)

  // In the meantime, another file gets the name of the cover.
  const covered = await call('editor_render_enqueue', {
    spec: spec('taken.mp4', 300, { cover_frame: 5, cover_file: true }),
  })
  while (!(await call('editor_render_list')).find(job => job.id === covered.id).done) await sleep(20)
  writeFileSync(join(folder(), 'taken.jpg'), 'mine')
  const taken = await finished(covered.id)
  assert.deepEqual([taken.state, taken.note], ['done', '표지 그림은 따로 저장하지 못했어요'])
  assert.equal(readFileSync(join(folder(), 'taken.jpg'), 'utf8'), 'mine')

  // Cancels one export while it runs and another while it waits.
  const [first, second] = [
    await call('editor_render_enqueue', { spec: spec('first.mp4', 900) }),
    await call('editor_render_enqueue', { spec: spec('second.mp4', 900) }),
  ]
  while (!(await call('editor_render_list')).find(job => job.id === first.id).done) await sleep(20)
  await call('editor_render_cancel', { id: second.id })
  await call('editor_render_cancel', { id: first.id })
  assert.equal((await finished(first.id, 3)).state, 'canceled')
  assert.equal((await finished(second.id, 0.1)).state, 'canceled')
  assert.deepEqual(
    readdirSync(folder()).filter(name => /^\.|fails|first|second/.test(name)),
    [],
  )
  const hidden = (id, message) => assert.rejects(call('editor_render_reveal', { id }), message)
  await hidden(first.id, /목록에 없는 작업이에요/)
  rmSync(taken.path)
  await hidden(taken.id, /파일이 옮겨졌거나 지워졌어요/)
  await call('editor_render_clear')
  assert.deepEqual(await call('editor_render_list'), [])
})

test('from the editor', { timeout: 180000 }, async () => {
  const film = join(program.data, 'one.mp4'),
    project = 'proj_2',
    press = name =>
      run(`[...document.querySelectorAll('dialog button')].find(b => b.innerText.trim() === '${name}').click()`)
  const tone = ['-f', 'lavfi', '-i', 'sine=frequency=440:duration=2']
  ffmpeg(
    '-f',
    'lavfi',
    '-i',
    `testsrc2=size=${width}x${height}:rate=30:duration=2`,
    ...tone,
    '-pix_fmt',
    'yuv420p',
    film,
  )
  const blue = join(program.data, 'blue.mp4')
  ffmpeg('-f', 'lavfi', '-i', `color=blue:size=${width}x${height}:rate=30:duration=1`, '-pix_fmt', 'yuv420p', blue)
  const [first, second] = await call('editor_media_import', { projectId: project, paths: [film, blue] })
  const { composition } = scene(60)
  const [clip] = composition.tracks
  const part = (id, kind, media, start_frame, end_frame) => ({
    ...clip,
    ...{ id, kind, module_id: kind, start_frame, end_frame, params: { media_id: media.id } },
  })
  const tracks = [
    part('first', 'media', first, 0, 30),
    part('second', 'media', second, 30, 60),
    part('sound', 'audio', first, 0, 60),
  ]
  const cut = { ...composition, version: 1, job_id: project, title: '첫 배', guides: {}, screens: [], tracks }
  await call('editor_project_save', { id: project, spec: cut, manual: true })
  await call('editor_render_clear')
  await run(`setTimeout(() => location.assign('/editor?project=${project}'), 50); 1`)
  await until(`document.querySelector('[data-action=export]:not(:disabled)')`)
  await run(`document.querySelector('[data-action=export]').click()`)
  await until(`document.querySelector('dialog img')`)

  // Exports twice under the suggested name while the first one is waiting. That makes two files.
  for (const waiting of [1, 2]) {
    await press('내보내기')
    await until(`document.querySelectorAll('dialog .job').length === ${waiting}`)
    await until(`!document.querySelector('dialog [type=submit]').disabled`)
  }
  await shot('exporting', 'main')
  const jobs = await call('editor_render_list')
  for (const job of jobs) assert.equal((await finished(job.id)).state, 'done')
  assert.deepEqual(
    jobs.map(({ path }) => path.split('/').at(-1)),
    ['첫 배.mp4', '첫 배 (2).mp4'],
  )
  const told = execFileSync('ffprobe', ['-v', 'error', '-show_streams', jobs[1].path], { encoding: 'utf8' })
  assert.match(told, /codec_name=h264[^]*nb_frames=60[^]*codec_name=aac/)
  const leftEdge = ['-vf', 'crop=9:9:20:180,scale=1:1', '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-']
  const colours = ffmpeg('-i', jobs[1].path, ...leftEdge)
  const isBlue = Array.from({ length: 60 }, (_, frame) => colours[frame * 3 + 2] > 200)
  assert.deepEqual(
    isBlue,
    isBlue.map((_, frame) => frame >= 30),
  )

  // Exports a single file that any browser can play.
  const html = join(dirname(jobs[1].path), '첫 배.html')
  const down = `new KeyboardEvent('keydown', { key: 'ArrowDown', bubbles: true })`
  for (let left = 5; left > 0; --left) {
    await run(`document.querySelector('dialog [aria-label^=형식]').dispatchEvent(${down})`)
  }
  await until(`document.querySelector('dialog form').innerText.includes('.html')`)
  await press('내보내기')
  await until(`document.querySelector('.toasts').innerText.includes('첫 배.html')`)
  await press('닫기')

  // The first page shows the film as it was last seen.
  await run(`document.querySelector('[aria-label="처음 화면"]').click()`)
  await until(
    `document.querySelector('.film .strip span')?.style.getPropertyValue('--picture').includes('data:image/jpeg')`,
  )
  await shot('home', 'main')
  await openBrowser({ width, height })
  await page.goto(`file://${html}`)
  await page.waitForFunction(() => 'ready' in document.documentElement.dataset)
  const seen = join(program.data, 'seen.png')
  await page.screenshot({ path: seen })
  const [r, g, b] = ffmpeg('-i', seen, ...leftEdge)
  assert.ok(r > 200 && g < 60 && b < 60)
})

test('a program that ends in the middle leaves no half film', { timeout: 120000 }, async () => {
  const { id } = await call('editor_render_enqueue', { spec: spec('ended.mp4', 2000) })
  while ((await call('editor_render_list')).find(job => job.id === id).done < 50) await sleep(20)
  program.child.kill('SIGKILL')
  await once(program.child, 'exit')
  await startWindow()
  assert.ok(!readdirSync(folder()).includes('ended.mp4'))
  await exported(spec('ended.mp4', 10))
  assert.deepEqual(left(), []) // the next export deletes the unfinished files of the last one
})
