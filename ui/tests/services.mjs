// Simulates external services. They record all requests and give the answers that they are told to.
import { execFileSync, spawnSync } from 'node:child_process'
import { mkdirSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import { join } from 'node:path'

export const tone = (seconds = 1, pitch = 440) =>
  spawnSync(
    'ffmpeg',
    ['-v', 'error', '-f', 'lavfi', '-i', `sine=f=${pitch}:d=${seconds},afade=out:d=${seconds}`, '-f', 'mp3', '-'],
    { maxBuffer: 1 << 24 },
  ).stdout

// The files of the speech model, as far as the program checks them.
export function placeModel(data) {
  mkdirSync(join(data, 'models'), { recursive: true })
  writeFileSync(join(data, 'models/ggml-large-v3-turbo-q5_0.bin'), 'lmgg')
}
// A moving picture with a tone.
export function drawFilm(path, seconds, { size = '640x360', rate = 30 } = {}) {
  const sources = [`testsrc=s=${size}:r=${rate}:d=${seconds}`, `sine=f=220:d=${seconds}`]
  const inputs = sources.flatMap(each => ['-f', 'lavfi', '-i', each])
  execFileSync('ffmpeg', ['-v', 'error', ...inputs, '-pix_fmt', 'yuv420p', path])
}

// `otherwise` answers requests that `answers` doesn't have.
export async function startService(otherwise) {
  const answers = new Map() // "METHOD /path" without the query: [status, body], or a function of the request
  const asked = []
  const server = createServer(async (request, response) => {
    const body = Buffer.concat(await request.toArray())
    const name = `${request.method} ${request.url.split('?')[0]}`
    asked.push({ name, headers: request.headers, body })
    const answer = answers.get(name) ?? otherwise
    const [status, content] = (typeof answer === 'function' ? await answer(body, request) : answer) ?? [404, '{}']
    response
      .writeHead(status)
      .end(typeof content === 'string' || Buffer.isBuffer(content) ? content : JSON.stringify(content))
  })
  await new Promise(done => server.listen(0, '127.0.0.1', done))
  return { answers, asked, address: `http://127.0.0.1:${server.address().port}`, stop: () => server.close() }
}

export const voices = {
  voices: [
    ['서연', '차분하고 또렷함'],
    ['도윤', '낮고 느긋함'],
    ['하린', '밝고 빠름'],
    ['지호', '뉴스처럼 단정함'],
  ].map(([name, description], at) => ({
    voice_id: `v${at}`,
    name,
    labels: { description },
    verified_languages: [{ language: 'ko' }, { language: 'en' }],
  })),
}
