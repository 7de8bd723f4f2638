// Used by all journeys: a program that answers requests line by line, its pages in a real browser, and its own windows.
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

// The program and page that the tests of a file share. The functions below fill this in, and everything ends with the
// tests.
export let program, address, browser, page
export const faults = [] // errors of the page and of the program
let display

after(async () => {
  if (page) await shot('end').catch(() => {})
  await browser?.close()
  program?.stop()
  display?.stop()
})

// Saves a screenshot of the page or window if PICTURES names a folder.
export async function shot(name, window) {
  const folder = process.env.PICTURES
  if (!folder) return
  mkdirSync(folder, { recursive: true })
  const path = join(folder, `${name}.png`)
  await (page ? page.screenshot({ path }) : program.ask({ do: 'picture', window, out: path }))
}

// Pages in a real browser

// CHROMIUM names a browser other than Debian's.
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

// Finds an element by its whole name or a part of it.
export const button = (name, exact = true) => page.getByRole('button', { name, exact })

// The place of an element, as soon as it has one: a list or picture may just be drawn anew.
export async function boxOf(locator) {
  for (;;) {
    const box = await locator.boundingBox()
    if (box) return box
    await sleep(20)
  }
}

// The program's own windows, on a virtual display

// APP_DRIVER names the program. If it has ended, it is started again with the same data.
export async function startWindow({ env, size = '1600x1000' } = {}) {
  display ??= await startDisplay(size)
  program = await startProgram(process.env.APP_DRIVER, [], { ...display.env, ...env }, program?.data)
}

// The position of the pointer.
const click = button => execFileSync('xdotool', ['click', button], { env: { ...process.env, ...display.env } })
export const middleClick = () => click('2')
export const rightClick = () => click('3')
export const run = (text, window = 'main') => program.ask({ do: 'script', text, window })
export async function until(text, window, seconds = 60) {
  let fault = ''
  for (let left = seconds * 20; left > 0; --left) {
    const value = await run(text, window).catch(error => {
      fault = error.message
    }) // the window may not exist yet
    if (value) return value
    await sleep(50)
  }
  assert.fail(`never true: ${text}\n${fault}`)
}

// Finds what can be pressed in the program's own window by its label or text.
export const found = (selector, text) =>
  `[...document.querySelectorAll('${selector}')].find(each => !each.disabled && each.getClientRects().length && (each.ariaLabel ?? each.innerText).includes('${text}'))`
// Clicks an element once it has stopped moving.
export async function press(selector, text = '') {
  const place = () =>
    until(
      `(each => {
        each?.scrollIntoView({ block: 'nearest' })
        const box = each?.getBoundingClientRect()
        return box && [box.x + box.width / 2, box.y + box.height / 2]
      })(${found(selector, text)})`,
    )
  let [old, at] = [[], await place()]
  for (; `${old}` !== `${at}`; await sleep(50)) [old, at] = [at, await place()]
  const steps = [
    [...at, 'down'],
    [...at, 'up'],
  ]
  await program.ask({ do: 'pointer', steps })
}

// Requests that a page would send to the program
export const call = (name, args = {}) => program.ask({ do: 'call', name, args })

// Returns the tools of an agent, for a cut film as soon as the program knows that it is open.
export async function useTools({ cut = true } = {}) {
  await call('editor_mcp_status') // this starts the server
  const client = new Client({ name: 'tests', version: '1' })
  const { mcp } = await program.ask({ do: 'info' })
  await client.connect(new StreamableHTTPClientTransport(new URL('/mcp', mcp)))
  // Until then, the answer also tells how to open one.
  while (cut && (await client.callTool({ name: 'get_editor_status' })).content.length > 1) await sleep(50)
  return async (name, args = {}) => {
    const { content, isError } = await client.callTool({ name, arguments: args }, undefined, { timeout: 120000 })
    assert.ok(!isError, `${name}: ${content[0].text}`)
    return JSON.parse(content.at(-1).text) // the text comes after any picture
  }
}
