// The product's own service, from the first login to an answer from a new knowledge server, and with failures of the
// service. ffmpeg is real. The speech model, the agents and the packages for vectors are simulated. APP_DRIVER names
// the program.
import assert from 'node:assert/strict'
import { execFileSync } from 'node:child_process'
import { mkdtempSync, openSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, before, test } from 'node:test'
import { setTimeout as sleep } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { installAgents } from '../../app/driver/agent_stand_in.mjs'
import { greyDot, startBackEnd } from './back-end.mjs'
import { drawFilm, placeModel, startService } from './services.mjs'
import { startProgram } from './start.mjs'
import { videoAnswers } from './video-answers.mjs'

const password = ' 비밀 "번호" 1 '
const folder = mkdtempSync(join(tmpdir(), 'stage-back-end-'))
const data = join(folder, 'data')
const film = join(folder, 'film.mp4')
const packages = fileURLToPath(new URL('../../app/driver/stand_ins/python_packages.py', import.meta.url))
let program, backEnd

const answers = (asked, reply) => ({ program: 'claude', asked, steps: [{ reply }] })
const plays = [
  { program: 'whisper-cli', heard: [[0.2, 2, '두부는 마지막에 넣어요']] },
  answers('흩어진 자료 조각', { topics: [{ title: '찌개 끓이기', about: '순서', chunks: [0, 1, 2] }] }),
  answers('지식 노트를 써 줘', { body: '두부는 마지막에 넣는다', questions: ['두부는 언제 넣어요?'] }),
  answers('을 한 장으로 써 줘', { body: '순서를 먼저 본다' }),
  answers('찾기 좋게 다듬어라', {}),
  answers('전문가야. 지금 메신저로', { answer: '두부는 **마지막에** 넣어요' }),
  ...videoAnswers,
  { program: 'claude' },
]

before(async () => {
  drawFilm(film, 4, { size: '320x180', rate: 10 })
  placeModel(data)
  execFileSync('python3', [packages, 'ready', data])
  backEnd = await startBackEnd(password)
  const env = installAgents(folder, { plays }, ['claude', 'whisper-cli'])
  const args = ['--no-window', '--backend', backEnd.address]
  program = await startProgram(process.env.APP_DRIVER, args, env, data, openSync(join(folder, 'log'), 'a'))
})
after(() => {
  program?.stop()
  backEnd?.stop()
  rmSync(folder, { recursive: true, force: true, maxRetries: 10 })
})

const call = (name, args = {}) => program.ask({ do: 'call', name, args })
const refused = (name, args, message) => assert.rejects(call(name, args), message)
const logIn = () => call('video_api_login', { username: ' 민지 ', password })
async function jobWhen(ready) {
  for (const end = Date.now() + 120_000; ; await sleep(50)) {
    const [job] = await call('video_jobs')
    if (ready(job)) return job
    assert.ok(Date.now() < end, `still: ${job.label} (${job.enrich_label})`)
  }
}
const ask = mcp => call('video_chat', { question: '두부는 언제 넣어요?', history: [], mcp })

test('a knowledge server is built and answers', { timeout: 180_000 }, async () => {
  await refused('video_mcp_list', {}, /먼저 Mivex에 로그인해 주세요/)
  await refused('video_api_login', { username: '민지', password: 'x' }, /아이디 또는 비밀번호가 맞지 않아요/)
  assert.equal(await logIn(), '민지')
  assert.deepEqual(await call('video_api_status'), { username: '민지', api_url: backEnd.address })

  // A video is uploaded by itself once it has been analysed.
  const [id] = await call('video_analyze_many', { sources: [film], domain: 'food' })
  await jobWhen(job => job.vector_count > 0)
  assert.equal(backEnd.videos.get(id).title, '김치찌개 정리')
  const hits = await call('video_vector_search', { query: '두부' })
  assert.deepEqual(
    hits.map(hit => hit.video),
    [id],
  )

  const body = { name: '찌개', description: '', rule: { domains: ['food'] }, videos: [], exclude: [] }
  const { public_id } = await call('video_mcp_save', { slug: 'stew', body })
  assert.deepEqual(await call('video_mcp_knowledge_build', { slug: 'stew' }), { state: 'ready', count: 3 })
  assert.deepEqual(
    backEnd.knowledge.get('stew').notes.map(note => note.title),
    ['관점', '찌개 끓이기', '그 밖에 아는 것'],
  )
  await call('video_local_build')
  const reply = await ask(public_id)
  assert.equal(reply.answer, '두부는 **마지막에** 넣어요')
  assert.equal(reply.knowledge, true)
  assert.equal((await ask('other')).answer, '서버의 답')
  const { path } = await call('video_outfit_image', { outfit: '흰 앞치마' })
  assert.equal(readFileSync(path, 'base64'), greyDot)
})

test('a service that fails takes nothing along', { timeout: 120_000 }, async () => {
  const build = message => refused('video_mcp_knowledge_build', { slug: 'stew' }, message)
  backEnd.fault = 'full'
  await build(/자리가 없어요/)
  backEnd.fault = 'cut'
  await build(/Mivex API에 연결하지 못했어요: /)
  backEnd.fault = 'broken'
  await build(/없는 MCP 예요/)
  backEnd.fault = 'hostile'
  await build(/없는 MCP 예요/)
  await assert.rejects(ask('stew'), /답을 만들지 못했어요/)
  await refused('video_outfit_image', { outfit: '흰 앞치마' }, /서버가 이미지를 돌려주지 않았어요/)
  assert.ok(!backEnd.asked.some(({ name }) => name.includes('elsewhere')))
  backEnd.fault = 'slow'
  assert.equal((await call('video_mcp_list')).servers.length, 1)
  backEnd.fault = ''

  // The service ends the login without telling this computer. What is stored here can still be used.
  backEnd.forgetLogins()
  await build(/Mivex 로그인이 풀렸어요. 다시 로그인해 주세요/)
  assert.equal((await ask('stew')).knowledge, true)
  await logIn()
  await call('video_mcp_list')

  // Another address needs another login and gets nothing from this one.
  const stranger = await startService()
  await call('video_set_api_url', { url: `${stranger.address}/` })
  await refused('video_mcp_list', {}, /먼저 Mivex에 로그인해 주세요/)
  assert.equal((await call('video_api_status')).username, null)
  assert.deepEqual(stranger.asked, [])
  stranger.stop()
  await call('video_set_api_url', { url: '' })
  await call('video_mcp_list')
})

test('token and password are written nowhere', async () => {
  const secrets = ['token-', '비밀 "번호"', '비밀 \\"번호']
  for (const { name, headers, body } of backEnd.asked) {
    const isLogin = name === 'POST /v1/auth/login'
    assert.ok(!secrets.some(secret => name.includes(secret)))
    assert.ok(isLogin || !secrets.some(secret => body.includes(secret)), name)
    assert.equal(!headers.authorization, isLogin, name)
  }
  const files = readdirSync(folder, { recursive: true }).map(path => join(folder, path))
  const telling = files.filter(path => {
    if (!statSync(path, { throwIfNoEntry: false })?.isFile()) return false
    const content = readFileSync(path)
    return secrets.some(secret => content.includes(secret))
  })
  assert.deepEqual(telling, [])
  await call('video_api_logout')
  assert.equal((await call('video_api_status')).username, null)
})
