// The user's accounts with agents, shared by all panels.
import type { AccountsReply, CodexModel } from '../../native/commands'
import { call } from '../../native/native'

class Accounts {
  reply = $state.raw<AccountsReply | null>(null)
  asking = $state(false) // the agents are being asked, which takes seconds
  slow = $state(false) // the first answer takes longer than usual
  codexModels = $state.raw<Record<string, CodexModel[]>>({}) // by account
  #newest = 0
  #asked = new Set<string>()

  // Runs a command that returns the whole list. Answers to older commands are ignored if they arrive late.
  async take(answer: Promise<AccountsReply>): Promise<void> {
    const number = ++this.#newest
    const reply = await answer
    if (number === this.#newest) this.reply = reply
  }
  read(): Promise<void> {
    setTimeout(() => (this.slow = true), 300)
    return this.take(call('cli_accounts_list'))
  }
  async refresh(): Promise<void> {
    if (this.asking) return
    this.asking = true
    try {
      await this.take(call('cli_accounts_list', { refresh: true }))
    } finally {
      this.asking = false
    }
  }

  // May take 10 s. Without an answer, only the account's default model is offered.
  async readCodexModels(account: string): Promise<void> {
    if (this.#asked.has(account)) return
    this.#asked.add(account)
    try {
      this.codexModels = { ...this.codexModels, [account]: await call('cli_codex_models', { id: account }) }
    } catch {
      this.#asked.delete(account)
    }
  }
}
export const accounts = new Accounts()
