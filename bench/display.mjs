// A display that nobody sees, for windows that are measured.
import { spawn } from 'node:child_process'
import readline from 'node:readline'

export async function startDisplay(size) {
  const display = spawn('Xvfb', ['-displayfd', '1', '-screen', '0', size, '-nolisten', 'tcp'], { stdio: ['ignore', 'pipe', 'ignore'] })
  const { value } = await readline.createInterface({ input: display.stdout })[Symbol.asyncIterator]().next()
  const env = { DISPLAY: `:${value.trim()}`, GDK_BACKEND: 'x11', GTK_A11Y: 'none', WEBKIT_DISABLE_SANDBOX_THIS_IS_DANGEROUS: '1' }
  return { env, stop: () => display.kill() }
}
