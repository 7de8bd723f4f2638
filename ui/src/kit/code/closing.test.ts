import { expect, test } from 'vitest'
import { doubled } from './closing'

test.each([
  ['<h1>Hi</h1|</h1>', 5],
  ['<p>a</p|\n</p>', 5],
  ['<div><div>a</div|</div>', 0], // closes the outer one
  ['<h1>Hi</h1|', 0],
  ['<b>a</b|</i>', 0],
])('%s', (text, length) => {
  const at = text.indexOf('|')
  expect(doubled(text.replace('|', ''), at)).toBe(length)
})
