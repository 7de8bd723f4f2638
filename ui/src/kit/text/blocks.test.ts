import { lexer } from 'marked'
import { expect, test } from 'vitest'
import { blocksOf } from './blocks'

const plain = (value: unknown) => JSON.parse(JSON.stringify(value))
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
끝 https://example.com
`

test('a text that grows letter by letter has the blocks of the whole', () => {
  const grown = [...text].reduce(
    (state, letter) => ({ text: state.text + letter, blocks: blocksOf(state.text + letter, state.blocks) }),
    { text: '', blocks: blocksOf('') },
  )
  expect(plain(grown.blocks)).toEqual(plain(blocksOf(text)))
  expect(blocksOf('다른 글', grown.blocks)).toHaveLength(1)
})

test('a long text is read in pieces, and has the blocks of the whole', () => {
  const code = `\`\`\`js\n${'a++\n\n'.repeat(5000)}\`\`\`\n`,
    long = text.repeat(60) + code + text
  expect(plain(blocksOf(long))).toEqual(plain(lexer(long, { gfm: true, breaks: true })))
})
