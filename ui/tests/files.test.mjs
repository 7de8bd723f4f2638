// Imports files from phones, cameras, browsers and other programs into both editors. Every frame of an export must be
// the right one, in the right colours. APP_DRIVER names the program.
import assert from 'node:assert/strict'
import { execFile, execFileSync } from 'node:child_process'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { before, test } from 'node:test'
import { setTimeout as sleep } from 'node:timers/promises'
import { promisify } from 'node:util'
import { call, found, press, program, run, startWindow, until } from './program.mjs'

const [width, height, fps] = [320, 180, 20]
// Makes forty frames in two seconds. The left half shows the number of the frame, the right half is red. In transparent
// films the lower half is empty, so that the blue background is visible.
const picture = `geq=r='if(lt(X,W/2),20+5*N,200)':g='if(lt(X,W/2),20+5*N,60)':b='if(lt(X,W/2),20+5*N,40)'`
const solid = `color=red:s=${width}x${height}:r=${fps}:d=2,format=gbrp,${picture}`
const clear = `color=red:s=${width}x${height}:r=${fps}:d=2,format=gbrap,${picture}:a='if(lt(Y,H/2),255,0)'`
const x264 = ['-pix_fmt', 'yuv420p', '-qp', '4']
const files = {
  'phone.mp4': x264,
  'recording in a browser.webm': ['-pix_fmt', 'yuv420p', '-c:v', 'libvpx', '-b:v', '4M', '-live', '1'],
  'site.mp4': ['-pix_fmt', 'yuv420p', '-c:v', 'libsvtav1', '-crf', '10'],
  'second piece.mkv': [...x264, '-output_ts_offset', '4'],
  'camera.mov': [...x264, '-vf', `scale=${(width * 3) / 4}:${height}:flags=neighbor,setsar=4/3`],
  'television.mkv': [...x264, '-flags', '+ildct+ilme', '-vf', 'setfield=tff'],
  'title.webm': ['-pix_fmt', 'yuva420p', '-c:v', 'libvpx-vp9', '-lossless', '1', '-deadline', 'realtime'],
  'title.mov': ['-pix_fmt', 'yuva444p10le', '-c:v', 'prores_ks', '-profile:v', '4444'],
  'sticker.gif': ['-vf', 'split[a][b];[a]palettegen[p];[b][p]paletteuse=dither=none'],
  'sticker.png': ['-f', 'apng', '-pix_fmt', 'rgba'],
  'sticker.webp': ['-c:v', 'libwebp_anim', '-lossless', '1', '-pix_fmt', 'bgra'],
}
// A photo from a phone, all red.
const photo =
  'AAAAHGZ0eXBoZWljAAAAAG1pZjFoZWljbWlhZgAAAUJtZXRhAAAAAAAAACFoZGxyAAAAAAAAAABwaWN0AAAAAAAAAAAAAAAAAAAAAA5waXRtAAAAAAABAAAAImlsb2MAAAAAREAAAQABAAAAAAFmAAEAAAAAAAAAHgAAACNpaW5mAAAAAAABAAAAFWluZmUCAAAAAAEAAGh2YzEAAAAAwmlwcnAAAACkaXBjbwAAAHhodmNDAQNwAAAAAAAAAAAAHvAA/P34+AAADwMgAAEAGEABDAH//wNwAAADAJAAAAMAAAMAHroCQCEAAQArQgEBA3AAAAMAkAAAAwAAAwAeoCCBBZbqSSmubgQEDAgAAAMACAAAAwAIQCIAAQAHRAHBcrAiQAAAABRpc3BlAAAAAAAAAEAAAABAAAAAEHBpeGkAAAAAAwgICAAAABZpcG1hAAAAAAAAAAEAAQOBAoMAAAAmbWRhdAAAABooAa8E+EEyadv/mV///+4BvZf0aNJPRxg2/A=='
const isPhoto = name => name.endsWith('.heic')
const isClear = name => /^(title|sticker)/.test(name)
const ofLayers = name => !name.startsWith('sticker') // layered films treat these as stills, which have their own test

let folder
before(async () => {
  await startWindow()
  folder = join(program.data, 'stage-projects', 'assets')
  mkdirSync(folder, { recursive: true })
  const run = promisify(execFile)
  await Promise.all(
    Object.entries(files).map(([name, args]) =>
      run('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', isClear(name) ? clear : solid, ...args, join(folder, name)]),
    ),
  )
})

// Uses half a second of each file, from its first second on.
const part = 10
function check(path, names) {
  const raw = execFileSync('ffmpeg', ['-v', 'error', '-i', path, '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-'], {
    maxBuffer: 1 << 28,
  })
  assert.equal(raw.length, names.length * part * width * height * 3)
  names.forEach((name, file) => {
    const seen = Array.from({ length: part }, (_, index) => {
      const pixel = (x, y) => {
        const at = (((file * part + index) * height + y) * width + x) * 3
        return [...raw.subarray(at, at + 3)]
      }
      const isLike = (seen, color) => seen.every((value, channel) => Math.abs(value - color[channel]) < 12)
      const colors =
        isLike(pixel(240, 40), [200, 60, 40]) && isLike(pixel(240, 140), isClear(name) ? [32, 64, 192] : [200, 60, 40])
      if (isPhoto(name)) return colors
      return colors ? Math.round((pixel(80, 40)[0] - 20) / 5) : [pixel(240, 40), pixel(240, 140)]
    })
    assert.deepEqual(
      seen,
      Array.from({ length: part }, (_, index) => isPhoto(name) || fps + index),
      name,
    )
  })
}

test('a cut film of all of them', { timeout: 120000 }, async () => {
  writeFileSync(join(folder, 'photo.heic'), Buffer.from(photo, 'base64'))
  const names = [...Object.keys(files), 'photo.heic']
  const items = await call('editor_media_import', { projectId: 'p', paths: names.map(name => join(folder, name)) })
  assert.deepEqual(
    items.map(({ name, kind, duration }) => [name, kind, Math.round(duration * 10)]),
    names.map(name => (isPhoto(name) ? [name, 'image', 0] : [name, 'video', 20])),
  )
  const tracks = items.map(({ id, name }, index) => ({
    ...{ id, label: name, kind: 'media', module_id: 'media', layer: 1, muted: false, keyframes: [], transform: null },
    ...{ start_frame: index * part, end_frame: (index + 1) * part, source_offset: 1, source_span: part / fps },
    params: { media_id: id, fit: 'cover' },
  }))
  const composition = { width, height, fps, total_frames: tracks.length * part, half_open: true, tracks }
  const media = Object.fromEntries(items.map(({ id, url, kind }) => [id, { url, kind, missing: false }]))
  const path = join(program.data, 'cut.mp4')
  const scene = { composition: { ...composition, background_color: '#2040c0' }, modules: [], media }
  const spec = { title: '', output_path: path, width, height, fps, from: 0, to: composition.total_frames }
  const { id } = await call('editor_render_enqueue', {
    spec: { ...spec, codec: 'h264', quality: 95, audio: [], scene },
  })
  let job
  do await sleep(100)
  while (!['done', 'error'].includes((job = (await call('editor_render_list')).find(job => job.id === id)).state))
  assert.equal(job.error, '')
  check(job.path, names)
})

test('a film of layers with them', { timeout: 120000 }, async () => {
  const names = Object.keys(files).filter(ofLayers)
  const tool = (name, args = {}) => call('stage_document', { name, args })
  const size = { width, height }
  const end = (names.length * part) / fps
  const document = {
    ...{ format: 2, ...size, fps: { num: fps, den: 1 }, background: '#2040c0ff', next_id: 1 },
    media: names.map((name, index) => ({ id: `m${index}`, kind: 'video', path: `assets/${name}` })),
    scenes: [{ id: 'scene', name: 'scene', range: { start: 0, end }, artboard: 'board' }],
    artboards: [
      {
        ...{ id: 'board', name: 'board', ...size },
        layers: names.map((name, index) => ({
          ...{
            id: `l${index}`,
            name,
            kind: { type: 'media', media: `m${index}` },
            locked: false,
            visible: true,
            blend: 'normal',
          },
          range: { start: (index * part) / fps, end: ((index + 1) * part) / fps },
          props: { 'time.source_in': 1 },
        })),
      },
    ],
  }
  writeFileSync(join(program.data, 'stage-projects', 'all.stage.json'), JSON.stringify(document))
  const { revision } = await tool('stage_summary')
  const opened = await tool('stage_open', { base_revision: revision, path: 'all.stage.json' })
  const { job_id } = await tool('stage_render', { base_revision: opened.revision, name: 'layers.mp4' })
  let job
  do {
    await sleep(100)
    job = await tool('stage_render_status', { job_id })
  } while (!['completed', 'failed'].includes(job.status))
  assert.equal(job.error, null)
  check(join(program.data, 'stage-projects', job.path), names)
})

const shownIn = {
  cut: ['/editor?project=pasted', `document.querySelector('[data-action=undo]')?.ariaLabel.includes('frame.jpg')`],
  editor: ['/editor', found('[role=treeitem]', 'frame')],
  design: ['/design', found('[role=treeitem]', 'frame')],
}
test('a file that was copied in a file manager can be pasted', { timeout: 120000 }, async () => {
  const file = join(import.meta.dirname, 'frame.jpg')
  const paste = () => program.ask({ do: 'key', keys: 'Control+v' })
  await run(`navigator.clipboard.writeText(${JSON.stringify(file)})`) // all that GNOME keeps when the file manager ends
  for (const [area, [path, shown]] of Object.entries(shownIn)) {
    await run(`history.pushState(null, '', '${path}'); dispatchEvent(new PopStateEvent('popstate'))`)
    await until(`document.querySelector('[data-area=${area}] canvas')`)
    await paste()
    await until(shown)
    await program.ask({ do: 'copy', paths: [file] })
  }
  await press('[data-action=agent]')
  await press('.ask textarea')
  await paste()
  await until(`document.querySelector('.ask li img')`)
  assert.equal(await run(`document.querySelector('.ask textarea').value`), '')
})
