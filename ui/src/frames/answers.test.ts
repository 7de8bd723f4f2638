import { expect, test } from 'vitest'
import * as answers from './answers'

const problem = { clip: 'a', pane: 'js', line: 3, message: 'x', phase: 'seek' }

test('answers keep what they may hold', () => {
  expect(answers.problems([problem])).toEqual([problem])
  expect(answers.spots([{ clip: 'a', element: 'd1' }, { clip: 'b' }])).toEqual([
    { clip: 'a', element: 'd1' },
    { clip: 'b' },
  ])
  const box = [[0, 0], [1.5, 0], [1, 1], [0, 1]] // prettier-ignore
  expect(answers.boxes([box, null], 2)).toEqual([box, null])
  const row = { id: 'd0', label: 'a', tag: 'p', kind: 'text', depth: 0 }
  const page = { at: 0, rows: [row], total: 1, next_offset: null }
  expect(answers.elements(page)).toEqual(page)
  const field = { key: 'el_d0__x', label: 'x', field_type: 'number', default_value: 0, step: 1 }
  expect(answers.elements([field])).toEqual([field])
  const detail = { id: 'd0', label: 'a', kind: 'text', at: 0, fields: [field] }
  expect(answers.elements(detail)).toEqual(detail)
  const checked = { problems: [], warnings: [{ pane: 'css', line: null, message: 'x' }], checked_frames: [0, 1] }
  expect(answers.checked(checked)).toEqual(checked)
})

test('a stranger may answer anything', () => {
  const long = 'x'.repeat(1e5)
  expect(answers.problems([{ ...problem, message: long, more: long }, { ...problem, phase: 'evil' }, 7, null])).toEqual(
    [{ ...problem, message: 'x'.repeat(500) }],
  )
  expect(answers.problems([{ ...problem, line: -1, loop: 'yes', frame: NaN }])).toEqual([{ ...problem, line: null }])
  expect(answers.problems(Array(9999).fill(problem))).toHaveLength(500)
  expect(
    answers.boxes(
      [
        [[0, 0]],
        'x',
        [
          [0, 0],
          [1, 0],
          [1, Infinity],
          [0, 1],
        ],
      ],
      4,
    ),
  ).toEqual([null, null, null, null])
  for (const read of [answers.problems, answers.spots, answers.checked, answers.elements])
    for (const answer of [undefined, null, 'x', { length: 3 }, {}]) expect(() => read(answer)).toThrow()
})
