// Puts a question into every loop of a script, so that one that never ends can be stopped.
import { parser } from '@lezer/javascript'

const loops = new Set(['ForStatement', 'WhileStatement', 'DoStatement'])
const question = 'goOn();'

export function guardLoops(script: string): string {
  const pieces: [at: number, text: string][] = []
  parser.parse(script).iterate({
    enter: ({ name, node }) => {
      if (!loops.has(name)) return
      const body = name === 'DoStatement' ? node.firstChild?.nextSibling : node.lastChild
      if (!body) return
      if (body.name === 'Block') pieces.push([body.from + 1, question])
      else pieces.push([body.from, `{${question}`], [body.to, '}'])
    },
  })
  // What ends at a place comes before what begins there.
  pieces.sort((a, b) => a[0] - b[0] || Number(b[1] === '}') - Number(a[1] === '}'))
  let guarded = '', last = 0
  for (const [at, text] of pieces) {
    guarded += script.slice(last, at) + text
    last = at
  }
  return guarded + script.slice(last)
}
