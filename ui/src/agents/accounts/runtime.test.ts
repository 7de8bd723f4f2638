import { expect, test } from 'vitest'
import type { AccountsReply, CliAccount } from '../../native/commands'
import { changed, effortOptions, modelOptions, runnerOptions } from './runtime'

const account = (id: string, provider: string) =>
  ({ id, provider, label: id.toUpperCase(), logged_in: true }) as CliAccount
const reply: AccountsReply = {
  accounts: [account('a', 'claude'), account('b', 'codex'), account('c', 'claude')],
  clis: { claude: '/claude', gemini: null, codex: '/codex' },
  selection: { provider: 'gemini', model: 'gemini-4-carbon', effort: 'high' },
  effort_preferences: [
    { provider: 'account:b', model: 'default', effort: 'ultra' },
    { provider: 'claude', model: 'claude-fable-5-2', effort: 'low' },
  ],
  models: [
    { provider: 'claude', id: 'm1', name: 'M 1' },
    { provider: 'gemini', id: 'm2', name: 'M 2' },
  ],
}
const codex = [
  { id: 'g1', label: 'G 1', default: true, efforts: ['low', 'max', 'new'] },
  { id: 'g2', label: 'G 2', default: false, efforts: [] },
]
const values = (options: readonly (readonly [string, string])[]) => options.map(([value]) => value)

test('a choice that is gone stays visible', () => {
  expect(values(runnerOptions(reply, 'auto'))).toEqual(['auto', 'claude', 'account:a', 'account:b', 'account:c'])
  expect(runnerOptions(reply, 'gemini')).toContainEqual(['gemini', 'Gemini 계정'])
  expect(runnerOptions(reply, 'account:x').at(-1)).toEqual(['account:x', '없는 계정'])
  expect(values(modelOptions(reply, 'codex', 'default', codex))).toEqual(['', 'g1', 'g2'])
  expect(values(modelOptions(reply, 'codex', 'old', codex))).toEqual(['', 'g1', 'g2', 'old'])
  expect(values(modelOptions(reply, 'claude', ''))).toEqual(['', 'm1'])
  expect(values(modelOptions(reply, null, ''))).toEqual([''])
})

test('only efforts that the agent takes', () => {
  expect(values(effortOptions('claude', ''))).toEqual(['low', 'medium', 'high', 'xhigh'])
  expect(values(effortOptions('codex', 'default', codex))).toEqual(['low', 'max'])
  expect(effortOptions('codex', 'g2', codex)).toHaveLength(7)
})

test('a model remembers its effort, an account begins with its own model', () => {
  const from = { provider: 'claude', model: 'claude-opus-5-5', effort: 'xhigh' }
  expect(changed(reply, from, { model: 'claude-fable-5-2' }).effort).toBe('low')
  expect(changed(reply, from, { provider: 'account:b' })).toEqual({ provider: 'account:b', model: '', effort: 'ultra' })
  expect(changed(reply, from, { provider: 'account:a' })).toEqual({ provider: 'account:a', model: '', effort: 'xhigh' })
  expect(changed(reply, { ...from, effort: 'max' }, { model: '' }).effort).toBe('high')
})
