// Measures what is seen of cut films while they play: which pictures appear, when, and which are wrong. For comparison,
// a page that contains nothing else plays one of the recordings at the same place, in the same web view.
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { atRest, cellsIn, numbered, rising, watch, worked } from './numbers.mjs'

const fps = 30
const long = 60 // frames of a piece

// Each piece has the index of its recording, the second at which it starts, its speed and perhaps its length in frames.
const cases = {
  'a bare page': { pieces: [[0, 4, 1, 8 * long]], bare: true },
  'one film': { pieces: [[0, 4, 1, 8 * long]] },
  'plain splits': { pieces: [4, 6, 8, 10, 12].map(from => [0, from, 1]) },
  'jumps within it': { pieces: [4, 31, 17.5, 44, 9.2].map(from => [0, from, 1]) },
  'another recording': { pieces: [4, 31, 17.5, 44, 9.2].map((from, at) => [at % 2, from, 1]) },
  'half and double speed': {
    pieces: [
      [0, 4, 1],
      [0, 20, 0.5],
      [1, 30, 2],
      [0, 40, 1],
    ],
  },
  dissolves: { pieces: [4, 31, 17.5, 44].map((from, at) => [at % 2, from, 1]), transition: 12 },
  'an edit while it plays': {
    pieces: [4, 31, 17.5].map((from, at) => [at % 2, from, 1]),
    keys: ['ctrl+shift+d', 'ctrl+z'],
  },
  'back over a cut': { pieces: [4, 31, 17.5].map((from, at) => [at % 2, from, 1]), back: true },
}

const middle = list => [...list].sort((a, b) => a - b)[list.length >> 1]
const lengthOf = ({ pieces }) => pieces.reduce((sum, [, , , length = long]) => sum + length, 0)

function clipsOf({ pieces, transition }, clip, media) {
  let start = 0
  return pieces.map(([recording, from, speed, length = long], at) => {
    const end = start + length
    const piece = clip(`piece ${at}`, 'media', 'media', 1, start, end, {
      source_offset: from,
      source_span: (length / fps) * speed,
      params: { media_id: media[recording], ...(speed !== 1 && { speed }) },
      ...(transition && at && { transition_in: { kind: 'dissolve', dir: 'left', frames: transition } }),
    })
    start = end
    return piece
  })
}

// Returns the frame of the film that shows this picture. If there are several, takes the one nearest to `about`.
// Returns null if none is near.
function frameOf({ recording, number }, { pieces }, about) {
  let start = 0
  let best = null
  for (const [of, from, speed, length = long] of pieces) {
    const frame = start + (number - from * fps) / speed
    // At half speed, each picture is shown for two frames, and `frame` is the first of them.
    const isHere = of === recording && frame > start - 1 / speed && frame < start + length
    if (isHere && (best === null || Math.abs(frame - about) < Math.abs(best - about))) best = frame
    start += length
  }
  return best !== null && Math.abs(best - about) < 6 ? best : null
}

// `key` is the time at which the key was pressed, and `from` the frame that was shown until then.
function judge(film, { shown, tone }, key, from) {
  const heard = tone.filter(({ time }) => time > key)
  const after = shown.filter(({ time }) => time > key)
  // When the film's first frame should have appeared, according to the sound or, without any, the pictures.
  const begun = middle(
    film.bare
      ? after.slice(60, 400).map(({ time, number }) => time - (number / fps - film.pieces[0][1]) * 1000)
      : heard.map(({ time, second }) => time - second * 1000),
  )
  const cuts = film.pieces.map((_, at) => lengthOf({ pieces: film.pieces.slice(0, at) })).slice(1)
  const inTransition = frame => cuts.some(cut => Math.abs(frame - cut) <= (film.transition ?? 0) / 2 + 2)
  const rows = after
    .map((one, at) => ({
      ...one,
      now: Math.max(from, ((one.time - begun) * fps) / 1000),
      lasts: (after[at + 1]?.time ?? one.time) - one.time,
    }))
    .filter(({ now }) => now < lengthOf(film) - 3)
    .map(one => {
      const frame = one.number === null ? null : frameOf(one, film, one.now)
      const isWrong = frame === null && !(film.transition && one.number === null && inTransition(one.now))
      return { ...one, frame, isWrong }
    })

  const first = rows.find(({ frame }) => frame !== null && frame > from + 0.5)
  const playing = rows.filter(({ time }) => time >= first?.time)
  const stands = [0]
  playing.forEach((row, at) => {
    if (!at || row.number !== playing[at - 1].number) stands.push(0)
    if (row.number !== null) stands[stands.length - 1] += row.lasts
  })
  const known = playing.filter(({ frame }) => frame !== null)
  const seen = new Set(known.map(({ frame }) => Math.round(frame)))
  return {
    'first picture ms': Math.round(first?.time - key),
    'passed over': Math.max(0, Math.round(first?.frame - from) - 1),
    'wrong ms': Math.round(rows.filter(row => row.isWrong).reduce((sum, { lasts }) => sum + lasts, 0)),
    'stands ms': Math.round(Math.max(...stands)),
    'seen %': Math.round((100 * seen.size) / Math.max(1, known.at(-1)?.now - first?.frame)),
    ...(!film.bare && {
      'first sound ms': Math.round(heard[0]?.time - key),
      'after sound ms': Math.round((middle(known.map(({ now, frame }) => now - frame)) * 1000) / fps),
    }),
    rows,
  }
}

// Calls `tell` with the name and the figures of each case. `films` are existing recordings to use.
export async function playCuts({ folder, program, display, card, scene, clip, opened, names, films, tell }) {
  const run = text => program.ask({ do: 'script', text, window: 'main' })
  const keys = text => program.ask({ do: 'key', keys: text })
  const recordings = films ?? [
    await numbered(join(folder, 'one.mp4'), 0, 50),
    await numbered(join(folder, 'two.mp4'), 1, 50),
  ]
  const call = (name, args) => program.ask({ do: 'call', name, args })
  const id = await call('editor_project_create', { spec: scene([], 1) })
  const paths = [...recordings, rising(join(folder, 'rising.wav'), 20)]
  const [one, two, tone] = await call('editor_media_import', { projectId: id, paths })
  for (const name of names ?? Object.keys(cases)) {
    const film = cases[name]
    const length = lengthOf(film)
    const span = { source_offset: 0, source_span: length / fps, params: { media_id: tone.id } }
    const tracks = [...clipsOf(film, clip, [one.id, two.id]), clip('tone', 'audio', 'audio', 0, 0, length, span)]
    const spec = { ...scene(tracks, length), job_id: id, width: 1920, height: 1080 }
    await call('editor_project_save', { id, spec, manual: true })
    await opened(program, id)
    await atRest(program.child.pid)
    const place = await run(`(() => {
      addEventListener('keydown', event => (window.pressed = performance.timeOrigin + event.timeStamp), true)
      const { x, y, width, height } = document.querySelector('.picture').getBoundingClientRect()
      return { x, y: y + outerHeight - innerHeight, width, height }
    })()`)
    if (film.bare) {
      await run(`(() => {
        const { x, y, width, height } = document.querySelector('.picture').getBoundingClientRect()
        document.body.innerHTML = ''
        const video = document.createElement('video')
        Object.assign(video, { muted: true, playsInline: true, preload: 'auto', src: ${JSON.stringify(one.play_url)} })
        video.style.cssText = \`position: fixed; left: \${x}px; top: \${y}px; width: \${width}px; height: \${height}px\`
        video.addEventListener('loadeddata', () => (video.currentTime = ${film.pieces[0][1]}), { once: true })
        document.body.append(video)
        addEventListener('keydown', () => video.play())
      })()`)
      await atRest(program.child.pid)
    }
    let from = 0
    if (film.back) {
      await keys('space')
      await sleep(2900)
      await keys('space')
      for (let time = 0; time < 3; time++) await keys('shift+Left')
      const told = await run(`document.querySelector('button.time').textContent.trim().split(':').map(Number)`)
      from = told.at(-2) * fps + told.at(-1)
      await sleep(300)
    }
    const stop = watch({ folder, display, place: cellsIn(place), server: card.server })
    await sleep(1000)
    const begun = [Date.now(), worked(program.child.pid)]
    await keys('space')
    const key = await run('window.pressed')
    const end = key + ((length - from) / fps) * 1000 + 300
    for (const key of film.keys ?? []) {
      await sleep(1100)
      await keys(key)
    }
    await sleep(Math.max(0, end - Date.now()))
    const cores = ((worked(program.child.pid) - begun[1]) * 1000) / (Date.now() - begun[0])
    const seen = await stop()
    await tell(name, { ...judge(film, seen, key, from), cores: Number(cores.toFixed(2)) })
  }
}
