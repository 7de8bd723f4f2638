import { expect, test } from 'vitest'
import { fontsIn, lettersOf } from './fonts'

test('a font comes with all letters that can show', () => {
  const letters = lettersOf('결e\u0301 straße')
  for (const letter of '결éSTRA09%') expect(letters).toContain(letter)
  expect(letters).not.toContain('각')
})

test('a font is known by its whole name', () => {
  expect(fontsIn('{"font":"Inter"} Interview, Noto Sans KR Pretendard')).toEqual([
    'Pretendard',
    'Inter',
    'Noto Sans KR',
  ])
})
