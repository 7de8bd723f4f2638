// Draws the library's pictures of effects: node ui/effects/draw.mjs STAGE-DRIVER [kind…]. Each is a small film, made
// from the scene below and what effects.json says of it; `start` there is what the effect begins with in a real film.
import { execFileSync, spawn } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import readline from 'node:readline'
import { fileURLToPath } from 'node:url'

const [driver, ...wanted] = process.argv.slice(2)
const here = name => fileURLToPath(new URL(name, import.meta.url))
const read = name => JSON.parse(readFileSync(here(name), 'utf8'))
const [scene, effects] = [read('scene.json'), read('effects.json')]
const work = mkdtempSync(join(tmpdir(), 'effects-'))

let count = 0
const part = ({ children, ...rest }) => ({ id: `effect-${count++}-part`, enabled: true, ...rest, ...(children && { children: children.map(part) }) })

// On the card, on a pane of glass before it, on a layer that fills the night, or in the space before that.
function film(kind, { on = 'card', time = 0, list = 'effects', parts }) {
  const text = structuredClone(scene)
  const main = text.artboards.find(board => board.id === 'main')
  const shown = { ground: true, card: on === 'card' || on === 'pane' }
  main.layers = main.layers.filter(({ id }) => shown[id] ?? id === on)
  main.layers.find(layer => layer.id === on).parts = { [list]: parts.map(each => part({ kind, ...each })) }
  text.scenes[0].source_in = time
  return text
}

const child = spawn(driver, [], { stdio: ['pipe', 'pipe', 'ignore'] })
const lines = readline.createInterface({ input: child.stdout })[Symbol.asyncIterator]()
async function ask(request) {
  child.stdin.write(`${JSON.stringify(request)}\n`)
  const { ok, error } = JSON.parse((await lines.next()).value)
  if (error) throw new Error(error.message)
  return ok
}
for (const [kind, effect] of Object.entries(effects)) {
  if (wanted.length && !wanted.includes(kind)) continue
  const picture = join(work, `${kind}.png`)
  try {
    await ask({ do: 'load', text: JSON.stringify(film(kind, effect)) })
    await ask({ do: 'frame', frame: 0, out: picture })
    execFileSync('ffmpeg', ['-v', 'error', '-y', '-i', picture, '-c:v', 'libwebp', '-quality', '86', here(`../static/studio-effects/${kind}.webp`)])
  } catch (failure) {
    console.error(`${kind}: ${failure.message}`)
    process.exitCode = 1
  }
}
child.stdin.end()
rmSync(work, { recursive: true })
