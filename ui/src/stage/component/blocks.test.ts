import { expect, test } from 'vitest'
import { anchorAt, codeIn, difference } from './blocks'

test('answers bring whole blocks of code', () => {
  const answer =
    '고쳤습니다.\n```html\n<b>1</b>\n```\n먼저 것:\n```js\nlet a = `x`\n```\n```css title="a"\nb {}\n```\n```js\nlet b\n```\n```python\n1\n```'
  expect(codeIn(answer)).toEqual({ html: '<b>1</b>\n', css: 'b {}\n', script: 'let b\n' })
  expect(codeIn('그대로 두면 됩니다')).toEqual({})
  expect(difference('a\nb\nc\nd', 'a\nx\ny\nd\n')).toEqual({ gone: ['b', 'c'], new: ['x', 'y'] })
  expect(difference('a\na', 'a\na\na')).toEqual({ gone: [], new: ['a'] })
})

test('an element is marked once', () => {
  const id = 'a'.repeat(32),
    html = `<p title="a > b">보내기 <i></i></p><b data-hc-anchor="${id}">x</b>`
  expect(anchorAt(html, 20, 'n')).toEqual({ at: 2, insert: ' data-hc-anchor="n"', name: '보내기' })
  expect(anchorAt(html, html.indexOf('x</b>'), 'n')).toEqual({ known: id, name: 'x' })
  expect(anchorAt('없음', 1, 'n')).toBeNull()
})
