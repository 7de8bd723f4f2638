// Draws scenes whose clips lie in any order, and compares every frame with what the scene means. The expected colours are
// computed here from the scene alone. ARRANGEMENTS=200 draws that many scenes instead of a few, and SEED begins elsewhere.
import assert from 'node:assert/strict'
import { execFileSync } from 'node:child_process'
import { before, test } from 'node:test'
import { call, startWindow } from './program.mjs'

const width = 320,
  height = 180,
  ground = [240, 236, 228]

// ---- What a frame must show

const isIn = ({ start_frame, end_frame }, frame) => start_frame <= frame && frame < end_frame
const laneOf = ({ module_id, layer }) => (module_id === 'caption' ? 1e6 : 0) + layer

function cutsOf({ tracks }) {
  return tracks.flatMap(next => {
    const last = tracks.find(one => laneOf(one) === laneOf(next) && one.end_frame === next.start_frame)
    if (!next.transition_in || !last) return []
    const { kind, frames } = next.transition_in
    const begin = next.start_frame - Math.floor(frames / 2)
    return [{ last, next, kind, frames, begin, end: begin + frames }]
  })
}

// The colour and opacity of a clip at a point, wherever it is in time. Without a point, the clip is there.
function seenOf({ transform, look, params, fade_in = 0, fade_out = 0, ...clip }, point, frame, cuts) {
  const { ratio = 16 / 9, color, alpha } = params.is
  const { x: right = 0, y: down = 0, scaleX: scale = 1, opacity = 1 } = transform ?? {}
  const [x, y] = point ?? [width / 2 + right, height / 2 + down]
  const [across, along] = [
    (x - width / 2 - right) / scale / width + 0.5,
    (y - height / 2 - down) / scale / height + 0.5,
  ]
  const bar = Math.max(0, (1 - (ratio * height) / width) / 2) // beside upright pictures
  const left = Math.max(bar, (look?.cropL ?? 0) / 100)
  if ((point && across < left) || across > 1 - bar || along < 0 || along > 1) return { color, alpha: 0 }
  const part = (gone, length) => (length ? Math.min(1, Math.max(0, gone / length)) : 1)
  const begins = cuts.some(({ next }) => next.id === clip.id) ? 1 : part(frame - clip.start_frame + 0.5, fade_in)
  const ends = cuts.some(({ last }) => last.id === clip.id) ? 1 : part(clip.end_frame - frame - 0.5, fade_out)
  return { color, alpha: alpha * opacity * Math.min(begins, ends) }
}

// `instead` tells for the clips of a cut whether they are there, or "moved" there.
function colorAt({ tracks }, frame, point, cuts, instead = new Map()) {
  const solo = tracks.some(clip => clip.solo)
  return tracks
    .filter(
      clip => !clip.muted && (!solo || clip.solo || clip.layer <= 0) && (instead.get(clip.id) ?? isIn(clip, frame)),
    )
    .sort((a, b) => laneOf(a) - laneOf(b)) // clips of one lane keep their order
    .reduce((under, clip) => {
      const { color, alpha } = seenOf(clip, instead.get(clip.id) === 'moved' ? null : point, frame, cuts)
      return under.map((part, at) => part + (color[at] - part) * alpha)
    }, ground)
}

const distance = (a, b) => Math.max(...a.map((part, at) => Math.abs(part - b[at])))
const mix = (a, b, share) => a.map((part, at) => part + (b[at] - part) * share)
// Returns how far a colour is from all mixtures of the others.
function away(color, others) {
  let near = others[0]
  for (let step = 0; step < 60; step++) {
    const off = color.map((part, at) => part - near[at])
    const along = other => other.reduce((sum, part, at) => sum + (part - near[at]) * off[at], 0)
    const best = others.reduce((a, b) => (along(b) > along(a) ? b : a))
    const length = best.reduce((sum, part, at) => sum + (part - near[at]) ** 2, 0)
    if (length < 1e-6 || along(best) <= 0) break
    near = mix(near, best, Math.min(1, along(best) / length))
  }
  return distance(color, near)
}

const near = 7 // levels of 255 that a compressed picture may differ by
const atEdges = 60 // where an edge moves over a point: films store one hue for four pixels
function faultsOf(scene, frames) {
  const cuts = cutsOf(scene),
    faults = []
  frames.forEach((colors, frame) => {
    const cut = cuts.find(({ begin, end }) => begin <= frame && frame < end)
    points.forEach((point, at) => {
      const now = colors[at]
      const tell = (wanted, what) =>
        faults.push(`frame ${frame} at ${point}: ${now} instead of ${wanted.map(Math.round)}, ${what}`)
      if (!cut) {
        const wanted = colorAt(scene, frame, point, cuts)
        if (distance(now, wanted) > near) tell(wanted, 'without a transition')
        return
      }
      const { last, next, kind, begin, end } = cut
      const by = (one, two, when = frame) => {
        const there = new Map([[last.id, one], [next.id, two]]) // prettier-ignore
        return colorAt(scene, when, point, cuts, there)
      }
      const [leaves, arrives, neither] = [by(true, false), by(false, true), by(false, false)]
      const step = 255 / (end - begin)
      const share = (frame - begin + 0.5) / (end - begin)
      if (kind === 'dissolve') {
        const wanted = mix(leaves, arrives, share)
        if (distance(now, wanted) > near) tell(wanted, kind)
      } else if (!kind.startsWith('dip')) {
        const moved = /push|slide|zoom/.test(kind) ? [neither, by('moved', false), by(false, 'moved')] : []
        if (kind.startsWith('zoom')) moved.push(by('moved', 'moved')) // they overlap
        if (away(now, [leaves, arrives, ...moved]) > atEdges) tell(leaves, `${kind} of other colours`)
      }
      if (frame === begin && distance(now, leaves) > step + near) tell(leaves, `the first of ${kind}`)
      if (frame === end - 1 && distance(now, arrives) > step + near) tell(arrives, `the last of ${kind}`)
      const isSteady = /dip|blur/.test(kind) && frame > begin && distance(neither, by(false, false, frame - 1)) < 1
      if (isSteady && distance(now, frames[frame - 1][at]) > 4 * step + near)
        tell(frames[frame - 1][at], `a jump in ${kind}`)
    })
  })
  return faults
}

// ---- Scenes

const random = seed => () => {
  seed = (seed + 0x6d2b79f5) | 0
  let mixed = Math.imul(seed ^ (seed >>> 15), 1 | seed)
  mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
  return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
}
const kinds = [
  ['dissolve'], ['dip-black'], ['dip-white'], ['zoom-in'], ['zoom-out'], ['blur'], ['iris', 'open'], ['iris', 'close'],
  ...['push', 'slide', 'wipe'].flatMap(kind => ['left', 'right', 'up', 'down'].map(dir => [kind, dir])),
] // prettier-ignore
// None of their edges comes near one of the points.
const places = [{ scaleX: 0.5, scaleY: 0.5 }, { x: 60 }, { y: 45 }, { opacity: 0.6 }]
const points = [30, 95, 150, 225, 290].flatMap(x => [30, 80, 150].map(y => [x, y]))

const plate = {
  id: 'plate',
  kind: 'ui-component',
  params_schema: [],
  default_params: {},
  code_js: `const { color, alpha } = params.is
  const plate = host.domLayer.appendChild(document.createElement('div'))
  plate.style.cssText = 'position: absolute; inset: 0; background: rgb(' + color + '); opacity: ' + alpha
  return { seek() {}, updateParams() {}, dispose() { plate.remove() } }`,
}

// A picture of one colour, as the player gets it
function pictureOf(name, [wide, high], color, alpha = 1) {
  const fill = `<rect width="100%" height="100%" fill="rgb(${color})" fill-opacity="${alpha}" shape-rendering="crispEdges"/>`
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="${wide}" height="${high}">${fill}</svg>`
  const url = `data:image/svg+xml,${encodeURIComponent(drawing)}`
  return { url, play_url: '', name, kind: 'image', missing: false, ratio: wide / high, solid: alpha === 1 }
}
const sizes = { wide: [1280, 720], upright: [405, 720] }

function sceneOf(seed, { count = 0 } = {}) {
  const next = random(seed),
    below = most => Math.floor(next() * most),
    one = list => list[below(list.length)],
    media = {}
  const total = 48
  const clipOf = (lane, start_frame, end_frame) => {
    const id = `${lane.module_id ?? ''}${lane.layer}-${start_frame}`
    const shows = lane.module_id ? 'module' : one(['film', 'film', 'film', 'upright', 'clear', 'module'])
    const is = { color: [below(256), below(256), below(256)], alpha: shows === 'clear' ? 0.5 : 1 }
    const isPicture = shows !== 'module'
    if (isPicture) {
      media[id] = pictureOf(id, sizes[shows] ?? sizes.wide, is.color, is.alpha)
      is.ratio = media[id].ratio
    }
    return {
      ...{ id, label: id, start_frame, end_frame, muted: next() < 0.03, keyframes: [] },
      kind: isPicture ? 'media' : 'ui-component',
      module_id: isPicture ? 'media' : 'plate',
      transform: next() < (lane.changes ? 0.3 : 0.8) ? one(places) : null,
      ...(next() < 0.15 && { look: { cropL: 40 } }),
      ...(next() < 0.2 && { fade_in: 4 }),
      ...(next() < 0.2 && { fade_out: 5 }),
      params: { is, ...(isPicture && { media_id: id }) },
      ...lane,
    }
  }
  const ends = [0, 11 + below(5), 27 + below(5), total] // of the clips that change into each other
  const changing = { layer: below(4), changes: true }
  const tracks = ends.slice(1).map((end, at) => clipOf(changing, ends[at], end))
  for (const [at, clip] of tracks.entries()) {
    const [kind, dir] = one(kinds)
    if (at) clip.transition_in = { kind, dir, frames: 5 + below(6) }
  }
  // Captions that end where another clip begins, on the same layer
  for (const at of [0, 1])
    tracks.push(clipOf({ layer: changing.layer, module_id: 'caption' }, ends[at] + 2, ends[at + 1]))
  for (const layer of [0, 1, 2, 3, 5]) {
    if (layer === changing.layer || next() < 0.5) continue
    for (let at = below(16); at < total; at += below(12)) tracks.push(clipOf({ layer }, at, (at += 9 + below(20))))
  }
  // Clips from another time, which still count for the order.
  for (let at = 100; tracks.length < count; at += 9) tracks.push(clipOf({ layer: below(5) }, at, at + 9))
  if (next() < 0.05) one(tracks).solo = true
  const order = new Map(tracks.map(clip => [clip, next()]))
  tracks.sort((a, b) => order.get(a) - order.get(b))
  const frames = Array.from({ length: total }, (_, frame) => frame)
  const color = `#${ground.map(part => part.toString(16)).join('')}`
  const scene = { width, height, fps: 30, total_frames: 2000, background_color: color, half_open: true, tracks }
  return { scene, frames, drawn: { composition: scene, modules: [plate, { ...plate, id: 'caption' }], media } }
}

async function colorsOf({ drawn, frames }, spots = points) {
  const stills = await call('editor_stills', { scene: drawn, width, height, frames, maxSize: width })
  const input = Buffer.concat(stills.map(({ url }) => Buffer.from(url.split(',')[1], 'base64')))
  const decode = [
    '-v',
    'error',
    '-f',
    'image2pipe',
    '-c:v',
    'mjpeg',
    '-i',
    '-',
    '-f',
    'rawvideo',
    '-pix_fmt',
    'rgb24',
    '-',
  ]
  const pixels = execFileSync('ffmpeg', decode, { input, maxBuffer: 1 << 30 })
  return frames.map((_, frame) =>
    spots.map(([x, y]) => [...pixels.subarray((frame * width * height + y * width + x) * 3).subarray(0, 3)]),
  )
}

const upToEdges = [...points, [1, 80], [318, 80], [150, 1], [150, 179]]

before(() => startWindow())

const first = Number(process.env.SEED ?? 1),
  scenes = Number(process.env.ARRANGEMENTS ?? 8)

test('every frame shows what is arranged, whatever order clips were made in', { timeout: 1e9 }, async () => {
  const wrong = []
  for (let seed = first; seed < first + scenes; seed++) {
    const made = sceneOf(seed, { count: seed % 4 ? 0 : 120 })
    const faults = faultsOf(made.scene, await colorsOf(made))
    if (faults.length) wrong.push(`seed ${seed}, ${faults.length} faults: ${faults.slice(0, 3).join('; ')}`)
  }
  assert.deepEqual(wrong, [])
})

// After a white picture or one that becomes smaller, the ground of the scene may be seen.
test('full pictures change into each other up to the edges, also those with a blurred background', async () => {
  const media = {
    wide: pictureOf('wide', sizes.wide, [200, 40, 40]),
    upright: pictureOf('upright', sizes.upright, [30, 90, 200]),
  }
  const clip = (id, layer, start_frame, end_frame, more) => ({
    ...{ id, label: id, layer, start_frame, end_frame, muted: false, keyframes: [], transform: null },
    ...{ kind: 'media', module_id: 'media', ...more },
  })
  const wrong = []
  for (const [kind, dir] of kinds.filter(([kind, dir]) => !/dip-white|zoom-out|right|down/.test(kind + dir)))
    for (const names of [
      ['upright', 'wide'],
      ['wide', 'upright'],
      ['upright', 'upright'],
      ['wide', 'wide'],
    ]) {
      const tracks = names.flatMap((media_id, at) => {
        const [start, end] = [12 * at, 12 * at + 12]
        const film = clip(`film ${at}`, 1, start, end, { params: { media_id } })
        if (at) film.transition_in = { kind, dir, frames: 8 }
        const look = { blur: 6, brightness: 0.72 }
        const ground = clip(`ground ${at}`, 0, start, end, { look, params: { media_id, fit: 'cover', ground: true } })
        return media_id === 'upright' ? [film, ground] : [film]
      })
      const scene = { width, height, fps: 30, total_frames: 24, background_color: '#00ff00', half_open: true, tracks }
      const frames = [8, 9, 12, 14, 15]
      const drawn = { composition: scene, modules: [], media }
      const seen = await colorsOf({ drawn, frames }, upToEdges)
      seen.forEach((colors, at) =>
        colors.forEach((color, point) => {
          // Nothing here is greener than the upright picture, except the ground of the scene.
          if (color[1] > 100)
            wrong.push(`${names} ${kind} ${dir ?? ''} at ${frames[at]}, ${upToEdges[point]}: ${color}`)
        }),
      )
    }
  assert.deepEqual(wrong, [])
})

test('a camera that moves fast shows no ground at the edges', async () => {
  const camera = {
    ...{ id: 'camera', kind: 'camera', params_schema: [], default_params: {} },
    code_js: `return { seek() {}, updateParams() {}, dispose() {}, camera(at) {
      const pose = { x: 60 * Math.sin(at), blur: at % 3 }
      return { ...pose, motion: 1, cover: host.cover({ x: 60 }) }
    } }`,
  }
  const clip = { layer: 1, start_frame: 0, end_frame: 9, muted: false, keyframes: [], transform: null }
  const tracks = [
    { ...clip, id: 'film', label: '', kind: 'media', module_id: 'media', params: { media_id: 'film' } },
    { ...clip, id: 'camera', label: '', kind: 'camera', module_id: 'camera', params: {} },
  ]
  const composition = { width, height, fps: 30, total_frames: 9, background_color: '#00ff00', half_open: true, tracks }
  const drawn = { composition, modules: [camera], media: { film: pictureOf('film', sizes.wide, [200, 40, 40]) } }
  const seen = await colorsOf({ drawn, frames: [0, 1, 2, 3, 4, 5] }, upToEdges)
  assert.ok(Math.max(...seen.flat().map(([, green]) => green)) < 50)
})

test('a camera leaves captions where they are', async () => {
  const camera = {
    ...{ id: 'camera', kind: 'camera', params_schema: [], default_params: {} },
    code_js: 'return { seek() {}, updateParams() {}, dispose() {}, camera: () => ({ x: 400 }) }',
  }
  const clip = { label: '', start_frame: 0, end_frame: 9, muted: false, keyframes: [], transform: null }
  const params = { is: { color: [40, 40, 200], alpha: 1 } }
  const tracks = [
    { ...clip, id: 'words', layer: 1, kind: 'ui-component', module_id: 'caption', params },
    { ...clip, id: 'camera', layer: 90, kind: 'camera', module_id: 'camera', params: {} },
  ]
  const composition = { width, height, fps: 30, total_frames: 9, background_color: '#00ff00', half_open: true, tracks }
  const drawn = { composition, modules: [camera, { ...plate, id: 'caption' }], media: {} }
  const [colors] = await colorsOf({ drawn, frames: [3] })
  assert.ok(Math.max(...colors.map(([, green]) => green)) < 60)
})
