// Measures the real window on a display of its own. Each figure is printed beside the best possible one from the same
// run: a page with one line, and the same window with frames that are drawn already.
//   node bench/window.mjs build/release/app/driver/app-driver [runs] [start,play,edit,drag,memory,sound]
// `sound` needs PulseAudio. SOUND_SECONDS (300) and MEMORY_SECONDS (60) set how long `sound` and `memory` take.
import { execFileSync } from 'node:child_process'
import { readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { startDisplay, startProgram } from '../ui/tests/start.mjs'
import { pictureAfterSound, startCard } from './together.mjs'

const [, , driver, runs = '5', parts = 'start,play,edit,memory'] = process.argv
const root = fileURLToPath(new URL('..', import.meta.url))
const display = await startDisplay('1920x1200')
const folder = execFileSync('mktemp', ['-d'], { encoding: 'utf8' }).trim()

// ---- Films

const double = channel => ({ ...channel, keys: channel.keys.map(key => ({ ...key, value: key.value * 2 })) })
function enlarge(film) {
  for (const size of [film, ...film.artboards]) ((size.width *= 2), (size.height *= 2))
  for (const layer of film.artboards.flatMap(board => board.layers).filter(layer => !layer.parent)) {
    layer.props ??= {}
    for (const prop of ['position.x', 'position.y', 'scale.x', 'scale.y']) {
      if (layer.channels?.[prop]) layer.channels[prop] = double(layer.channels[prop])
      else layer.props[prop] = (layer.props[prop] ?? (prop.startsWith('scale') ? 1 : 0)) * 2
    }
  }
  return film
}
function manyLayers(count) {
  const layers = Array.from({ length: count }, (_, at) => ({
    id: `box-${at}`,
    name: `box ${at}`,
    kind: { type: 'shape', shape: 'rect' },
    range: { start: 0, end: 10 },
    locked: false,
    visible: true,
    blend: 'normal',
    props: {
      'size.width': 40,
      'size.height': 30,
      'position.x': 60 * (at % 30) + 40,
      'position.y': 50 * Math.floor(at / 30) + 40,
      rotation: at,
    },
  }))
  const size = { width: 1920, height: 1080 }
  return {
    format: 2,
    next_id: count,
    ...size,
    fps: { num: 30, den: 1 },
    background: '#000000ff',
    scenes: [{ id: 'scene', name: 'scene', range: { start: 0, end: 10 }, artboard: 'board' }],
    artboards: [{ id: 'board', name: 'board', ...size, layers }],
  }
}
// Flashes and clicks at the same time, once a second.
function flashing(seconds) {
  const interp = { type: 'hold' }
  const keys = [{ time: 0, value: 0, interp }]
  for (let at = 0.5; at < seconds; at++) keys.push({ time: at, value: 1, interp }, { time: at + 0.2, value: 0, interp })
  const size = { width: 960, height: 540 }
  const layer = { range: { start: 0, end: seconds }, locked: false, visible: true, blend: 'normal' }
  const layers = [
    {
      id: 'flash',
      name: 'flash',
      kind: { type: 'shape', shape: 'rect' },
      ...layer,
      props: { 'size.width': 960, 'size.height': 540, 'position.x': 0, 'position.y': 0 },
      channels: { opacity: { keys } },
    },
    { id: 'click', name: 'click', kind: { type: 'media', media: 'tick' }, ...layer, props: {} },
  ]
  return {
    format: 2,
    next_id: 9,
    ...size,
    fps: { num: 30, den: 1 },
    background: '#000000ff',
    media: [{ id: 'tick', kind: 'audio', path: 'click.wav' }],
    scenes: [{ id: 'scene', name: 'scene', range: { start: 0, end: seconds }, artboard: 'board' }],
    artboards: [{ id: 'board', name: 'board', ...size, layers }],
  }
}
const projects = join(folder, 'stage-projects')
execFileSync(join(root, 'tools/copy-examples'), [projects])
const film = JSON.parse(readFileSync(join(projects, 'film.stage.json'), 'utf8'))
writeFileSync(join(projects, 'large.stage.json'), JSON.stringify(enlarge(film)))
writeFileSync(join(projects, 'many.stage.json'), JSON.stringify(manyLayers(600)))

// ---- The program

const { env } = display
const start = (...args) => startProgram(driver, ['--data', folder, ...args], env)
const run = (program, text) => program.ask({ do: 'script', text })
async function until(ask, seconds = 30) {
  for (const end = Date.now() + 1000 * seconds; Date.now() < end; await sleep(5)) {
    const value = await ask()
    if (value && value.length !== 0) return value
  }
  throw new Error(`never true: ${ask}`)
}
const end = program =>
  new Promise(done => {
    program.child.on('exit', () => {
      program.stop()
      done()
    })
    program.child.kill('SIGKILL')
  })
const median = list => [...list].sort((a, b) => a - b)[list.length >> 1]
const told = (name, list, unit, digits = 0) =>
  console.log(
    `${name.padEnd(44)} ${median(list).toFixed(digits).padStart(7)} ${unit}   best ${Math.min(...list).toFixed(digits)}, worst ${Math.max(...list).toFixed(digits)}`,
  )

async function opened(name) {
  const program = await start('--film', `${name}.stage.json`)
  await until(() => program.ask({ do: 'shown' }))
  await until(() => run(program, `document.querySelector('[role=treeitem]') !== null`))
  await sleep(1500)
  return program
}

// ---- Figures

async function startOnce() {
  const line = Date.now()
  const page = await start('--one-line')
  const painted = `performance.getEntriesByType('paint').map(paint => performance.timeOrigin + paint.startTime)`
  const [empty] = await until(() => run(page, painted).catch(() => null))
  await end(page)
  const begin = Date.now()
  const program = await start('--film', 'hello.stage.json')
  const [first] = await until(() => program.ask({ do: 'shown' }))
  await end(program)
  return [empty - line, first - begin]
}

async function play(program, seconds) {
  await run(program, `document.querySelector('[data-area=viewer] .go').click()`)
  await sleep(1000)
  const rate = async () => {
    await sleep(500)
    await program.ask({ do: 'shown' })
    await sleep(1000 * seconds)
    return (await program.ask({ do: 'shown' })).length / seconds
  }
  const rates = []
  await program.ask({ do: 'measure' })
  for (let at = 0; at < Number(runs); at++) {
    const drawn = await rate()
    await program.ask({ do: 'measure', ready: true })
    rates.push([drawn, await rate()])
    await program.ask({ do: 'measure' })
  }
  return rates
}

// Returns the memory of the whole program, including the processes of its pages. Shared memory counts once.
function memory(pid) {
  const children = readdirSync('/proc')
    .filter(name => /^\d+$/.test(name))
    .map(Number)
  const parent = id => {
    try {
      return Number(
        readFileSync(`/proc/${id}/stat`, 'utf8')
          .replace(/^.*\) . /s, '')
          .split(' ')[0],
      )
    } catch {
      return 0
    }
  }
  const below = id => id === pid || (id > 1 && below(parent(id)))
  const size = id => {
    try {
      return Number(/^Pss:\s+(\d+)/m.exec(readFileSync(`/proc/${id}/smaps_rollup`, 'utf8'))[1])
    } catch {
      return 0
    }
  }
  return children.filter(below).reduce((sum, id) => sum + size(id), 0) / 1024
}

const measures = {
  async start() {
    const times = []
    for (let at = 0; at <= Number(runs); at++) times.push(await startOnce())
    times.shift() // the files weren't in the cache yet
    told(
      'start: a page of one line',
      times.map(([line]) => line),
      'ms',
    )
    told(
      "start: the film's first picture",
      times.map(([, first]) => first),
      'ms',
    )
    const program = await start()
    const scripts = await until(() =>
      run(
        program,
        `document.querySelector('h1') && [...document.querySelectorAll('script[src], link[rel=modulepreload]')].map(part => new URL(part.src || part.href).pathname)`,
      ).catch(() => null),
    )
    await end(program)
    console.log(
      `scripts of the first page: ${([...new Set(scripts)].reduce((sum, path) => sum + statSync(join(process.env.STAGE_PAGES ?? join(root, 'ui/build'), path)).size, 0) / 1000).toFixed(0)} KB`,
    )
  },
  async play() {
    for (const name of ['large', 'hello']) {
      const program = await opened(name)
      const rates = await play(program, 4)
      await end(program)
      told(
        `${name} plays`,
        rates.map(([drawn]) => drawn),
        'frames a second',
        1,
      )
      told(
        `${name} with ready frames`,
        rates.map(([, ready]) => ready),
        'frames a second',
        1,
      )
      told(
        `${name}: share`,
        rates.map(([drawn, ready]) => (100 * drawn) / ready),
        '%',
      )
    }
  },
  async edit() {
    const program = await opened('many')
    await run(
      program,
      `document.querySelectorAll('[role=treeitem]')[5].dispatchEvent(new PointerEvent('pointerdown', { bubbles: true })), dispatchEvent(new PointerEvent('pointerup'))`,
    )
    const times = []
    for (let at = 0; at < 31; at++) {
      await program.ask({ do: 'shown' })
      // Changes a focused number like the arrow keys do.
      const begin = await until(() =>
        run(
          program,
          `(() => {
        const number = document.querySelector('[role=spinbutton][aria-label="불투명도"]')
        if (!number) return null
        const now = performance.timeOrigin + performance.now()
        number.focus()
        number.dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowDown', code: 'ArrowDown', bubbles: true, cancelable: true }))
        return now
      })()`,
        ),
      )
      const [shown] = await until(() => program.ask({ do: 'shown' }))
      times.push(shown - begin)
      await sleep(400)
    }
    await end(program)
    told('a changed number, 600 layers', times.slice(1), 'ms')
  },
  // Drags a box in the picture and counts how often it is shown where the pointer is.
  async drag() {
    const program = await opened('many')
    const [x, y, scale] = await run(
      program,
      `(() => {
      const { x, y, width, height } = document.querySelector('.room').getBoundingClientRect()
      const scale = parseInt(document.querySelector('[data-area=viewer]').innerText.match(/(\\d+)%/)[1]) / 100
      return [x + width / 2, y + height / 2, scale]
    })()`,
    )
    const at = (left, top) => [x + (left - 960) * scale, y + (top - 540) * scale]
    const box = at(60, 55)
    const rates = []
    await program.ask({
      do: 'pointer',
      steps: [
        [...box, 'down'],
        [...box, 'up'],
      ],
    })
    await sleep(500)
    for (let turn = 0; turn < Number(runs); turn++) {
      await program.ask({
        do: 'pointer',
        steps: [
          [...box, 'down'],
          [box[0] + 8, box[1]],
        ],
      })
      await sleep(300)
      await program.ask({ do: 'shown' })
      const begin = Date.now()
      const way = Array.from({ length: 100 }, (_, step) => [
        box[0] + 100 * Math.sin(step / 20),
        box[1] + 60 * Math.sin(step / 13),
      ])
      await program.ask({ do: 'pointer', steps: way }) // 50 per second
      rates.push((await program.ask({ do: 'shown' })).length / ((Date.now() - begin) / 1000))
      await program.ask({ do: 'pointer', steps: [[...box, 'up']] })
      await sleep(500)
    }
    await end(program)
    told('one layer of 600 dragged', rates, 'pictures a second', 1)
  },
  async memory() {
    const program = await opened('hello')
    await program.ask({ do: 'measure' })
    await run(program, `document.querySelector('[data-area=viewer] .go').click()`)
    const sizes = []
    for (let at = 0; at < 7; at++)
      (await sleep((Number(process.env.MEMORY_SECONDS ?? 60) * 1000) / 6), sizes.push(memory(program.child.pid)))
    await end(program)
    console.log(`memory while playing: ${sizes.map(size => size.toFixed(0)).join(', ')} MB`)
  },
  // Compares the window's picture with the sound on a virtual sound card, both recorded with the same clock.
  async sound() {
    const seconds = Number(process.env.SOUND_SECONDS ?? 300)
    writeFileSync(join(projects, 'flash.stage.json'), JSON.stringify(flashing(seconds + 10)))
    execFileSync('ffmpeg', [
      '-v',
      'error',
      '-f',
      'lavfi',
      '-i',
      `aevalsrc='if(between(mod(t,1),0.5,0.52),0.8*sin(6283*t),0)':s=48000:d=${seconds + 10}`,
      join(projects, 'click.wav'),
    ])
    const card = await startCard(folder)
    env.PULSE_SERVER = card.server
    const program = await opened('flash')
    const [x, y] = await run(
      program,
      `(() => { const { x, y, width, height } = document.querySelector('.room').getBoundingClientRect(); return [x + width / 2, y + height / 2].map(Math.round) })()`,
    )
    await run(program, `document.querySelector('[data-area=viewer] .go').click()`)
    await sleep(3000)
    const apart = pictureAfterSound({ folder, display: env.DISPLAY, x, y, server: card.server, seconds })
    await end(program)
    card.stop()
    told(`picture after sound, ${apart.length} flashes`, apart, 'ms')
    console.log(`within 40 ms: ${apart.filter(by => Math.abs(by) <= 40).length}`)
  },
}
try {
  for (const part of parts.split(',')) await measures[part]()
} finally {
  display.stop()
  execFileSync('rm', ['-r', folder])
}
