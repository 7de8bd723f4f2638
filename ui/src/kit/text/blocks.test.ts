import { expect, test } from 'vitest'
import { blocksOf, endOfPages, type Block, type Blocks } from './blocks'
import { inlineOf, type Inline, type Links } from './inline'

const text = `# 바뀐 것

달을 **크게** 했습니다.
눈은 그대로입니다.

- 하나

- 둘
  이어서

  \`\`\`js
  let a = 1

  a++
  \`\`\`
1. 첫째
2. 둘째

값은 이렇습니다.
| 값 | 뒤 |
|---|---|
| x | 2 |

> 인용

제목
---

    들여 쓴 글

\`\`\`html
<p>

</p>
\`\`\`
끝 https://example.com [1]

[1]: https://example.com/one
`

// A short form of what is shown, with marks in brackets
const inline = (parts: Inline[]): string =>
  parts
    .map(part => {
      if (part.type === 'text') return part.text
      if (part.type === 'break') return '/'
      const name = part.type === 'link' ? part.href : part.type
      return `{${name} ${part.type === 'code' ? part.text : inline(part.parts)}}`
    })
    .join('')
const shown = (blocks: Block[], links: Links): unknown[] =>
  blocks.map(block => {
    if (block.type === 'list')
      return [block.ordered ? block.start : '-', ...block.items.map(item => shown(item, links))]
    if (block.type === 'quote') return ['>', ...shown(block.blocks, links)]
    if (block.type === 'table') return [block.header, ...block.rows]
    if (!('text' in block)) return block.type
    return `${block.type}: ${block.type === 'code' ? block.text : inline(inlineOf(block.text, links))}`
  })
const read = (text: string) => {
  const { blocks, links } = blocksOf(text)
  return shown(blocks, links)
}

test('blocks', () => {
  expect(read(text)).toEqual([
    'heading: 바뀐 것',
    'paragraph: 달을 {strong 크게} 했습니다./눈은 그대로입니다.',
    ['-', ['paragraph: 하나'], ['paragraph: 둘/이어서', 'code: let a = 1\n\na++']],
    [1, ['paragraph: 첫째'], ['paragraph: 둘째']],
    'paragraph: 값은 이렇습니다.',
    [
      ['값', '뒤'],
      ['x', '2'],
    ],
    ['>', 'paragraph: 인용'],
    'heading: 제목',
    'code: 들여 쓴 글',
    'code: <p>\n\n</p>',
    'paragraph: 끝 {https://example.com https://example.com} {https://example.com/one 1}',
    'address',
  ])
})

test.each([
  ['*a **b** c* ***d***', '{em a {strong b} c} {em {strong d}}'],
  ['**크게**는 2 * 3 * 4, snake_case_name, *a**b*', '{strong 크게}는 2 * 3 * 4, snake_case_name, {em a**b}'],
  ['**"달"**은 **별(Star)**을, 값은**(2)**로', '{strong "달"}은 {strong 별(Star)}을, 값은{strong (2)}로'],
  ['3~5초나 7~9초, ~~지움~~', '3~5초나 7~9초, {del 지움}'],
  ['`a*b*` ``c`d`` \\*e\\* `f', '{code a*b*} {code c`d} *e* `f'],
  ['[**한글** 문서](https://a.kr/b_(c) "제목"), [x], [y](', '{https://a.kr/b_(c) {strong 한글} 문서}, [x], [y]('],
  [
    '[![그림](a.png)](https://a.kr) <https://b.kr> (www.c.kr).',
    '{https://a.kr 그림} {https://b.kr https://b.kr} ({http://www.c.kr www.c.kr}).',
  ],
  ['[https://a.kr](https://b.kr)', '{https://b.kr https://a.kr}'],
  ['<b title="*x*">*y*</b>', '<b title="*x*">{em y}</b>'],
])('marks in %s', (text, marks) => {
  expect(inline(inlineOf(text))).toBe(marks)
})

test('a text that grows letter by letter has the blocks of the whole', () => {
  let grown: Blocks | undefined
  for (let end = 0; end <= text.length; end++) grown = blocksOf(text.slice(0, end), grown)
  expect(grown).toEqual(blocksOf(text))
  expect(blocksOf('다른 글', grown).blocks).toHaveLength(1)
})

test('only so much is shown at once', () => {
  expect([text, 'a\n'.repeat(3000), 'a'.repeat(150_000)].map(each => endOfPages(each, 1))).toEqual([
    text.length,
    4000,
    40_000,
  ])
  expect(endOfPages('a\n'.repeat(3000), 2)).toBe(6000)
})

// Each takes some 50 ms. If the time grew with the square of the length, it would be minutes.
const size = 200_000
const long = (part: string, end = '') => part.repeat(size / part.length) + end
const nested = (open: string, close: string) => open.repeat(size / 10) + 'x' + close.repeat(size / 10)
test.each(
  [
    ...[
      '**a ',
      'a** ',
      '*a _b ',
      '[',
      ']',
      '![',
      '[a](',
      '[a](b',
      '[a](((',
      '[a][',
      '`',
      '` `` ',
      '<',
      '<a ',
      '<!--',
      '~~a ',
    ],
    ...[
      'x',
      '\\',
      'http://',
      'https://a',
      'https://a)',
      '[https://a]',
      'www.a.',
      '- ',
      '> ',
      '1. ',
      '> - ',
      ' ',
      '\t',
      '|',
      '|-',
    ],
    ...[
      '- a\n',
      '-\n',
      '> a\n',
      '#',
      '# a\n',
      '-',
      '=\n',
      '```\n',
      '~~~',
      'a\n',
      'a\n\n',
      'a|b\n',
      '|a\n|-\n',
      '<p>\n',
      '[a]: b\n',
      ' a\n  - b\n',
    ],
  ]
    .map(part => [part, long(part)])
    .concat([
      ['emphasis within emphasis', nested('*a ', ' a*')],
      ['brackets within brackets', nested('[', '](b)')],
      ['parentheses', `[a](${nested('(', ')')})`],
      ['a wide table with many short rows', `${'a|'.repeat(10000)}\n${'-|'.repeat(10000)}\n${'|\n'.repeat(10000)}`],
      ['names without an address', `[a]: b\n\n${long('[c')}${long(']')}`],
    ]),
)('a long text of %j is read at once', { timeout: 10000 }, (_, text) => {
  const { blocks, links } = blocksOf(text!)
  const length = JSON.stringify(shown(blocks, links)).length
  expect(length).toBeLessThan(10 * size)
})
