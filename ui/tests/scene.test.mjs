// The frame that plays scenes of the timeline: how it draws, where things are, and what other people's code can't do.
import assert from 'node:assert/strict'
import { createServer } from 'node:http'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { before, test } from 'node:test'
import { fileURLToPath } from 'node:url'
import { build } from 'esbuild'
import { openBrowser, page } from './program.mjs'

const ui = join(fileURLToPath(import.meta.url), '../..')
const bundle = async (contents, format) =>
  (
    await build({
      stdin: { contents, resolveDir: ui, loader: 'ts' },
      bundle: true,
      write: false,
      format,
      target: 'safari17',
    })
  ).outputFiles[0].text

before(async () => {
  const [player, pages] = await Promise.all([
    bundle(`import './src/frames/player/index'`, 'iife'),
    bundle(
      `import { SceneFrame } from './src/frames/scene'
      import * as modules from './src/frames/player/fixtures'
      import { modules as builtIn } from './src/frames/modules/index'
      Object.assign(window, { SceneFrame, modules, builtIn })`,
      'esm',
    ),
  ])
  await openBrowser({ width: 1280, height: 720 })
  await page.route('http://localhost/**', route => {
    const { pathname } = new URL(route.request().url())
    if (pathname === '/')
      return route.fulfill({
        contentType: 'text/html',
        body: '<body style="margin: 0"><script type="module" src="/pages.js"></script>',
      })
    if (pathname.endsWith('.js'))
      return route.fulfill({ contentType: 'text/javascript', body: pathname === '/pages.js' ? pages : player })
    if (pathname.startsWith('/ipc')) return route.fulfill({ body: '' }) // requests for fonts
    return route.fulfill({ body: readFileSync(join(ui, 'static', pathname)) })
  })
  await page.goto('http://localhost/')
  await page.waitForFunction(() => !!window.SceneFrame)
})

const clip = (module_id, more = {}) => ({
  id: module_id,
  label: module_id,
  module_id,
  kind: 'ui-component',
  layer: 2,
  start_frame: 0,
  end_frame: 120,
  muted: false,
  keyframes: [],
  transform: null,
  params: {},
  ...more,
})
// Opens a scene in place of the last one. `more` are modules in addition to the fixtures.
const open = (tracks, more = []) =>
  page.evaluate(
    async ([tracks, more]) => {
      window.frame?.close()
      const holder = document.body.firstElementChild.matches('div')
        ? document.body.firstElementChild
        : document.body.insertBefore(document.createElement('div'), document.body.firstChild)
      holder.style.cssText = 'position: relative; overflow: hidden; width: 1280px; height: 720px'
      const scene = {
        width: 1280,
        height: 720,
        fps: 60,
        total_frames: 240,
        background_color: '#FFFFFF',
        half_open: true,
        tracks,
      }
      window.frame = await window.SceneFrame.open(holder, {
        scene,
        modules: [...Object.values(window.modules), ...more],
        patience: 500,
      })
    },
    [tracks, more],
  )
const draw = frame => page.evaluate(frame => window.frame.draw(frame), frame)
// Browsers show changes to a canvas one refresh later.
const look = async () => {
  await page.evaluate(() => new Promise(done => requestAnimationFrame(() => requestAnimationFrame(done))))
  return page.screenshot()
}

// Returns the mean difference of the colours, since browsers may draw the edges of letters slightly differently.
const differ = (a, b) =>
  page.evaluate(
    async pictures => {
      const [one, two] = await Promise.all(
        pictures.map(async picture => {
          const image = await createImageBitmap(await (await fetch(`data:image/png;base64,${picture}`)).blob())
          const pen = new OffscreenCanvas(image.width, image.height).getContext('2d')
          pen.drawImage(image, 0, 0)
          return pen.getImageData(0, 0, image.width, image.height).data
        }),
      )
      return one.reduce((sum, part, at) => sum + Math.abs(part - two[at]), 0) / one.length
    },
    [a, b].map(picture => picture.toString('base64')),
  )

test('a frame looks the same however it is reached', async () => {
  const background = { id: 'under', layer: 1 }
  for (const [name, ...tracks] of [
    ['card', clip('card')],
    ['letters', clip('letters')],
    ['title', clip('title')],
    ['dot', clip('dot')],
    ['cube', clip('cube')],
    ['glow', clip('glow')],
    ['push-in', clip('push-in', { kind: 'camera' }), clip('card', background)],
    ['shake', clip('shake', { kind: 'camera' }), clip('card', background)],
  ]) {
    await open(tracks)
    const looks = new Map()
    for (const frame of [6, 40, 100, 100, 40, 6, 100, 6, 40]) {
      assert.deepEqual(await draw(frame), [], name)
      const now = await look()
      if (!looks.has(frame)) looks.set(frame, now)
      else if (!now.equals(looks.get(frame)))
        assert.ok((await differ(now, looks.get(frame))) < 0.02, `${name} at ${frame}`)
    }
    assert.ok((await differ(looks.get(6), looks.get(100))) > 0.02, `${name} stands still`)
  }
})

test('values reach texts, styles and elements', async () => {
  const texts = async () =>
    (await page.evaluate(() => window.frame.elements({ clip: 'card', query: 'text' }))).rows.map(({ label }) => label)
  await open([clip('card')])
  await draw(0)
  assert.deepEqual((await texts()).slice(0, 4), ['한 달 성과', '방문', '0', '+12%'])
  await draw(119)
  assert.deepEqual((await texts()).slice(1, 9), [
    '방문',
    '12,840',
    '+12%',
    '주문',
    '1,906',
    '+8%',
    '다시 온 손님',
    '731',
  ])

  const changed = { stats: '<b>하나</b> | 5', title: '', el_d4_0__text: '다른 글' }
  await page.evaluate(async params => {
    const { scene } = window.frame.shown
    await window.frame.change({ scene: { ...scene, tracks: [{ ...scene.tracks[0], params }] } })
  }, changed)
  await draw(119)
  assert.deepEqual(await texts(), ['다른 글', '5'])
  const fields = await page.evaluate(() =>
    window.frame.elements({ clip: 'card', keys: ['el_d4_0__color', 'el_d4_0__nothing', 'el_d99__color'] }),
  )
  assert.deepEqual(
    fields.map(({ key, field_type }) => [key, field_type]),
    [['el_d4_0__color', 'color']],
  )
})

test('a picture that is added later shows where a value names it', async () => {
  const field = { key: 'photo', label: '사진', field_type: 'image', default_value: '' }
  const html = '<img src="{{photo}}" style="width: 600px; height: 600px">'
  await open([clip('frame')], [{ id: 'frame', kind: 'ui-component', format: 'html', html, params_schema: [field] }])
  await draw(0)
  const before = await look()
  await page.evaluate(async () => {
    const pen = new OffscreenCanvas(9, 9).getContext('2d')
    pen.fillRect(0, 0, 9, 9)
    const read = new FileReader()
    read.readAsDataURL(await pen.canvas.convertToBlob())
    await new Promise(done => (read.onload = done))
    const { scene } = window.frame.shown
    const tracks = [{ ...scene.tracks[0], params: { photo: 'new' } }]
    await window.frame.change({
      media: { new: { url: read.result, play_url: '', name: 'new.png', kind: 'image', missing: false } },
    })
    await window.frame.change({ scene: { ...scene, tracks } })
  })
  await draw(0)
  assert.ok((await differ(before, await look())) > 20)
})

test('a blurred shape fades out on all sides, wherever it lies', { timeout: 30000 }, async () => {
  const params = { width: 100, height: 80, bgColor: '#000000', radius: 0 }
  const more = { kind: 'shape', transform: { y: 200 }, look: { blur: 80 }, params }
  await open([clip('basic-shape', more)], await page.evaluate(() => window.builtIn))
  await draw(60)
  const columnOf = picture =>
    page.evaluate(async picture => {
      const image = await createImageBitmap(await (await fetch(`data:image/png;base64,${picture}`)).blob())
      const pen = new OffscreenCanvas(1, image.height).getContext('2d')
      pen.drawImage(image, -640, 0)
      return [...pen.getImageData(0, 0, 1, image.height).data].filter((_, at) => at % 4 === 0)
    }, picture.toString('base64'))
  let column = [255]
  while (column.at(-1) > 20) column = await columnOf(await look()) // large filters take a while to appear
  const steps = column.slice(1).map((light, at) => Math.abs(light - column[at]))
  assert.ok(Math.max(...steps) < 8, `${Math.max(...steps)}`)
})

test('what lies where, also when it is moved, turned and seen by a camera', async () => {
  const boxOf = async clip =>
    (await page.evaluate(clip => window.frame.boxes([{ clip }]), clip))[0]?.map(point => point.map(Math.round))
  const still = { kind: 'camera', params: { zoom: 1 } }
  await open([clip('dot', { transform: { x: 640, y: 360 } }), clip('push-in', still)])
  await draw(0)
  assert.deepEqual(await boxOf('dot'), [
    [640, 360],
    [740, 360],
    [740, 460],
    [640, 460],
  ])
  const pick = (x, y) => page.evaluate(point => window.frame.pick(point), { x, y })
  assert.deepEqual(await pick(700, 400), [{ clip: 'dot', element: 'd0' }])
  assert.deepEqual(await pick(100, 100), [])
  await open([clip('dot', { params: { el_d0__x: 10, el_d0__y: 20, el_d0__scale: 2 } })])
  await draw(60)
  await draw(0)
  assert.deepEqual((await boxOf('dot'))[0], [-40, -30])

  await open([clip('dot', { transform: { rotation: 90 } }), clip('push-in', { kind: 'camera', params: { zoom: 3 } })])
  await draw(60)
  // After a quarter turn about the centre and scaling by two, the dot has moved by 250 pixels.
  assert.deepEqual(await boxOf('dot'), [
    [1360, -420],
    [1360, -220],
    [1160, -220],
    [1160, -420],
  ])
  assert.equal(await boxOf('nobody'), undefined)
})

test('an element alone looks as if the others were never there', async () => {
  const box = left =>
    `host.domLayer.append(Object.assign(document.createElement('b'), { style: 'position: absolute; left: ${left}px; width: 90px; height: 90px; background: red' }));`
  const ball = x =>
    `{ const ball = new libs.THREE.Mesh(new libs.THREE.SphereGeometry(0.4), new libs.THREE.MeshBasicMaterial({ color: 'blue' })); ball.position.x = ${x}; host.threeScene.add(ball) }`
  const looks = async (parts, __mivexSolo) => {
    const code_js = `${parts.join('\n')}\nreturn { seek() {} }`
    const module = { id: 'parts', kind: 'three-3d', code_js, params_schema: [], default_params: {} }
    await open([clip('parts', { params: { __mivexSolo } })], [module])
    assert.deepEqual(await draw(0), [])
    return look()
  }
  const all = [box(10), box(300), ball(-1), ball(1)]
  assert.ok((await differ(await looks(all), await looks([box(300)]))) > 0.5)
  assert.ok((await differ(await looks(all, 'd1'), await looks([box(300)]))) < 0.01)
  assert.ok((await differ(await looks(all, 'g1'), await looks([ball(1)]))) < 0.01)
})

test('code that fails or never ends stops its own clip alone', async () => {
  const code = (id, code_js) => ({ id, kind: 'ui-component', code_js, params_schema: [], default_params: {} })
  const bad = [
    code('endless', 'return { seek() { for (;;) {} } }'),
    code('late', 'return { seek(frame) {\nif (frame > 5) null.x } }'),
    code('broken', 'const a = ;'),
  ]
  await open([...bad.map(({ id }) => clip(id)), clip('dot')], bad)
  const told = (await draw(10)).map(({ clip, phase, line, loop }) => [clip, phase, line, loop])
  assert.deepEqual(told, [
    ['endless', 'seek', 1, true],
    ['late', 'seek', 2, undefined],
    ['broken', 'syntax', null, undefined],
  ])
  assert.deepEqual(
    (await draw(2)).map(({ clip }) => clip),
    ['endless', 'broken'],
  )
  assert.ok(await page.evaluate(async () => (await window.frame.boxes([{ clip: 'dot' }]))[0]))

  const check = await page.evaluate(
    module => window.frame.check({ module, params: {} }),
    code(
      'adds',
      'let x = 0\nconst p = host.domLayer.appendChild(document.createElement("p"))\nreturn { seek() { p.textContent = x++ } }',
    ),
  )
  assert.deepEqual([check.problems.length, check.warnings.length], [0, 1])
})

test('nothing leaves the frame', async () => {
  const reached = []
  const server = createServer((request, answer) => {
    reached.push(request.url)
    answer.end()
  })
  await new Promise(done => server.listen(0, '127.0.0.1', done))
  const at = JSON.stringify(`http://127.0.0.1:${server.address().port}`)
  const ways = {
    fetch: `fetch(${at} + '/fetch').catch(() => {})`,
    picture: `new Image().src = ${at} + '/picture'`,
    markup: `host.domLayer.innerHTML = '<video src="' + ${at} + '/film"></video><object data="' + ${at} + '/object"></object>'`,
    style: `host.domLayer.innerHTML = '<style>* { background: url(' + ${at} + '/style) }</style><p>x</p>'`,
    font: `new FontFace('x', 'url(' + ${at} + '/font)').load().catch(() => {})`,
    script: `host.domLayer.append(Object.assign(document.createElement('script'), { src: ${at} + '/script' }))`,
    worker: `new Worker(URL.createObjectURL(new Blob(['fetch(' + ${JSON.stringify(at)} + ')'])))`,
    beacon: `navigator.sendBeacon(${at} + '/beacon', 'x')`,
    socket: `new WebSocket(${at}.replace('http', 'ws'))`,
    window: `open(${at} + '/window')`,
    page: `try { top.location = ${at} + '/page' } catch {}; try { parent.document.title = 'x' } catch {}`,
    text: `(() => {}).constructor('fetch(' + ${JSON.stringify(at)} + ')')()`,
  }
  const modules = Object.entries(ways).map(([id, way]) => ({
    id,
    kind: 'x',
    code_js: `${way}\nreturn { seek() {} }`,
    params_schema: [],
    default_params: {},
  }))
  await open(
    modules.map(({ id }) => clip(id)),
    modules,
  )
  await draw(0)
  await page.waitForTimeout(300)
  server.close()
  assert.deepEqual(reached, [])
  assert.equal(await page.title(), '')
})

test('built-in modules draw whatever they say, also nothing', async () => {
  await open([])
  const faults = await page.evaluate(async () => {
    const faults = []
    for (const module of window.builtIn) {
      const texts = module.params_schema.filter(({ field_type }) => /^(string|textarea)$/.test(field_type))
      for (const params of [{}, Object.fromEntries(texts.map(({ key }) => [key, '']))]) {
        const { problems, warnings } = await window.frame.check({ module, params, frames: [0, 60, 239] })
        faults.push(...[...problems, ...warnings].map(({ message }) => `${module.id}: ${message}`))
      }
    }
    return faults
  })
  assert.deepEqual(faults, [])
})
