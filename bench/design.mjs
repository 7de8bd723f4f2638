// Measures the design page in the real window, on a display of its own, with a canvas of 10,000 items. Each figure is
// printed beside that of the same window with a single item.
//   node bench/design.mjs build/release/app/driver/app-driver [runs] [open,pan,zoom,drag,follow]
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { startDisplay, startProgram } from '../ui/tests/start.mjs'

const [, , driver, runs = '3', parts = 'open,pan,zoom,drag,follow'] = process.argv
const display = await startDisplay('1920x1200')

// Each frame contains a hundred boxes, circles, gradients and words.
function designOf(count) {
  const item = at => {
    const place = { id: `i${at}`, x: 20 + (at % 10) * 60, y: 20 + (Math.floor(at / 10) % 10) * 50, w: 50, h: 40 }
    const color = `#${((at * 2654435761) >>> 8).toString(16).padStart(6, '0').slice(-6)}ff`
    if (at % 5 === 4)
      return { ...place, kind: 'text', text: `글 ${at}`, style: { 'font.size': 16 }, fills: [{ kind: 'solid', color }] }
    const fill =
      at % 5 === 3
        ? {
            kind: 'linear',
            stops: [
              [0, color],
              [1, '#ffffffff'],
            ],
          }
        : { kind: 'solid', color }
    return {
      ...place,
      kind: 'shape',
      ...(at % 5 === 1 ? { shape: 'ellipse' } : { radius: at % 5 === 2 ? 8 : 0 }),
      fills: [fill],
    }
  }
  const frames = Array.from({ length: Math.ceil(count / 100) }, (_, at) => ({
    id: `f${at}`,
    kind: 'frame',
    x: (at % 10) * 680,
    y: Math.floor(at / 10) * 580,
    w: 640,
    h: 540,
    fills: [{ kind: 'solid', color: '#ffffffff' }],
    nodes: Array.from({ length: Math.min(100, count - at * 100) }, (_, each) => item(at * 100 + each)),
  }))
  return { format: 1, id: '0'.repeat(32), next: 1, nodes: frames }
}

const median = list => [...list].sort((a, b) => a - b)[list.length >> 1]
const told = (name, list, unit, digits = 0) =>
  console.log(
    `${name.padEnd(44)} ${median(list).toFixed(digits).padStart(7)} ${unit}   best ${Math.min(...list).toFixed(digits)}, worst ${Math.max(...list).toFixed(digits)}`,
  )

async function until(ask, seconds = 30) {
  for (const end = Date.now() + 1000 * seconds; Date.now() < end; await sleep(5)) {
    const value = await ask()
    if (value && value.length !== 0) return value
  }
  throw new Error(`never true: ${ask}`)
}

// Returns the processor time of the page's own thread in ms.
function pageTime(program) {
  const stat = id => {
    try {
      return readFileSync(`/proc/${id}/task/${id}/stat`, 'utf8')
    } catch {
      return ''
    }
  }
  const below = id => {
    for (
      let at = id;
      at > 1;
      at = Number(
        stat(at)
          .replace(/^.*\) . /s, '')
          .split(' ')[0],
      )
    )
      if (at === program.child.pid) return true
    return false
  }
  const pages = readdirSync('/proc').filter(
    id => /^\d+$/.test(id) && stat(id).includes('(WebKitWebProces') && below(Number(id)),
  )
  return (
    10 *
    Math.max(
      ...pages.map(id => {
        const part = stat(id)
          .replace(/^.*\) /s, '')
          .split(' ')
        return Number(part[11]) + Number(part[12])
      }),
    )
  )
}

async function opened(count) {
  const folder = mkdtempSync(join(tmpdir(), 'stage-design-'))
  mkdirSync(join(folder, 'design-projects'))
  writeFileSync(join(folder, 'window.json'), '{"width": 1920, "height": 1080}')
  writeFileSync(join(folder, 'design-projects/bench.design.json'), JSON.stringify(designOf(count)))
  const program = await startProgram(driver, ['--data', folder], display.env)
  const run = text => program.ask({ do: 'script', text }).catch(() => null)
  await until(() =>
    run(
      `window.hear && ((location.pathname === '/design/gallery') || (history.pushState(null, '', '/design/gallery'), dispatchEvent(new PopStateEvent('popstate')), false)) && document.querySelector('[data-name=bench]') !== null`,
    ),
  )
  await sleep(500)
  await program.ask({ do: 'shown' })
  const begin = await run(
    `(() => { const now = performance.timeOrigin + performance.now(); document.querySelector('[data-name=bench]').click(); return now })()`,
  )
  const [shown] = await until(() => program.ask({ do: 'shown' }))
  await sleep(1500)
  const [x, y, width, height, zoom] = await run(
    `(() => { const { x, y, width, height } = document.querySelector('[data-canvas]').getBoundingClientRect(); return [x, y, width, height, parseInt(document.querySelector('[aria-label^="보기 크기"]').innerText) / 100] })()`,
  )
  const stop = () => {
    program.stop()
    rmSync(folder, { recursive: true, force: true, maxRetries: 10 })
  }
  return { program, run, stop, open: shown - begin, box: { x, y, width, height, zoom } }
}

// Measures how many pictures per second appear during a gesture, and what each costs the page.
async function rated({ program }, gesture) {
  const rates = []
  const costs = []
  for (let at = 0; at < Number(runs); at++) {
    await program.ask({ do: 'shown' })
    const [begin, before] = [Date.now(), pageTime(program)]
    await gesture(at)
    const seconds = (Date.now() - begin) / 1000
    const { length } = await program.ask({ do: 'shown' })
    rates.push(length / seconds)
    costs.push((pageTime(program) - before) / length)
    await sleep(400)
  }
  return [rates, costs]
}
// Turns the wheel with every picture of the screen, for one second.
const turned =
  ({ run, box }, change) =>
  async () => {
    await run(`(() => {
    const room = document.querySelector('[data-canvas]')
    const begin = performance.now()
    const turn = () => {
      const part = (performance.now() - begin) / 1000
      if (part > 1) return
      room.dispatchEvent(new WheelEvent('wheel', { bubbles: true, cancelable: true, clientX: ${box.x + box.width / 2}, clientY: ${box.y + box.height / 2}, ${change} }))
      requestAnimationFrame(turn)
    }
    turn()
  })()`)
    await sleep(1000)
  }
// Returns the first item, with the pointer on it.
const itemIn = ({ box: { x, y, width, height, zoom } }, count) => {
  const [w, h] = count > 100 ? [9 * 680 + 640, 9 * 580 + 540] : [640, 540]
  return [x + width / 2 + (45 - w / 2) * zoom, y + height / 2 + 8 + (40 - h / 2) * zoom]
}

const gestures = {
  pan: ['panned', window => turned(window, 'deltaX: 12 * Math.sign(0.5 - part), deltaY: 6')],
  zoom: ['zoomed', window => turned(window, 'ctrlKey: true, deltaY: 12 * Math.sign(0.5 - part)')],
  drag: [
    'an item dragged',
    ({ program, item: [x, y] }) =>
      async () => {
        const way = Array.from({ length: 60 }, (_, step) => [
          x + 100 * Math.sin(step / 10),
          y + 60 * Math.sin(step / 7),
        ])
        await program.ask({ do: 'pointer', steps: [[x, y, 'down'], ...way, [x, y], [x, y, 'up']] }) // 50 per second
      },
  ],
}
for (const count of [10000, 1]) {
  const window = await opened(count)
  const { program, run } = window
  window.item = itemIn(window, count)
  const name = count === 1 ? 'one item' : '10,000 items'
  if (parts.includes('open')) console.log(`${name}: opened in ${window.open.toFixed(0)} ms`)
  for (const [part, [label, gesture]] of Object.entries(gestures)) {
    if (!parts.split(',').includes(part)) continue
    await program.ask({ do: 'key', keys: 'shift+1' }) // zooms to show everything
    await sleep(300)
    const [rates, costs] = await rated(window, gesture(window))
    told(`${name}, ${label}`, rates, 'pictures a second', 1)
    told('    of the page for each', costs, 'ms', 1)
  }
  // Measures the time from a move of the pointer until it is visible.
  if (parts.includes('follow')) {
    const [x, y] = window.item
    await program.ask({ do: 'key', keys: 'shift+1' })
    await sleep(300)
    // If the program received its first event late, some events seem to come from the future.
    await run(
      `addEventListener('pointermove', event => { window.moved ||= performance.timeOrigin + Math.min(event.timeStamp, performance.now()) }, true)`,
    )
    await program.ask({
      do: 'pointer',
      steps: [
        [x, y, 'down'],
        [x + 20, y],
      ],
    })
    const times = []
    for (let at = 0; at < 15; at++) {
      do await sleep(100)
      while ((await program.ask({ do: 'shown' })).length) // left over from the previous move
      await run('window.moved = 0')
      await program.ask({ do: 'pointer', steps: [[x + 30 + 7 * at, y + 5 * (at % 3)]] })
      const moved = await until(() => run('window.moved'))
      const [shown] = await until(async () => (await program.ask({ do: 'shown' })).filter(time => time > moved))
      times.push(shown - moved)
    }
    await program.ask({ do: 'pointer', steps: [[x, y, 'up']] })
    told(`${name}, from pointer to picture`, times, 'ms')
  }
  if (process.env.PICTURE) await program.ask({ do: 'picture', out: `${process.env.PICTURE}-${count}.png` })
  window.stop()
}
display.stop()
process.exit()
