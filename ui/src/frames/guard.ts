// Puts a question into every loop and function of a script, so that one that never ends can be stopped.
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

// A name that the script can't take for itself.
export const newQuestion = () => `goOn${crypto.randomUUID().replaceAll('-', '')}`

// `question` names the function that is asked. It throws when it is enough.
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
      ends.unshift([body.to, close]) // the inner one ends first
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
