// Starts the program for tests and benchmarks. It answers requests line by line, and its windows are on a virtual
// display.
import assert from 'node:assert/strict'
import { spawn } from 'node:child_process'
import { existsSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import readline from 'node:readline'

// `log` is an open file for the program's own messages.
export async function startProgram(path, args = [], env = {}, data = undefined, log = 'inherit') {
  data ??= mkdtempSync(join(tmpdir(), 'stage-test-'))
  assert.ok(path && existsSync(path), `${path}: there is no such program`)
  const child = spawn(path, ['--data', data, ...args], {
    stdio: ['pipe', 'pipe', log],
    env: { ...process.env, ...env },
  })
  const lines = readline.createInterface({ input: child.stdout })[Symbol.asyncIterator]()
  return {
    data,
    child,
    line: async () => (await lines.next()).value,
    async ask(request) {
      child.stdin.write(`${JSON.stringify(request)}\n`)
      const { value } = await lines.next()
      const { ok, error } = JSON.parse(value)
      assert.equal(error, undefined, `${JSON.stringify(request)}: ${JSON.stringify(error)}`)
      return ok
    },
    stop() {
      child.kill('SIGKILL')
      rmSync(data, { recursive: true, force: true, maxRetries: 10 }) // its web view may still be writing for a moment
    },
  }
}

// `env` is the environment for programs that show windows there.
export async function startDisplay(size) {
  const display = spawn('Xvfb', ['-displayfd', '1', '-screen', '0', `${size}x24`, '-nolisten', 'tcp', '-noreset'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  const { value } = await readline.createInterface({ input: display.stdout })[Symbol.asyncIterator]().next()
  // The sandbox of the web view needs user namespaces, which test machines may lack.
  const env = {
    DISPLAY: `:${value.trim()}`,
    GDK_BACKEND: 'x11',
    GTK_A11Y: 'none',
    WEBKIT_DISABLE_SANDBOX_THIS_IS_DANGEROUS: '1',
  }
  return { env, stop: () => display.kill() }
}
