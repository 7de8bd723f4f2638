// Accounts of agents in a real browser: adding one, logging in through the agent's own program, reaching its limit,
// choosing and removing it. PAGE_SERVER names the program that serves the pages. The agents are simulated.
import assert from 'node:assert/strict'
import { existsSync, mkdtempSync, readFileSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, before, test } from 'node:test'
import { installAgents } from '../../app/driver/agent_stand_in.mjs'
import { button, faults, page, program, startPages } from './program.mjs'

const home = mkdtempSync(join(tmpdir(), 'stage-home-'))
const usage = left => ({ response: `Gemini Models\tPro Limit Remaining\t${left}%` })
const plays = left => [
  { program: 'claude', arguments: ['login'], steps: [{ write: '$CLAUDE_CONFIG_DIR/done' }] },
  {
    program: 'claude',
    arguments: ['status'],
    file: '$CLAUDE_CONFIG_DIR/done',
    steps: [{ print: { loggedIn: true, email: 'design@example.com', subscriptionType: 'max' } }],
  },
  { program: 'claude', arguments: ['status'], steps: [{ print: { loggedIn: false } }] },
  { program: 'codex', arguments: ['status'], steps: [{ print: 'Logged in' }] },
  { program: 'agy', arguments: ['--status'], steps: [{ print: 'Signed in as mina@example.com (Pro)' }] },
  { program: 'agy', arguments: ['usage'], steps: [{ print: usage(left) }] },
]
const script = installAgents(home, { plays: plays(78) })

before(() => startPages('/settings', { env: script }))
after(() => rmSync(home, { recursive: true, force: true }))

const card = name => page.getByRole('group', { name, exact: true })
const choose = async name => page.getByRole('menuitem', { name, exact: true }).click()
const profiles = () => readdirSync(join(program.data, 'cli_profiles'))

test('an account from its first login to its end', { timeout: 120000 }, async () => {
  await card('Gemini (AGY) 기본 프로필').getByText('78%').waitFor()
  await card('Claude 기본 프로필').getByText('로그인이 필요해요').waitFor()

  await button('계정 더하기').click()
  await page.getByLabel('이름').fill('팀 계정')
  await page.getByRole('button', { name: '모델: 기본 모델' }).click()
  await choose('Opus 5.5')
  await button('더하기').click()
  await card('팀 계정').getByText('[새로고침]').waitFor()
  const login = join(program.data, 'cli_profiles', profiles()[0], '.claude/done')
  while (!existsSync(login)) await page.waitForTimeout(50)
  await button('새로고침').click()
  await card('팀 계정').getByText('design@example.com').waitFor()

  writeFileSync(
    script.AGENT_SCRIPT,
    JSON.stringify({ ...JSON.parse(readFileSync(script.AGENT_SCRIPT)), plays: plays(0) }),
  )
  await button('새로고침').click()
  await card('Gemini (AGY) 기본 프로필').getByText('한도에 닿음').waitFor()
  await card('Gemini (AGY) 기본 프로필').getByRole('button', { name: '다시 쓰기' }).click()
  await card('Gemini (AGY) 기본 프로필').getByText('한도에 닿음').waitFor({ state: 'detached' })
  assert.equal(await card('Gemini (AGY) 기본 프로필').getByText('0%').count(), 0)

  await page.getByRole('button', { name: /^계정: / }).click()
  await choose('팀 계정')
  await page.getByRole('button', { name: '모델: 계정의 기본 모델' }).click()
  await choose('Sonnet 5.5')
  await card('팀 계정').getByRole('switch').click()
  await page.reload()
  await page.getByRole('button', { name: '모델: Sonnet 5.5' }).waitFor()
  assert.equal(await card('팀 계정').getByRole('switch').getAttribute('aria-checked'), 'false')

  await card('팀 계정').getByRole('button', { name: '더 보기' }).click()
  await choose('지우기')
  await button('지우기').click()
  await card('팀 계정').waitFor({ state: 'detached' })
  await page.getByRole('button', { name: '계정: 없는 계정' }).waitFor()
  assert.deepEqual(profiles(), [])
  assert.deepEqual(faults, [])
})
