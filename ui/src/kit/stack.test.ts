import { expect, test } from 'vitest'
import { Stack } from './stack'

test('rows of different heights are found', () => {
  const stack = new Stack([48, 56, 56, 72])
  expect([-1, 0, 47, 48, 160, 231, 232].map(stack.at.bind(stack))).toEqual([-1, 0, 0, 1, 3, 3, 4])
  expect([stack.top(3), stack.height(3), stack.whole]).toEqual([160, 72, 232])
  expect(stack.between(50, 110)).toEqual([1, 3])
  expect(stack.between(-300, 10)).toEqual([0, 1])
  expect(stack.between(500, 900)).toEqual([4, 4])
})
