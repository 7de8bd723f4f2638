// The messages of the library's chat. All are in the same room, and each knows to which conversation it belongs.
import type { AskPrompt, ChatMessage, ChatReply, GlossaryTerm, Outfit } from '../../native/commands'

// Additional parts of an answer, as far as they were provided.
export interface Said {
  found: number
  videos: number
  knowledge: boolean
  suggestions: string[]
  terms: GlossaryTerm[]
  ask: AskPrompt | null
  outfits: Outfit[]
}
export interface Message {
  id: number
  role: 'user' | 'agent'
  text: string
  at: number
  talk: number
  server: string
  said: Said
  pictures: Record<number, string> // of outfits, by their index in the answer
}
const list = <T>(value: unknown): T[] => (Array.isArray(value) ? value : [])

export const saidIn = (reply: Partial<ChatReply>): Said => ({
  found: Number(reply.found) || 0,
  videos: Number(reply.videos) || 0,
  knowledge: !!reply.knowledge,
  suggestions: list(reply.suggestions),
  terms: list(reply.terms),
  ask: reply.ask ?? null,
  outfits: list(reply.outfits),
})
export function readMessage({ id, role, body, created_at, mcp, extra }: ChatMessage): Message {
  const more = (extra ?? {}) as Partial<ChatReply> & { talk?: number; pictures?: Record<number, string> }
  return {
    ...{ id, text: body, at: created_at, server: mcp },
    role: role === 'user' ? 'user' : 'agent',
    talk: more.talk ?? 0,
    said: saidIn(more),
    pictures: more.pictures ?? {},
  }
}
export const extraOf = ({ talk, said, pictures, role }: Message) =>
  role === 'user' ? { talk } : { talk, ...said, pictures }

// Newest first. The first question of each conversation is its name.
export function talksOf(messages: Message[]): { talk: number; name: string; at: number }[] {
  const talks = new Map<number, { talk: number; name: string; at: number }>()
  for (const { talk, text, at } of messages) {
    const known = talks.get(talk)
    if (known) known.at = at
    else talks.set(talk, { talk, name: text, at })
  }
  return [...talks.values()].sort((a, b) => b.at - a.at)
}

export const readText = ({ found, videos, knowledge }: Said) =>
  !found
    ? ''
    : knowledge || !videos
      ? `지식 ${found}개를 읽었습니다`
      : `영상 ${videos}편의 지식 ${found}개를 읽었습니다`

// ---- Words in an answer that have an explanation

export interface Piece {
  text: string
  meaning?: string
}
export function explained(text: string, terms: GlossaryTerm[]): Piece[] {
  const pieces: Piece[] = []
  let from = 0
  while (from < text.length) {
    let next: { at: number; term: GlossaryTerm } | null = null
    for (const term of terms) {
      const at = term.name ? text.indexOf(term.name, from) : -1
      // If two begin at the same position, uses the longer one.
      if (at >= 0 && (!next || at < next.at || (at === next.at && term.name.length > next.term.name.length)))
        next = { at, term }
    }
    if (!next) break
    if (next.at > from) pieces.push({ text: text.slice(from, next.at) })
    pieces.push({ text: next.term.name, meaning: next.term.meaning })
    from = next.at + next.term.name.length
  }
  if (from < text.length) pieces.push({ text: text.slice(from) })
  return pieces
}

// ---- Details about the user, for the right sizes

export interface Asker {
  height: number | null
  size: string
  body: string
}
export const bodies = {
  slim: '마른',
  average: '보통',
  athletic: '탄탄한',
  chubby: '통통한',
  short: '작은',
  beard: '수염',
}
export const sizes = ['', 'XS', 'S', 'M', 'L', 'XL', 'XXL']
const parts = ({ height, size }: Asker) => [height && `키 ${height}`, size && `평소 ${size}`].filter(Boolean)
export const askerName = (asker: Asker) =>
  parts(asker).join(', ') || (asker.body in bodies ? bodies[asker.body as keyof typeof bodies] : '내 사이즈')
// A beard doesn't affect how clothes fit.
export const profileOf = (asker: Asker): string =>
  [
    asker.height && `키 ${asker.height}cm`,
    asker.size && `평소 사이즈 ${asker.size}`,
    asker.body && asker.body !== 'beard' && `체형 ${bodies[asker.body as keyof typeof bodies]}`,
  ]
    .filter(Boolean)
    .join(', ')
