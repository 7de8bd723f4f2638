#!/usr/bin/env node
// For agents that only support standard streams: passes each line to the running program's tool server, and returns its
// answers. An address given as first argument replaces the program's own.
import { readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'

const data = join(process.env.XDG_DATA_HOME || join(homedir(), '.local/share'), 'local.stage.Studio')
// Read for each message, because the program may have been restarted.
const address = () => process.argv[2] ?? JSON.parse(readFileSync(join(data, 'editor-mcp.json'), 'utf8')).url
const idOf = line => {
  try {
    return JSON.parse(line).id ?? null
  } catch {
    return null
  }
}

// The program refuses what was meant for documents that were open before it was started again. After that, the agent
// knows it.
let session

async function pass(line) {
  try {
    const answer = await fetch(address(), {
      method: 'POST',
      headers: { 'content-type': 'application/json', ...(session && { 'mcp-session-id': session }) },
      body: line,
    })
    session = answer.headers.get('mcp-session-id')
    const text = await answer.text()
    if (answer.headers.get('content-type') !== 'application/json') {
      if (!answer.ok) throw new Error(text)
    } else {
      process.stdout.write(`${text}\n`)
    }
  } catch (failure) {
    const id = idOf(line)
    const error = { code: -32000, message: `The program doesn't answer: ${failure.message}` }
    if (id !== null) process.stdout.write(`${JSON.stringify({ jsonrpc: '2.0', id, error })}\n`)
  }
}

for await (const line of createInterface({ input: process.stdin })) {
  if (line.trim()) pass(line)
}
