// Draws the library's pictures of effects: node ui/effects/draw.mjs STAGE-DRIVER [kind…]. Each picture comes from a small
// film with the scene in scene.json and the parts given in effects.json. `start` there isn't for the picture: it has the
// initial values of an effect that users add.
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

// `on` chooses the layer with the effect: the card, a pane of glass in front of it, the night sky, or space.
function film(kind, { on = 'card', time = 0, list = 'effects', parts = [{}] }) {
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
  if (effect.hidden || (wanted.length && !wanted.includes(kind))) continue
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
