// Makes a film of half a minute in the program's own window, with real keys and a real pointer: three films, a picture,
// a song and a title, cut to the beat. Steps are undone and an earlier version restored. APP_DRIVER names the program,
// PICTURES a folder for screenshots.
import assert from 'node:assert/strict'
import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { before, test } from 'node:test'
import { setTimeout as sleep } from 'node:timers/promises'
import { call, program, run, shot, startWindow, until } from './program.mjs'

before(() => startWindow())

const keys = text => program.ask({ do: 'key', keys: text })
// Returns the centre of the first visible element with this text.
const place = (selector, text = '') =>
  until(`(() => {
    const found = [...document.querySelectorAll(${JSON.stringify(selector)})].find(each => each.textContent.includes(${JSON.stringify(text)}) && each.getClientRects().length)
    found?.scrollIntoView({ block: 'nearest' })
    const box = found?.getBoundingClientRect()
    return box && [box.x + box.width / 2, box.y + box.height / 2]
  })()`)
async function click(selector, text) {
  const at = await place(selector, text)
  await program.ask({
    do: 'pointer',
    steps: [
      [...at, 'down'],
      [...at, 'up'],
    ],
  })
}
// Drags something from the library to a second in the lanes. These show 4 % and one second more than a film of `length`
// seconds.
async function put(name, second, length) {
  const from = await place('.card', name)
  const [x, y, width] = await run(
    `(() => { const { x, y, width } = document.querySelector('canvas[aria-label="클립"]').getBoundingClientRect(); return [x, y, width] })()`,
  )
  const to = [x + 16 + (second / (length * 1.04 + 1)) * (width - 32), y + 40]
  const part = step => from.map((value, axis) => value + ((to[axis] - value) * step) / 8)
  const steps = [[...from, 'down'], ...Array.from({ length: 8 }, (_, step) => part(step + 1)), [...to, 'up']]
  await program.ask({ do: 'pointer', steps })
}

const make = (name, ...options) => {
  const path = join(program.data, name)
  execFileSync('ffmpeg', ['-v', 'error', ...options, path])
  return path
}
const film = (name, color) =>
  make(
    name,
    ...['-f', 'lavfi', '-i', `gradients=size=640x360:rate=30:duration=9.7:c0=${color}:c1=black:speed=0.02`],
    ...['-f', 'lavfi', '-i', 'sine=frequency=220:duration=9.7', '-pix_fmt', 'yuv420p'],
  )

test('half a minute, cut to the beat', { timeout: 300000 }, async () => {
  await click('button', '컷 편집')
  await click('button', '가로')
  await until(`document.body.innerText.includes('무엇으로 시작할까요?')`)
  const id = await run(`new URLSearchParams(location.search).get('project')`)
  const scene = () => call('foundry_get_composition', { jobId: id })
  const when = async (name, is) => {
    for (let left = 200; left > 0; --left) {
      if (is(await scene())) return shot(name, 'main')
      await sleep(100)
    }
    assert.fail(`never so: ${name}`)
  }

  const song = `aevalsrc='0.8*sin(377*t)*exp(-20*mod(t,0.5))':duration=40`
  const paths = [
    film('dawn.mp4', 'orange'),
    film('deck.mp4', 'teal'),
    film('isle.mp4', 'purple'),
    make('map.png', '-f', 'lavfi', '-i', 'color=beige:size=640x360', '-frames:v', '1'),
    make('song.wav', '-f', 'lavfi', '-i', song),
  ]
  await call('editor_media_import', { projectId: id, paths })
  await run('setTimeout(() => location.reload()); 1')
  await sleep(500)
  const files = count => scene => scene.tracks.filter(({ kind }) => kind === 'media').length === count
  await put('dawn', 3, 9) // the first clip goes to the beginning, wherever it is dropped
  await when('cut-first', files(1))
  await put('deck', 9.7, 9.7)
  await when('cut-second', files(2))
  await put('isle', 19.4, 19.4)
  await when('cut-third', files(3))
  await put('map', 29.1, 29.1)
  await when('cut-placed', files(4))
  await put('song', 0, 34.1)
  await when('cut-song', ({ tracks }) => tracks.some(({ label }) => label.startsWith('song')))

  // Moves every cut onto a beat, of which there are two per second.
  await click('button', '박자 찾기')
  await click('button', '맞추기')
  const onBeats = ({ tracks, fps }) =>
    tracks
      .filter(({ kind, start_frame }) => kind === 'media' && start_frame)
      .every(({ start_frame }) => Math.abs((start_frame / fps) * 2 - Math.round((start_frame / fps) * 2)) < 0.1)
  await when('cut-beat', onBeats)
  await keys('ctrl+z')
  await when('cut-undone', scene => !onBeats(scene))
  await keys('ctrl+shift+z')
  await when('cut-redone', onBeats)

  await put('글', 1, 40)
  await when('cut-title', ({ tracks }) => tracks.some(({ module_id }) => module_id === 'basic-text'))
  // Text that is being typed is kept when another clip is pressed, although its field disappears.
  await click('[data-words]')
  await until(`document.activeElement.matches('[data-words]')`)
  await run(`document.execCommand('insertText', false, '첫 배'); 1`)
  const lanes = await place('canvas[aria-label="클립"]')
  await program.ask({
    do: 'pointer',
    steps: [
      [...lanes, 'down'],
      [...lanes, 'up'],
    ],
  })
  await when('cut-words', ({ tracks }) => tracks.some(({ params }) => params.text?.includes('첫 배')))
  await keys('space')
  await until(`document.querySelector('button.time').textContent.trim() > '0:03'`)
  await shot('cut-playing', 'main')
  await keys('space')

  // Saves a version, deletes everything and restores the version.
  await keys('ctrl+s')
  const kept = (await scene()).tracks.length
  await keys('ctrl+a')
  await keys('Delete')
  await when('cut-empty', ({ tracks }) => !tracks.length)
  await click('[data-action=versions]')
  const version = `[...document.querySelectorAll('[data-area=library] .list button')].find(each => each.textContent.includes('직접 저장'))`
  await until(`!!${version}`)
  await run(`${version}.click(); 1`)
  await click('button', '이 버전으로 되돌리기')
  await when('cut-back', ({ tracks }) => tracks.length === kept)
})
