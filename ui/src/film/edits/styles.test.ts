import { expect, test } from 'vitest'
import { letterAt, withStyle } from './styles'

const bold = { 'font.weight': 700 }
test('styles split and join', () => {
  const one = withStyle([], 2, 6, 'font.weight', 700)
  expect(one).toEqual([{ start: 2, end: 6, props: bold }])
  const red = withStyle(one, 4, 8, 'fill.color', '#ff0000ff')
  expect(red).toEqual([
    { start: 2, end: 4, props: bold },
    { start: 4, end: 6, props: { ...bold, 'fill.color': '#ff0000ff' } },
    { start: 6, end: 8, props: { 'fill.color': '#ff0000ff' } },
  ])
  expect(withStyle(red, 0, 9, 'fill.color', undefined)).toEqual(one)
  expect(withStyle(one, 0, 9, 'font.weight', undefined)).toEqual([])
})
test('letters, not codes', () => expect(letterAt('👩‍🚀한글', '👩‍🚀한'.length)).toBe(2))
