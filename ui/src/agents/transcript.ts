// Turns an agent's events for one message into parts, in order: texts, thoughts and tools. The same events give the
// same parts, whether they arrive live or come from the database.

export interface TextPart {
  type: 'text'
  text: string
}
export interface ThoughtPart {
  type: 'thought'
  text: string
  tokens: number
  seconds?: number
  since?: number
}
export interface ToolPart {
  type: 'tool'
  id: string
  name: string
  args: Record<string, unknown> // only those that distinguish calls, since whole edits would fill the memory
  ok: boolean | null // null: still running
  why: string // the reason for a failure
  images: string[] // pictures that the agent saw, as data addresses
  seconds?: number
  since?: number
}
export type Part = TextPart | ThoughtPart | ToolPart

export type ChatEvent = { run_id: string; seq?: number; storage_error?: boolean } & (
  | { kind: 'start'; provider: string; account: string; model: string; effort: string }
  | { kind: 'session'; session: unknown }
  | { kind: 'usage'; usage: unknown }
  | { kind: 'done'; stopped: boolean; error: string | null }
  | { kind: 'text_start' | 'thinking_start' }
  | { kind: 'text' | 'thinking'; delta: string }
  | { kind: 'thinking_tokens'; tokens: number }
  | { kind: 'thought'; text: string; tokens: number }
  | { kind: 'tool'; id: string; name: string; args: unknown }
  | { kind: 'tool_done'; id: string; ok: boolean; text: string; images: string[] }
)

function brief(args: unknown): Record<string, unknown> {
  if (typeof args !== 'object' || !args || Array.isArray(args)) return {}
  return Object.fromEntries(
    Object.entries(args)
      .filter(
        ([, value]) =>
          typeof value === 'number' || typeof value === 'boolean' || (typeof value === 'string' && value.length < 200),
      )
      .slice(0, 12),
  )
}

const secondsSince = (since: number | undefined, now: number | undefined) =>
  since === undefined || now === undefined ? {} : { seconds: Math.round((now - since) / 100) / 10 }

// A thought ends as soon as anything else happens.
function thoughtOut({ since, ...thought }: ThoughtPart, now?: number): ThoughtPart {
  return { ...thought, ...secondsSince(since, now) }
}

// Modifies the list, because answers can have thousands of parts and even more events; the page shows a copy. The parts
// themselves are replaced, not modified. `now` is in milliseconds and only given if the event has just happened, since
// events have no times.
export function take(parts: Part[], event: ChatEvent, now?: number) {
  const since = now === undefined ? {} : { since: now }
  const at = parts.length - 1
  const last = parts[at]
  const add = (part: Part) => {
    if (last?.type === 'thought' && last.since !== undefined) parts[at] = thoughtOut(last, now)
    parts.push(part)
  }
  switch (event.kind) {
    case 'start': // what another account thought before it failed is nobody's answer
      parts.splice(0, parts.length, ...parts.filter(part => part.type !== 'thought'))
      break
    case 'text_start':
      add({ type: 'text', text: '' })
      break
    case 'text':
      if (last?.type === 'text') parts[at] = { type: 'text', text: last.text + event.delta }
      else add({ type: 'text', text: event.delta })
      break
    case 'thinking_start':
      add({ type: 'thought', text: '', tokens: 0, ...since })
      break
    case 'thinking':
      if (last?.type === 'thought') parts[at] = { ...last, text: last.text + event.delta }
      else parts.push({ type: 'thought', text: event.delta, tokens: 0, ...since })
      break
    case 'thinking_tokens': {
      const index = parts.findLastIndex(part => part.type === 'thought')
      if (index >= 0) parts[index] = { ...(parts[index] as ThoughtPart), tokens: event.tokens }
      break
    }
    case 'thought':
      parts.push({ type: 'thought', text: event.text, tokens: event.tokens })
      break
    case 'tool': {
      const index = parts.findLastIndex(part => part.type === 'tool' && part.id === event.id)
      const { id, name } = event
      if (index < 0) {
        add({ type: 'tool', id, name, args: brief(event.args), ok: null, why: '', images: [], ...since })
        break
      }
      const tool = parts[index] as ToolPart
      parts[index] = { ...tool, name, args: event.args ? brief(event.args) : tool.args }
      break
    }
    case 'tool_done': {
      const index = parts.findLastIndex(part => part.type === 'tool' && part.id === event.id)
      if (index < 0) break
      const { since: begun, ...tool } = parts[index] as ToolPart
      parts[index] = {
        ...tool,
        ok: event.ok,
        why: event.ok ? '' : event.text.slice(0, 500),
        images: event.images,
        ...secondsSince(begun, now),
      }
    }
  }
}

// Marks everything as ended. Tools without a result were interrupted.
export const ended = (parts: Part[], now?: number): Part[] =>
  parts
    .map(part => {
      if (part.type === 'thought' && part.since !== undefined) return thoughtOut(part, now)
      if (part.type !== 'tool' || part.ok !== null) return part
      const { since, ...tool } = part
      return { ...tool, ok: false }
    })
    .filter(part => part.type !== 'text' || part.text.trim())

// Tools that were used one after another are shown as a group, with the last picture that they returned.
export type Group = TextPart | ThoughtPart | { type: 'tools'; tools: ToolPart[]; image: string | undefined }
export function grouped(parts: Part[]): Group[] {
  const groups: Group[] = []
  for (const part of parts) {
    const last = groups.at(-1)
    if (part.type !== 'tool') groups.push(part)
    else if (last?.type === 'tools') {
      last.tools.push(part)
      last.image = part.images.at(-1) ?? last.image
    } else groups.push({ type: 'tools', tools: [part], image: part.images.at(-1) })
  }
  return groups
}

export const textOf = (parts: Part[]) =>
  parts.flatMap(part => (part.type === 'text' ? [part.text.trim()] : [])).join('\n\n')
