import { expect, test } from 'vitest'
import { evaluate, numberText } from './expression'

test.each([
  ['735', 735],
  ['735+40', 775],
  ['−6 dB', -6],
  ['(2+3)*4/2', 10],
  ['1,920', 1920],
  ['.5', 0.5],
  ['100%', 100],
  ['120px', 120],
  ['2x60 px', 120],
  ['1.5초', 1.5],
  ['2*-3', -6],
  ['', null],
  ['12a', null],
  ['1/0', null],
  ['(1', null],
  ['1+', null],
])('%s', (text, value) => expect(evaluate(text)).toBe(value))

test.each([
  [1, '1'],
  [0.1 + 0.2, '0.3'],
  [-6, '−6'],
  [-0.001, '0'],
  [12.345, '12.35'],
])('%d', (value, text) => expect(numberText(value)).toBe(text))
