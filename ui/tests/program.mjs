// A program of the tests, asked line by line.
import assert from 'node:assert/strict'
import { spawn } from 'node:child_process'
import { existsSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import readline from 'node:readline'

export async function startProgram(path, args = [], env = {}) {
  assert.ok(path && existsSync(path), `${path}: there is no such program`)
  const data = mkdtempSync(join(tmpdir(), 'stage-test-'))
  const child = spawn(path, ['--data', data, ...args], { stdio: ['pipe', 'pipe', 'inherit'], env: { ...process.env, ...env } })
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
      rmSync(data, { recursive: true, force: true, maxRetries: 10 })  // its web view may write for another moment
    },
  }
}

// A display that nobody sees; it ends with the tests.
export async function startDisplay(size = '1600x1000x24') {
  const display = spawn('Xvfb', ['-displayfd', '1', '-screen', '0', size, '-nolisten', 'tcp'], { stdio: ['ignore', 'pipe', 'ignore'] })
  const { value } = await readline.createInterface({ input: display.stdout })[Symbol.asyncIterator]().next()
  return { DISPLAY: `:${value.trim()}`, GDK_BACKEND: 'x11', stop: () => display.kill() }
}
