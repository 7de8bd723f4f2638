// Presses whatever the panels offer for layers of every kind, alone and in pairs, with other settings in place: every
// field with its extreme values, every choice, switch and effect. Afterwards the film can be drawn, or nothing has
// changed and the page says why. Undo leads back to the same document.
//
// SECONDS sets for how long, SEED where to begin, and KINDS="text group" which layers. The order only depends on the
// seed.
import assert from 'node:assert/strict'
import { copyFileSync, mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { before, test } from 'node:test'
import { address, call, faults, page, program, startPages } from './program.mjs'
import { pressInPage } from './presses.mjs'

const seconds = Number(process.env.SECONDS ?? 50)
let seed = Number(process.env.SEED ?? 1)
const random = () => {
  seed = (Math.imul(seed, 1664525) + 1013904223) >>> 0
  return seed / 2 ** 32
}
const any = list => list[Math.floor(random() * list.length)]

// ---- The film

const part = (id, kind, props = {}, children) => ({ id, kind, enabled: true, props, ...(children && { children }) })
const box = { 'position.x': 60, 'position.y': 40, 'size.width': 90, 'size.height': 60 }
const drawn = (...paints) => ({
  shapes: [part('drawn', 'shape', {}, [part('path', 'shape_rect', { width: 60, height: 40 }), ...paints])],
})
const keys = (...values) => ({
  keys: values.map((value, index) => ({ time: index * 2, value, interp: { type: 'linear' } })),
})
const rect = { type: 'shape', shape: 'rect' }
const media = id => ({ type: 'media', media: id })
const kinds = {
  rect: { kind: rect, props: box },
  ellipse: { kind: { type: 'shape', shape: 'ellipse' }, props: box },
  drawn: { kind: rect, props: box, parts: drawn(part('fill', 'shape_fill')) },
  line: { kind: rect, props: box, parts: drawn(part('stroke', 'shape_stroke', { width: 4 })) },
  text: { kind: { type: 'text' }, props: { text: { text: '하늘 Sky' }, 'font.size': 30, 'position.y': 60 } },
  boxed: {
    kind: { type: 'text' },
    props: { text: { text: '하늘\n바다' }, 'font.size': 24, 'text.box': { text: 'auto' } },
  },
  picture: { kind: media('lake'), props: { 'scale.x': 0.2, 'scale.y': 0.2 } },
  video: { kind: media('sea'), props: { 'scale.x': 0.3, 'scale.y': 0.3 } },
  backwards: { kind: media('sea'), props: { 'time.speed': -1, 'time.source_in': 1.5 } },
  remapped: { kind: media('sea'), channels: { 'time.remap': keys(0, 1) } },
  sound: { kind: media('tune') },
  component: { kind: media('page') },
  board: { kind: { type: 'artboard', artboard: 'inner' } },
  sharp: { kind: { type: 'artboard', artboard: 'inner' }, continuous_raster: true },
  group: { kind: { type: 'group' }, child: true },
  isolated: { kind: { type: 'group' }, isolate: true, child: true },
  solid: { kind: { type: 'solid' }, props: { 'size.width': 100, 'size.height': 50 } },
  masked: {
    kind: rect,
    props: box,
    parts: {
      masks: [
        part('mask', 'path_mask', {
          path: {
            closed: true,
            points: [
              [0, 0],
              [50, 0],
              [50, 50],
            ].map(pos => ({ pos, in: [0, 0], out: [0, 0] })),
          },
        }),
      ],
      effects: [part('blur', 'gaussian_blur')],
    },
  },
  particles: {
    kind: { type: 'solid' },
    props: { 'size.width': 320, 'size.height': 180, 'fill.color': '#00000000' },
    parts: { effects: [part('snow', 'sim_snow')] },
  },
}

// Two layers of one kind have parts with different ids.
const renamed = (parts, id) =>
  JSON.parse(JSON.stringify(parts), (key, value) => (key === 'id' ? `${id}-${value}` : value))
function layersOf(kind, place) {
  const { child, ...record } = kinds[kind]
  const id = `id-${kind}-${place}`
  const common = { range: { start: 0, end: 2 }, locked: false, visible: true, blend: 'normal' }
  const layer = {
    ...common,
    id,
    name: `${kind} ${place}`,
    ...record,
    ...(record.parts && { parts: renamed(record.parts, id) }),
  }
  return child ? [layer, { ...common, id: `in-${id}`, name: `in-${id}`, kind: rect, props: box, parent: id }] : [layer]
}
const board = (id, layers) => ({ id, name: id, width: 320, height: 180, layers })
const places = ['first', 'second'] // numbers would look like ids that the program makes
let font
function writeFilm(chosen) {
  const film = {
    format: 2,
    width: 320,
    height: 180,
    fps: { num: 30, den: 1 },
    background: '#203040ff',
    next_id: 1,
    fonts: [{ family: 'Pretendard', path: font }],
    media: [
      ['sea', 'video', 'sea.mp4'],
      ['lake', 'image', 'lake.webp'],
      ['tune', 'audio', 'music.ogg'],
      ['page', 'video', `html-${'0'.repeat(32)}.mov`],
    ].map(([id, kind, name]) => ({ id, kind, path: `assets/${name}` })),
    scenes: [{ id: 'scene', name: '장면', range: { start: 0, end: 2 }, artboard: 'main' }],
    artboards: [
      board('main', [...layersOf('rect', 'below'), ...chosen.flatMap((kind, index) => layersOf(kind, places[index]))]),
      board('inner', [...layersOf('ellipse', 'inner'), ...layersOf('text', 'inner')]),
    ],
  }
  const name = `${chosen.join('-')}.stage.json`
  writeFileSync(join(program.data, 'stage-projects', name), JSON.stringify(film))
  return name
}

before(async () => {
  await startPages('', { width: 1440, height: 1300 })
  font = await call('stage_default_font')
  const assets = join(program.data, 'stage-projects', 'assets')
  mkdirSync(assets, { recursive: true })
  const source = new URL('../../examples/film/media/', import.meta.url).pathname
  for (const name of ['sea.mp4', 'lake.webp', 'music.ogg']) copyFileSync(join(source, name), join(assets, name))
  copyFileSync(join(source, 'sea.mp4'), join(assets, `html-${'0'.repeat(32)}.mov`))
  await page.addInitScript(pressInPage)
  await page.goto(new URL('/editor', address).href)
  await page.locator('.room').waitFor()
  await page.getByRole('tab', { name: '효과' }).click()
})

// Opens a film with these layers and selects them.
async function openFilm(chosen) {
  await page.evaluate(name => presses.open(name), writeFilm(chosen))
  for (const [index, kind] of chosen.entries())
    await page
      .getByRole('treeitem', { name: `${kind} ${places[index]}` })
      .click({ modifiers: index ? ['Control'] : [] })
}

test('what only turns out in a picture is taken back', { timeout: 60000 }, async () => {
  await openFilm(['boxed'])
  await page.getByRole('button', { name: '글자 움직임' }).click()
  await page.getByRole('spinbutton', { name: /이동 Y$/ }).click()
  await page.keyboard.type('-999999999')
  await page.keyboard.press('Enter')
  await page.getByRole('alert').getByText('값이 너무 크거나 작습니다').waitFor()
  const first = page.locator('.hist [aria-current=true]', { hasText: /^처음$/ })
  await first.waitFor()
  await page.locator('.note').waitFor({ state: 'detached' })
  // The same happens when it is redone.
  const revision = async () => (await call('stage_document', { name: 'stage_read', args: {} })).revision
  const before = await revision()
  await page.keyboard.press('Control+Shift+z')
  while ((await revision()) < before + 2) await page.waitForTimeout(20)
  await first.waitFor()
})

test('an effect goes to those of the selected layers that can have it', { timeout: 60000 }, async () => {
  await openFilm(['sharp', 'rect'])
  await page.locator('[data-effect=gaussian_blur]').click()
  await page.getByText(/^레이어 1개는 그대로입니다/).waitFor()
  assert.equal(await page.locator('.hist [aria-current=true]').innerText(), '가우시안 흐림 더하기\n방금')
})

test(
  'after each press the film can be drawn, or nothing has changed',
  { timeout: (seconds + 120) * 1000 },
  async () => {
    const wanted = process.env.KINDS?.split(' ') ?? Object.keys(kinds)
    const end = Date.now() + seconds * 1000
    const told = { refused: new Map(), wrong: new Map() }
    let presses = 0
    for (let round = 0; Date.now() < end; ++round) {
      const chosen = [wanted[round % wanted.length], ...(random() < 0.4 ? [any(wanted)] : [])]
      await openFilm(chosen)
      const numbers = Array.from({ length: 80 }, random)
      const found = await page.evaluate(([numbers, end]) => presses.some(numbers, end), [numbers, end])
      presses += found.presses
      for (const list of ['refused', 'wrong'])
        for (const { fault, press } of found[list])
          told[list].set(fault, [...(told[list].get(fault) ?? []), `${chosen.join(' + ')}: ${press}`])
    }
    const report = list =>
      [...list]
        .map(([fault, places]) => [`${places.length} x ${fault}`, ...places.slice(0, 4)].join('\n    '))
        .join('\n')
    console.log(`${presses} presses; refused:\n${report(told.refused)}`)
    assert.ok(presses > 10, 'hardly anything was pressed') // a busy machine is slow
    assert.equal(report(told.wrong), '')
    assert.deepEqual(faults, [])
  },
)
