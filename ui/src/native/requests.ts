// Handles requests from the program to its pages: agents' calls, and the last chance to save before it ends.
import { enterTyped } from '../kit/fields/typed'
import { onDisk } from '../kit/prefs.svelte'
import { answered, call } from './native'
import { refusal } from './errors'

type Answer = (params: any) => Promise<unknown> | unknown
const answers = new Map<string, Answer>()
// Answers for requests that the open page doesn't handle itself.
export const everywhere = new Map<string, Answer>()
const lastWords = new Set<() => Promise<unknown> | unknown>()

// Registers the open page's answer for a request. The returned function removes it.
export function answer(action: string, run: Answer): () => void {
  answers.set(action, run)
  return () => {
    if (answers.get(action) === run) answers.delete(action)
  }
}
export function beforeQuitting(run: () => Promise<unknown> | unknown): () => void {
  lastWords.add(run)
  return () => lastWords.delete(run)
}

// Everything that isn't known to belong to another page belongs to the timeline editor.
const wayTo = (action: string) =>
  action === 'design_tool'
    ? '사용자에게 디자인을 열어 달라고 하세요'
    : action.startsWith('stage_')
      ? '사용자에게 그래픽 영상을 열어 달라고 하세요'
      : "manage_project 의 action='open' 으로 영상을 여세요"

// Must answer exactly once, or the agent waits in vain.
export async function answerAgents({ action, params, req_id }: { action: string; params: unknown; req_id: string }) {
  const reply = (ok: boolean, data: unknown, error: string | null) =>
    call('editor_mcp_rpc_reply', { reqId: req_id, ok, data, error }).catch(() => {})
  const run = answers.get(action) ?? everywhere.get(action)
  if (!run) return reply(false, null, `지금 열린 화면에서는 할 수 없습니다. ${wayTo(action)}.`)
  try {
    await reply(true, (await run(params)) ?? {}, null)
  } catch (failure) {
    await reply(false, null, refusal(failure).message)
  }
}

// Resolves when what was typed, and everything else that isn't saved yet, has reached the program.
export async function quit() {
  await Promise.allSettled([answered(enterTyped), ...[...lastWords].map(async run => run())])
  await onDisk()
}
