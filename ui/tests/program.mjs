// What the journeys begin with: a program that is asked line by line, its pages in a real browser, or its own windows.
import assert from 'node:assert/strict'
import { execFileSync } from 'node:child_process'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { after } from 'node:test'
import { setTimeout as sleep } from 'node:timers/promises'
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js'
import { chromium } from 'playwright-core'
import { startDisplay, startProgram } from './start.mjs'

// What a file's tests work with: the functions below fill it in, and it ends with them.
export let program, address, browser, page
export const faults = [] // of the page, and of the program beneath it
let display

after(async () => {
  if (page) await shot('end').catch(() => {})
  await browser?.close()
  program?.stop()
  display?.stop()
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
  browser = await chromium.launch({
    executablePath: process.env.CHROMIUM ?? '/usr/bin/chromium',
    args: ['--no-sandbox'],
  })
  page = await browser.newPage({ viewport: { width, height } })
  page.setDefaultTimeout(60000)
  page.on('pageerror', error => faults.push(error.message))
}

// PAGE_SERVER names the program.
export async function startPages(path, { args, env, ...size } = {}) {
  program = await startProgram(process.env.PAGE_SERVER, args, env)
  program.child.once('exit', code => {
    if (code) faults.push(`the program ended with ${code}`)
  })
  address = new URL('/', await program.line()).href
  await openBrowser(size)
  if (path) await page.goto(new URL(path, address).href, { waitUntil: 'domcontentloaded' })
}

// By its whole name, or by a part of it.
export const button = (name, exact = true) => page.getByRole('button', { name, exact })

// The program's own windows, on a display that nobody sees

// APP_DRIVER names the program. After its end it is started again with the same data.
export async function startWindow({ env, size = '1600x1000' } = {}) {
  display ??= await startDisplay(size)
  program = await startProgram(process.env.APP_DRIVER, [], { ...display.env, ...env }, program?.data)
}

// Where the pointer is.
const click = button => execFileSync('xdotool', ['click', button], { env: { ...process.env, ...display.env } })
export const middleClick = () => click('2')
export const rightClick = () => click('3')
export const run = (text, window = 'main') => program.ask({ do: 'script', text, window })
export async function until(text, window, seconds = 60) {
  let fault = ''
  for (let left = seconds * 20; left > 0; --left) {
    const value = await run(text, window).catch(error => {
      fault = error.message
    }) // the window may not be there yet
    if (value) return value
    await sleep(50)
  }
  assert.fail(`never true: ${text}\n${fault}`)
}

// What a page would ask of the program
export const call = (name, args = {}) => program.ask({ do: 'call', name, args })

// An agent's tools, once `wanted` is among them: a page has to tell the program of its own first.
export async function useTools(wanted) {
  await call('editor_mcp_status') // starts the server
  const client = new Client({ name: 'tests', version: '1' })
  const { mcp } = await program.ask({ do: 'info' })
  await client.connect(new StreamableHTTPClientTransport(new URL('/mcp', mcp)))
  while (!(await client.listTools()).tools.some(({ name }) => name === wanted)) await sleep(50)
  return async (name, args = {}) => {
    const { content, isError } = await client.callTool({ name, arguments: args }, undefined, { timeout: 120000 })
    assert.ok(!isError, `${name}: ${content[0].text}`)
    return JSON.parse(content.at(-1).text) // behind a picture
  }
}
