// The options for AI work: an account, its model, and how hard it thinks.
import type { AccountsReply, CliAccount, CodexModel, RuntimeModelSelection } from '../../native/commands'

export type Agent = 'claude' | 'gemini' | 'codex'
export const agents: readonly (readonly [agent: Agent, name: string])[] = [
  ['claude', 'Claude'],
  ['gemini', 'Gemini'],
  ['codex', 'GPT'],
]

type Option = readonly [value: string, name: string]

const effortNames: readonly Option[] = [
  ['low', '낮음'],
  ['medium', '보통'],
  ['high', '높음'],
  ['xhigh', '아주 높음'],
  ['max', '최대'],
  ['ultra', '울트라'],
  ['persistent', '끝까지'],
]
export const effortName = (effort: string) => effortNames.find(([value]) => value === effort)?.[1] ?? effort

// Codex has a name for its own default.
const isDefault = (model: string) => model === '' || model === 'default'
export const sameModel = (a: string, b: string) => a === b || (isDefault(a) && isDefault(b))

const accountOf = (reply: AccountsReply, provider: string) =>
  reply.accounts.find(({ id }) => provider === `account:${id}`)
export function agentOf(reply: AccountsReply, provider: string): Agent | null {
  const name = accountOf(reply, provider)?.provider ?? provider
  return agents.find(([agent]) => agent === name)?.[0] ?? null
}
// Returns the account whose agent can list the models for this choice.
export const codexAccount = (reply: AccountsReply, provider: string): CliAccount | undefined =>
  agentOf(reply, provider) !== 'codex' || !reply.clis.codex
    ? undefined
    : (accountOf(reply, provider) ?? reply.accounts.find(account => account.provider === 'codex' && account.logged_in))

// Offers all accounts in turn, those of one agent if it has several, and each account by itself.
export function runnerOptions(reply: AccountsReply, chosen: string): Option[] {
  const count = (agent: Agent) => reply.accounts.filter(({ provider }) => provider === agent).length
  const options: Option[] = [
    ['auto', '계정 차례대로'],
    ...agents
      .filter(([agent]) => count(agent) > 1 || agent === chosen)
      .map(([agent, name]) => [agent, `${name} 계정`] as const),
    ...reply.accounts.map(({ id, label }) => [`account:${id}`, label] as const),
  ]
  return options.some(([value]) => value === chosen) ? options : [...options, [chosen, '없는 계정']]
}

// Codex accounts list their own models, given as `codex`. The program knows those of the other agents.
export function modelOptions(
  reply: AccountsReply | null,
  agent: Agent | null,
  chosen: string,
  codex: readonly CodexModel[] = [],
): Option[] {
  const known = (reply?.models ?? []).filter(({ provider }) => provider === agent)
  const options: Option[] = [
    ['', '계정의 기본 모델'],
    ...known.map(({ id, name }) => [id, name] as const),
    ...(agent === 'codex' ? codex.map(({ id, label }) => [id, label] as const) : []),
  ]
  return options.some(([value]) => sameModel(value, chosen)) ? options : [...options, [chosen, chosen]]
}

export function effortOptions(agent: Agent | null, model: string, codex: readonly CodexModel[] = []): Option[] {
  if (agent !== 'codex') return effortNames.slice(0, 4)
  const own = codex.find(({ id, default: first }) => id === model || (isDefault(model) && first))?.efforts ?? []
  const known = effortNames.filter(([effort]) => own.includes(effort))
  return known.length ? known : [...effortNames]
}

// Applies a change. Another account starts with its default model, and each model remembers its last effort.
export function changed(
  reply: AccountsReply,
  from: RuntimeModelSelection,
  to: Partial<RuntimeModelSelection>,
  codex?: readonly CodexModel[],
): RuntimeModelSelection {
  const next = { ...from, ...(to.provider === undefined ? {} : { model: '' }), ...to }
  if (to.effort !== undefined) return next
  const remembered = reply.effort_preferences.findLast(
    ({ provider, model }) => provider === next.provider && sameModel(model, next.model),
  )?.effort
  const offered = effortOptions(agentOf(reply, next.provider), next.model, codex).map(([effort]) => effort)
  const effort = [remembered, from.effort].find(effort => effort !== undefined && offered.includes(effort)) ?? 'high'
  return { ...next, effort }
}
