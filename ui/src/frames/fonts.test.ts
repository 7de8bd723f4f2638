import { expect, test } from 'vitest'
import { fontsIn, holds } from './fonts'

test('a piece of a font comes when it holds a letter', () => {
  const cases: [string, string, boolean][] = [
    ['unicode-range: U+ac00-ac10, U+41;', 'A', true],
    ['unicode-range: U+ac00-ac10, U+41;', '각', true],
    ['unicode-range: U+ac00-ac10, U+41;', 'B', false],
    ['', 'B', true],
  ]
  for (const [rule, text, found] of cases) expect(holds(rule, new Set([text.codePointAt(0)!]))).toBe(found)
})

test('a font is known by its whole name', () => {
  expect(fontsIn('{"font":"Inter"} Interview, Noto Sans KR Pretendard')).toEqual([
    'Pretendard',
    'Inter',
    'Noto Sans KR',
  ])
})
