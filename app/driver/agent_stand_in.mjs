#!/usr/bin/env node
// Replaces the user's agents and other programs in tests. installAgents puts it into ".local/bin" of a test's home
// folder, under the names `claude`, `codex`, `agy`, `gemini` and those of the files in stand_ins/. AGENT_SCRIPT names a
// file that tells what it does:
//
//     {"notes": "/tmp/x/runs.jsonl",                     records program, arguments, folder, environment and input
//      "plays": [{"program": "claude", "arguments": ["-p"],       uses the first play whose words are all present,
//                 "without": ["--resume"],                        none of these are,
//                 "asked": "요약",                                 the question contains this text,
//                 "file": "$CLAUDE_CONFIG_DIR/login",             and this file exists
//                 "steps": [{"print": {"type": "result"}}, …],
//                 "status": 1, "deaf": true}]}                    it ignores SIGTERM
//
// Steps: print (a text, or a value as one line, perhaps many `times`), errors (a text), pause (ms), write (a file;
// `text`), answer (into the file for Codex's answers), read (waits for a line of input), call (a tool, with
// `arguments`, where "$revision" is that of the film), wish (asks for a permission such as "Read($HOME/a.txt)"), reply
// (to a question with a schema: the smallest value that it allows, with these members added). In later lines, "$result"
// is replaced with the result of the last call, or with the permissions that the arguments grant.
//
// A play without steps replies {}. So a test only needs plays for the questions that matter, and {"program": "claude"} at
// the end. Programs that behave differently have a file in stand_ins/, which creates the play from the arguments and the
// matching play, if any: export default (words, play) => ({ steps, status }).
import { appendFileSync, existsSync, mkdirSync, readFileSync, readSync, symlinkSync, writeFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { isatty } from 'node:tty'
import { fileURLToPath } from 'node:url'
import { smallestValue } from './smallest_value.mjs'

const agents = ['claude', 'codex', 'agy', 'gemini']

// Installs the wanted programs in a home folder, for tests that import this file. Returns the environment variable with
// the script.
export function installAgents(home, script, wanted = ['claude', 'codex', 'agy', 'xdg-terminal-exec']) {
  const folder = join(home, '.local/bin')
  mkdirSync(folder, { recursive: true })
  for (const name of wanted) symlinkSync(fileURLToPath(import.meta.url), join(folder, name))
  const file = join(home, 'agents.json')
  writeFileSync(file, JSON.stringify({ notes: join(home, 'runs.jsonl'), ...script }))
  return { HOME: home, AGENT_SCRIPT: file }
}

const program = basename(process.argv[1] ?? '')
const words = process.argv.slice(2)
const filled = path => path.replace(/\$([A-Z_]+)/g, (_, name) => process.env[name] ?? `no ${name}`)
const wordAfter = word => words[words.indexOf(word) + 1]

function toolAddress() {
  const name = 'mivex-editor'
  if (program === 'claude') return JSON.parse(wordAfter('--mcp-config')).mcpServers[name].url
  if (program === 'agy') return JSON.parse(readFileSync('.agents/mcp_config.json', 'utf8')).mcpServers[name].serverUrl
  const setting = `mcp_servers.${name}.url=`
  return JSON.parse(words.find(word => word.startsWith(setting)).slice(setting.length))
}

async function callTool(name, given = {}) {
  const args = { ...given }
  if (args.base_revision === '$revision') args.base_revision = JSON.parse(await callTool('stage_summary')).revision
  const body = JSON.stringify({ jsonrpc: '2.0', id: 1, method: 'tools/call', params: { name, arguments: args } })
  const reply = await fetch(toolAddress(), { method: 'POST', headers: { 'Content-Type': 'application/json' }, body })
  const { result, error } = await reply.json()
  return error ? error.message : result.content.map(part => part.text ?? `(${part.type})`).join('\n')
}

// Tells whether the agent's arguments allow its model to do this.
function isGranted(wish) {
  const all = [
    '-y',
    '--yolo',
    '--full-auto',
    '--dangerously-skip-permissions',
    '--dangerously-bypass-approvals-and-sandbox',
  ]
  if (words.some(word => all.includes(word))) return true
  const escaped = text => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')
  const fits = rule =>
    new RegExp(`^${rule.split(/\*+/).map(escaped).join('.*')}${rule.includes('(') ? '' : '(\\(.*)?'}$`).test(wish)
  if (program === 'claude') {
    const rules = words.filter((_, at) => words[at - 1] === '--allowedTools').map(rule => rule.replace('(//', '(/'))
    return wordAfter('--tools').split(',').includes(wish.split('(')[0]) && rules.some(fits)
  }
  if (program === 'agy') {
    const { allow, deny } = JSON.parse(wordAfter('--settings')).permissions
    return !deny.some(fits) && (allow.some(fits) || wish.startsWith('read_file('))
  }
  return wish.startsWith('read') && wordAfter('-s') === 'read-only'
}

// Finds the schema for the answer. Returns nothing if the program wasn't asked for JSON.
function askedSchema(input) {
  if (words.includes('--json-schema')) return JSON.parse(wordAfter('--json-schema'))
  if (words.includes('--output-schema')) return JSON.parse(readFileSync(wordAfter('--output-schema'), 'utf8'))
  if (program === 'gemini' && input.includes('JSON Schema')) return JSON.parse(input.slice(input.lastIndexOf('\n')))
}

// Gives the answer in the way that this agent uses.
function reply(value) {
  if (program === 'codex') writeFileSync(wordAfter('-o'), JSON.stringify(value))
  else if (program === 'gemini') console.log(JSON.stringify({ response: JSON.stringify(value) }))
  else console.log(JSON.stringify({ structured_output: value }))
}

function readLine() {
  const byte = Buffer.alloc(1)
  while (readSync(0, byte) && byte[0] !== 10);
}

async function play({ steps = [], status = 0, deaf = false }, schema) {
  if (deaf) process.on('SIGTERM', () => {})
  let result = ''
  const shown = value =>
    typeof value === 'string'
      ? value.replaceAll('$result', () => result)
      : JSON.stringify(value).replaceAll('$result', () => JSON.stringify(result).slice(1, -1))
  for (const step of steps) {
    // Written synchronously, since exiting would cut off whatever is still buffered.
    const times = 'print' in step ? (step.times ?? 1) : 0
    for (let at = 0; at < times; at++) await new Promise(done => process.stdout.write(`${shown(step.print)}\n`, done))
    if (step.errors) process.stderr.write(step.errors)
    if (step.pause) await pause(step.pause)
    if (step.read) readLine()
    if (step.wish) result = step.wish.filter(wish => isGranted(filled(wish))).join(' ')
    if (step.call) result = await callTool(step.call, step.arguments)
    if (step.reply) reply({ ...smallestValue(schema), ...step.reply })
    if (step.answer) writeFileSync(wordAfter('-o'), shown(step.answer))
    if (step.write) {
      const file = filled(step.write)
      mkdirSync(dirname(file), { recursive: true })
      writeFileSync(file, step.text ?? '')
    }
  }
  process.exit(status)
}

const own = new URL(`stand_ins/${program}.mjs`, import.meta.url)
if (agents.includes(program) || existsSync(own)) {
  const { notes, plays } = JSON.parse(readFileSync(process.env.AGENT_SCRIPT, 'utf8'))
  const readAll = () => (isatty(0) ? '' : readFileSync(0, 'utf8'))
  // Questions for JSON are complete when the program starts. Others may wait for an answer before they continue.
  const isQuestion = words.some(word => ['--json-schema', '--output-schema'].includes(word)) || program === 'gemini'
  let input = isQuestion ? readAll() : ''
  const fits = play =>
    play.program === program &&
    (play.arguments ?? []).every(word => words.includes(word)) &&
    !(play.without ?? []).some(word => words.includes(word)) &&
    (!play.asked || [input, ...words].some(text => text.includes(play.asked))) &&
    (!play.file || existsSync(filled(play.file)))
  const found = plays.find(fits)
  if (!isQuestion && found && !found.steps?.some(step => step.read)) input = readAll()
  const environment = Object.fromEntries(
    Object.entries(process.env).filter(([name]) => /^(HOME|PATH|XDG|CLAUDE|CODEX)/.test(name)),
  )
  const run = { program, arguments: words, folder: process.cwd(), environment, input }
  appendFileSync(notes, `${JSON.stringify(run)}\n`)
  if (existsSync(own)) await play((await import(own)).default(words, found))
  const schema = askedSchema(input)
  if (found && !found.steps && schema) found.steps = [{ reply: {} }]
  await play(found ?? { steps: [{ errors: `${program}: nothing to play\n` }], status: 1 }, schema)
}
