// Reads the expressions between {{ and }}, and in `if`, `each` and `class:…`. They consist of values, operators and filters,
// without calls.

export type Scope = Record<string, unknown>
type Run = (scope: Scope) => unknown
export interface Expression {
  run: Run
  names: string[] // used by the expression
}

const word = /[\p{L}_$][\p{L}\p{N}_$]*/uy
const token = /\s*(?:(\d+(?:\.\d+)?)|("(?:[^"\\]|\\.)*"|'(?:[^'\\]|\\.)*')|(==|!=|>=|<=|&&|\|\||[-+*/!<>?:|.,()]))/uy

type Token = { kind: 'number' | 'text' | 'sign' | 'name' | 'end'; text: string }

function read(source: string): Token[] {
  const tokens: Token[] = []
  for (let at = 0; ;) {
    while (/\s/.test(source[at] ?? '')) at++
    if (at >= source.length) break
    word.lastIndex = token.lastIndex = at
    const name = word.exec(source)
    if (name) {
      tokens.push({ kind: 'name', text: name[0] })
      at = word.lastIndex
      continue
    }
    const found = token.exec(source)
    if (!found) throw new Error(`식을 읽을 수 없어요: ${source.slice(at, at + 20)}`)
    const [, number, quoted, sign] = found
    tokens.push(
      number !== undefined
        ? { kind: 'number', text: number }
        : quoted !== undefined
          ? {
              kind: 'text',
              text: quoted.slice(1, -1).replace(/\\(.)/g, (_, letter) => (letter === 'n' ? '\n' : letter)),
            }
          : { kind: 'sign', text: sign! },
    )
    at = token.lastIndex
  }
  return [...tokens, { kind: 'end', text: '' }]
}

// ---- Values

const numeric = (value: unknown) =>
  typeof value === 'number' || (typeof value === 'string' && value.trim() !== '' && Number.isFinite(Number(value)))
export const textOf = (value: unknown): string =>
  value === undefined || value === null || value === false
    ? ''
    : Array.isArray(value)
      ? value.join(', ')
      : String(value)
export const isTrue = (value: unknown) => (Array.isArray(value) ? value.length > 0 : !!value)
const same = (a: unknown, b: unknown) =>
  a === b || (numeric(a) && numeric(b) ? Number(a) === Number(b) : textOf(a) === textOf(b))
const member = (value: unknown, name: string): unknown =>
  (typeof value === 'object' && value && Object.hasOwn(value, name)) || (typeof value === 'string' && name === 'length')
    ? (value as Scope)[name]
    : undefined

const two: Record<string, (a: any, b: any) => unknown> = {
  '==': same,
  '!=': (a, b) => !same(a, b),
  '<': (a, b) => a < b,
  '>': (a, b) => a > b,
  '<=': (a, b) => a <= b,
  '>=': (a, b) => a >= b,
  '+': (a, b) => (numeric(a) && numeric(b) ? Number(a) + Number(b) : textOf(a) + textOf(b)),
  '-': (a, b) => a - b,
  '*': (a, b) => a * b,
  '/': (a, b) => a / b,
}
const strength = [
  ['==', '!='],
  ['<', '>', '<=', '>='],
  ['+', '-'],
  ['*', '/'],
]

// ---- Filters

const listOf = (value: unknown): unknown[] =>
  Array.isArray(value)
    ? value
    : textOf(value)
        .split('\n')
        .map(line => line.trim())
        .filter(Boolean)
const cells = (line: unknown) =>
  textOf(line)
    .split('|')
    .map(cell => cell.trim())

// `names` are the arguments as they are written.
const filters: Record<string, (value: unknown, given: unknown[], names: string[]) => unknown> = {
  // With an argument, also blank lines, and spaces at their ends.
  lines: (value, [all]) => (all ? textOf(value).replace(/\n$/, '').split('\n') : listOf(value)),
  rows: (value, _, names) =>
    listOf(value).map(line => {
      const row = cells(line)
      return Object.fromEntries(names.map((name, at) => [name, row[at] ?? '']))
    }),
  cells,
  list: value =>
    textOf(value)
      .split(',')
      .map(one => one.trim())
      .filter(Boolean),
  limit: (value, [most]) => listOf(value).slice(0, Number(most)),
  join: (value, [between = ', ']) => listOf(value).join(textOf(between)),
  upper: value => textOf(value).toUpperCase(),
  count: value => listOf(value).length,
  comma: value => {
    if (!numeric(value)) return value
    const [whole, part] = String(value).trim().split('.') as [string, string?]
    return whole.replace(/\B(?=(\d{3})+$)/g, ',') + (part ? `.${part}` : '')
  },
}

// ---- Reading

export function parse(source: string): Expression {
  const tokens = read(source),
    names: string[] = []
  let at = 0
  const is = (...signs: string[]) => tokens[at]!.kind === 'sign' && signs.includes(tokens[at]!.text)
  const take = (sign: string) => is(sign) && !!++at
  const need = (sign: string) => {
    if (!take(sign)) throw new Error(`'${sign}' 가 빠졌어요: ${source}`)
  }

  function value(): Run {
    const { kind, text } = tokens[at++]!
    if (kind === 'number') return () => Number(text)
    if (kind === 'text') return () => text
    if (kind === 'sign' && text === '(') {
      const inner = piped()
      need(')')
      return inner
    }
    if (kind !== 'name') throw new Error(`식이 끝나지 않았어요: ${source}`)
    if (text === 'true' || text === 'false') return () => text === 'true'
    names.push(text)
    return scope => scope[text]
  }
  function members(): Run {
    let run = value()
    while (take('.')) {
      const { kind, text } = tokens[at++]!,
        holder = run
      if (kind !== 'name') throw new Error(`이름이 빠졌어요: ${source}`)
      run = scope => member(holder(scope), text)
    }
    if (is('(')) throw new Error(`함수는 부를 수 없어요: ${source}`)
    return run
  }
  function single(): Run {
    if (take('!')) {
      const run = single()
      return scope => !isTrue(run(scope))
    }
    if (!take('-')) return members()
    const run = single()
    return scope => -Number(run(scope))
  }
  function pair(level = 0): Run {
    if (level === strength.length) return single()
    let left = pair(level + 1)
    while (is(...strength[level]!)) {
      const work = two[tokens[at++]!.text]!,
        [a, b] = [left, pair(level + 1)]
      left = scope => work(a(scope), b(scope))
    }
    return left
  }
  function both(): Run {
    let left = pair()
    while (take('&&')) {
      const [a, b] = [left, pair()]
      left = scope => (isTrue(a(scope)) ? b(scope) : false)
    }
    return left
  }
  function either(): Run {
    let left = both()
    while (take('||')) {
      const [a, b] = [left, both()]
      left = scope => {
        const first = a(scope)
        return isTrue(first) ? first : b(scope)
      }
    }
    return left
  }
  function choice(): Run {
    const when = either()
    if (!take('?')) return when
    const yes = choice()
    need(':')
    const no = choice()
    return scope => (isTrue(when(scope)) ? yes : no)(scope)
  }
  function piped(): Run {
    let run = choice()
    while (take('|')) {
      const { text } = tokens[at++]!,
        filter = Object.hasOwn(filters, text) ? filters[text]! : undefined
      if (!filter) throw new Error(`없는 필터예요: ${text}`)
      const given: Run[] = [],
        from = names.length
      if (take(':'))
        do given.push(choice())
        while (take(','))
      const called = names.slice(from),
        before = run
      if (text === 'rows') names.length = from
      run = scope =>
        filter(
          before(scope),
          given.map(one => one(scope)),
          called,
        )
    }
    return run
  }

  const run = piped()
  if (tokens[at]!.kind !== 'end') throw new Error(`식을 읽을 수 없어요: ${source}`)
  return { run, names }
}
