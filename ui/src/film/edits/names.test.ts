import { expect, test } from 'vitest'
import { freeName, isNameOf } from './names'

test.each([
  ['사각형', [], '사각형'],
  ['사각형', ['사각형'], '사각형 2'],
  ['사각형 2', ['사각형', '사각형 2'], '사각형 3'],
  ['장면 1', ['장면 1'], '장면 2'],
  ['행사 2024', ['행사 2024'], '행사 2024 2'],
])('a copy of %s among %j is called %s', (name, taken, free) => {
  expect(freeName(name, new Set(taken))).toBe(free)
})

test.each([
  ['식빵', true],
  ['식빵 2', true],
  ['식빵 2024', false],
  ['아침 식빵', false],
])('%s is the name of a copy of 식빵: %s', (name, is) => expect(isNameOf(name, '식빵')).toBe(is))
