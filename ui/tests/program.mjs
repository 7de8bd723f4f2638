// What the journeys begin with: a program that is asked line by line, its pages in a real browser, or its own windows.
import assert from 'node:assert/strict'
import { spawn } from 'node:child_process'
import { existsSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import readline from 'node:readline'
import { after } from 'node:test'
import { setTimeout as sleep } from 'node:timers/promises'
import { chromium } from 'playwright-core'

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

// What a file's tests work with: the functions below fill it in, and it ends with them.
export let program, address, browser, page
export const faults = []  // of the page, and of the program beneath it
let display

after(async () => {
  if (page) await shot('end').catch(() => {})
  await browser?.close()
  program?.stop()
  display?.kill()
})

// A picture of the page or window as it is now, where PICTURES names a folder for them.
export async function shot(name, window) {
  const folder = process.env.PICTURES
  if (!folder) return
  mkdirSync(folder, { recursive: true })
  const path = join(folder, `${name}.png`)
  await (page ? page.screenshot({ path }) : program.ask({ do: 'picture', window, out: path }))
}

// Pages in a real browser

// CHROMIUM names another one than Debian's.
export async function openBrowser({ width = 1440, height = 900 } = {}) {
  browser = await chromium.launch({ executablePath: process.env.CHROMIUM ?? '/usr/bin/chromium', args: ['--no-sandbox'] })
  page = await browser.newPage({ viewport: { width, height } })
  page.setDefaultTimeout(30000)
  page.on('pageerror', error => faults.push(error.message))
}

// PAGE_SERVER names the program.
export async function startPages(path, { args, env, ...size } = {}) {
  program = await startProgram(process.env.PAGE_SERVER, args, env)
  program.child.once('exit', code => { if (code) faults.push(`the program ended with ${code}`) })
  address = new URL('/', await program.line()).href
  await openBrowser(size)
  if (path) await page.goto(new URL(path, address).href, { waitUntil: 'domcontentloaded' })
}

// The program's own windows, on a display that nobody sees

// APP_DRIVER names the program.
export async function startWindow({ env, size = '1600x1000' } = {}) {
  display = spawn('Xvfb', ['-displayfd', '1', '-screen', '0', `${size}x24`, '-nolisten', 'tcp'], { stdio: ['ignore', 'pipe', 'ignore'] })
  const { value } = await readline.createInterface({ input: display.stdout })[Symbol.asyncIterator]().next()
  // The web view's sandbox needs user namespaces, which test machines may lack.
  const shown = { DISPLAY: `:${value.trim()}`, GDK_BACKEND: 'x11', WEBKIT_DISABLE_SANDBOX_THIS_IS_DANGEROUS: '1' }
  program = await startProgram(process.env.APP_DRIVER, [], { ...shown, ...env })
}

export const run = (text, window = 'main') => program.ask({ do: 'script', text, window })
export async function until(text, window, seconds = 20) {
  let fault = ''
  for (let left = seconds * 20; left > 0; --left) {
    const value = await run(text, window).catch(error => { fault = error.message })  // the window may not be there yet
    if (value) return value
    await sleep(50)
  }
  assert.fail(`never true: ${text}\n${fault}`)
}
