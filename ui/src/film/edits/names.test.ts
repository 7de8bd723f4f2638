import { expect, test } from 'vitest'
import { freeName } from './names'

test.each([
  ['사각형', [], '사각형'],
  ['사각형', ['사각형'], '사각형 2'],
  ['사각형 2', ['사각형', '사각형 2'], '사각형 3'],
  ['장면 1', ['장면 1'], '장면 2'],
  ['행사 2024', ['행사 2024'], '행사 2024 2'],
])('a copy of %s among %j is called %s', (name, taken, free) => {
  expect(freeName(name, new Set(taken))).toBe(free)
})
