import { expect, test } from 'vitest'
import { holds } from './fonts'

test('a piece of a font comes when it holds a letter', () => {
  const cases: [string, string, boolean][] = [
    ['unicode-range: U+ac00-ac10, U+41;', 'A', true],
    ['unicode-range: U+ac00-ac10, U+41;', '각', true],
    ['unicode-range: U+ac00-ac10, U+41;', 'B', false],
    ['', 'B', true],
  ]
  for (const [rule, text, found] of cases) expect(holds(rule, new Set([text.codePointAt(0)!]))).toBe(found)
})
