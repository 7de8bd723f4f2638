// Adds a check to every loop and function of a script, so that endless ones can be stopped.
import { parser } from '@lezer/javascript'

const holders = new Set([
  'ForStatement',
  'WhileStatement',
  'DoStatement',
  'FunctionDeclaration',
  'FunctionExpression',
  'ArrowFunction',
  'MethodDeclaration',
  'Property',
])

// Returns a name for the check that the script can't guess.
export const newQuestion = () => `goOn${crypto.randomUUID().replaceAll('-', '')}`

// `question` is the name of the function that checks the time. It throws when the script has run too long.
export function guardScript(script: string, question: string): string {
  const begins: [at: number, text: string][] = [],
    ends: typeof begins = []
  parser.parse(script).iterate({
    enter: ({ name, node }) => {
      if (!holders.has(name)) return
      const body = name === 'DoStatement' ? node.firstChild?.nextSibling : node.lastChild
      if (body?.name === 'Block') return void begins.push([body.from + 1, `${question}();`])
      if (!body || name === 'Property') return
      const [open, close] = name === 'ArrowFunction' ? [`(${question}(),`, ')'] : [`{${question}();`, '}']
      begins.push([body.from, open])
      ends.unshift([body.to, close]) // inner ones end first
    },
  })
  let guarded = '',
    last = 0
  for (const [at, text] of [...ends, ...begins].sort((a, b) => a[0] - b[0])) {
    guarded += script.slice(last, at) + text
    last = at
  }
  return guarded + script.slice(last)
}
