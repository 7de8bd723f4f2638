// Simulates the product's own service. It refuses every request that isn't exactly as agreed. `fault` makes it "slow",
// "cut" (answers break off), "full", "broken" or "hostile". `forgetLogins` ends all sessions.
import { randomBytes } from 'node:crypto'
import { setTimeout as sleep } from 'node:timers/promises'
import { startService } from './services.mjs'

const text = value => typeof value === 'string'
const flag = value => typeof value === 'boolean'
const count = Number.isInteger
const object = value => value?.constructor === Object
const listOf = fits => value => Array.isArray(value) && value.every(fits)
const maybe = fits => value => value === undefined || fits(value)
const record = members => value =>
  object(value) &&
  Object.keys(value).every(name => name in members) &&
  Object.entries(members).every(([name, fits]) => fits(value[name]))

const video = record({
  ...{ ad: flag, category: text, channel: text, dataset: object, domain: text, handle: text, source: text },
  ...{ summary: text, tags: listOf(text), title: text },
  chunks: listOf(record({ id: text, kind: text, label: text, text })),
})
const note = record({
  ...{ kind: text, title: text, about: text, body: text, refs: listOf(text) },
  questions: listOf(record({ q: text, likes: count })),
})
const search = { query: text, top_k: value => value === 20, domain: maybe(text), category: maybe(text) }
const question = { question: value => text(value) && value.length <= 990, mcp: maybe(text) }
const messages = listOf(record({ role: text, text }))

// An answer to any request that tries to do harm, with paths that lead elsewhere and members of wrong types.
const harm = {
  servers: [5, { slug: '../../elsewhere', public_id: 'stew', name: 7, videos: 'v', hide_names: [1], prompt: [] }],
  ...{ state: 'ready', notes: [null, { status: 'done', kind: 'note', body: 5 }], data: 'x', count: -1, image: 5 },
}

// A PNG of one pixel.
export const greyDot = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAAAAAA6fptVAAAACklEQVR4nGNoAAAAggCBd81ytgAAAABJRU5ErkJggg=='

export async function startBackEnd(password) {
  const tokens = new Set()
  const videos = new Map()
  const servers = new Map()
  const knowledge = new Map()
  const installed = new Set()
  const offered = () => [...servers.values()].map(({ public_id, name }) => ({ public_id, name }))

  function keepVideo(body, id) {
    videos.set(id, body)
    return { count: body.chunks.length, dataset_key: `d-${id}`, vectors_key: `v-${id}` }
  }
  function keepServer(body, slug) {
    const public_id = servers.get(slug)?.public_id ?? `vmcp_${randomBytes(10).toString('hex')}`
    servers.set(slug, { ...body, slug, public_id })
    return servers.get(slug)
  }
  function keepKnowledge({ notes }, slug) {
    knowledge.set(slug, { state: 'ready', notes: notes.map(note => ({ ...note, status: 'done' })) })
    return { state: 'ready', count: notes.length }
  }
  const picture = { image: greyDot, model: 'painter', left: 3 }
  const found = () => ({ data: [...videos].map(([id, { title }]) => ({ video: id, title, score: 0.5 })) })

  // The expected body, or null if there is none, and the answer. ID stands for a name in the path.
  const routes = {
    'PUT /v1/video-data/videos/ID': [video, keepVideo],
    'POST /v1/video-data/search': [record({ ...search, kind: maybe(text) }), found],
    'POST /v1/video-data/chat': [record({ ...question, history: messages }), () => ({ answer: '서버의 답' })],
    'POST /v1/video-data/outfit-image': [record({ outfit: text, model: maybe(object) }), () => picture],
    'GET /v1/video-mcp/servers': [null, () => ({ servers: [...servers.values()] })],
    'PUT /v1/video-mcp/servers/ID': [object, keepServer],
    'DELETE /v1/video-mcp/servers/ID': [null, (_, slug) => ({ ok: servers.delete(slug) })],
    'GET /v1/video-mcp/servers/ID/knowledge': [null, (_, slug) => knowledge.get(slug) ?? { state: 'none' }],
    'POST /v1/video-mcp/servers/ID/knowledge': [null, () => ({ state: 'building' })],
    'PUT /v1/video-mcp/servers/ID/knowledge': [
      record({ videos: count, names: listOf(text), notes: listOf(note) }),
      keepKnowledge,
    ],
    'GET /v1/mcp-store/video': [null, () => ({ items: offered() })],
    'GET /v1/mcp-store/installed': [null, () => ({ items: offered().filter(each => installed.has(each.public_id)) })],
    'GET /v1/mcp-store/video/ID': [null, (_, id) => offered().find(each => each.public_id === id) ?? {}],
    'POST /v1/mcp-store/video/ID/install': [null, (_, id) => ({ ok: !!installed.add(id) })],
    'DELETE /v1/mcp-store/video/ID/install': [null, (_, id) => ({ ok: installed.delete(id) })],
  }
  const refuse = (status, message) => [status, { error: { message } }]

  function logIn(body, headers) {
    if (headers.authorization || !record({ username: text, password: text })(body)) return refuse(400, '잘못된 로그인')
    if (body.password !== password) return refuse(401, '틀렸어요')
    const token = `token-${randomBytes(8).toString('hex')}`
    tokens.add(token)
    return [200, { session: { token, expires_at: '2030-01-01T00:00:00Z' }, user: { username: body.username } }]
  }
  function carryOut({ method, url, headers }, content) {
    const body = content.length ? JSON.parse(content) : null
    if (method === 'POST' && url === '/v1/auth/login') return logIn(body, headers)
    if (!tokens.has(headers.authorization?.replace('Bearer ', ''))) return refuse(401, '누구세요')
    const asked = `${method} ${url}`
    for (const [route, [fits, answer]] of Object.entries(routes)) {
      const match = new RegExp(`^${route.replace('ID', '([\\w-]+)')}$`).exec(asked)
      if (!match) continue
      const isRight = fits ? fits(body) && headers['content-type'] === 'application/json' : !body
      return isRight ? [200, answer(body, match[1])] : refuse(400, `잘못된 요청: ${asked}`)
    }
    return null // the service has no such address
  }

  const backEnd = { videos, servers, knowledge, tokens, fault: '', forgetLogins: () => tokens.clear() }
  const service = await startService(async (content, request) => {
    if (backEnd.fault === 'slow') await sleep(1500)
    if (backEnd.fault === 'cut') request.socket.destroy()
    if (backEnd.fault === 'full') return refuse(507, '자리가 없어요')
    if (backEnd.fault === 'broken') return [200, '<html>']
    if (backEnd.fault === 'hostile') return [200, harm]
    return carryOut(request, content)
  })
  return Object.assign(backEnd, service)
}
