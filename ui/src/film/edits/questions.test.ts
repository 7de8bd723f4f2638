import { expect, test } from 'vitest'
import { limits } from '../../native/commands'
import type { Command } from '../document/command'
import { questions } from './questions'

const edit = (length: number): Command[] => Array.from({ length }, () => ({ op: 'remove_layer', layer: 'a' }))

test('no question is too long for the program', () => {
  const { tried_batches: batches, tried_commands: commands } = limits
  const shape = (lengths: number[]) =>
    questions(lengths.map(edit)).map(({ first, batches }) => [first, batches.length, batches.flat().length])
  expect(shape([])).toEqual([])
  expect(shape([1, 0, 2])).toEqual([[0, 3, 3]])
  expect(shape(Array(batches + 1).fill(1))).toEqual([
    [0, batches, batches],
    [batches, 1, 1],
  ])
  expect(shape([commands - 1, 1, 1])).toEqual([
    [0, 2, commands],
    [2, 1, 1],
  ])
  expect(shape([1, commands + 1, 1])).toEqual([[0, 3, 2]])
})
