#!/usr/bin/env node
// Plays the users' agents and other programs in tests. Under the names `claude`, `codex`, `agy`, `gemini` and those of
// the files in stand_ins/ it lies in ".local/bin" of a test's home folder (installAgents). AGENT_SCRIPT names a file that
// says what it does:
//
//     {"notes": "/tmp/x/runs.jsonl",                     for each run program, arguments, folder, environment, input
//      "plays": [{"program": "claude", "arguments": ["-p"],       the first play that fits counts: all words are there,
//                 "without": ["--resume"],                        none of these is,
//                 "asked": "요약",                                 the question holds this text,
//                 "file": "$CLAUDE_CONFIG_DIR/login",             and there is such a file
//                 "steps": [{"print": {"type": "result"}}, …],
//                 "status": 1, "deaf": true}]}                    it ignores SIGTERM
//
// Steps: print (a text, or a value as one line, perhaps many `times`), errors (a text), pause (ms), write (a file;
// `text`), answer (into the file that Codex answers in), read (waits for a line of input), call (a tool, with
// `arguments`), wish (for rights, like "Read($HOME/a.txt)"), reply (to a question with a schema: the smallest value
// that it allows, with these members in it). What the last call gave, or which wishes its arguments grant, stands for
// "$result" in later lines.
//
// A play without steps replies {}: so a test writes down only the question that it looks at, and {"program": "claude"}
// last. A program with ways of its own has a file in stand_ins/, which makes the play to perform out of the arguments
// and the play that fits, if any: export default (words, play) => ({ steps, status }).
import { appendFileSync, existsSync, mkdirSync, readFileSync, readSync, symlinkSync, writeFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { isatty } from 'node:tty'
import { fileURLToPath } from 'node:url'
import { smallestValue } from './smallest_value.mjs'

const agents = ['claude', 'codex', 'agy', 'gemini']

// Puts the wanted ones into a home folder, for tests that import this file. Gives the script's variable.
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

async function callTool(name, args = {}) {
  const body = JSON.stringify({ jsonrpc: '2.0', id: 1, method: 'tools/call', params: { name, arguments: args } })
  const reply = await fetch(toolAddress(), { method: 'POST', headers: { 'Content-Type': 'application/json' }, body })
  const { result, error } = await reply.json()
  return error ? error.message : result.content.map(part => part.text ?? `(${part.type})`).join('\n')
}

// Would that agent let its model do this, by the arguments it was given?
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

// What the question's answer must be like; none when the program wasn't asked for JSON.
function askedSchema(input) {
  if (words.includes('--json-schema')) return JSON.parse(wordAfter('--json-schema'))
  if (words.includes('--output-schema')) return JSON.parse(readFileSync(wordAfter('--output-schema'), 'utf8'))
  if (program === 'gemini' && input.includes('JSON Schema')) return JSON.parse(input.slice(input.lastIndexOf('\n')))
}

// Each agent has its own way to hand an answer over.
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
    // Waited for, or the exit would cut off what is still on its way.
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
  // Who asks for JSON has written the whole question; others may wait for an answer before they write on.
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
