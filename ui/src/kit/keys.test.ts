import { expect, test } from 'vitest'
import { pressed } from './keys'

const stroke = (code: string, held = '') => ({
  code,
  ctrlKey: held.includes('c'),
  metaKey: held.includes('m'),
  shiftKey: held.includes('s'),
  altKey: held.includes('a'),
})
test.each([
  ['V', stroke('KeyV'), true],
  ['V', stroke('KeyV', 'c'), false],
  ['Ctrl+Shift+Z', stroke('KeyZ', 'cs'), true],
  ['Ctrl+Z', stroke('KeyZ', 'cs'), false],
  ['Ctrl+Z', stroke('KeyZ', 'm'), true],
  ['Space', stroke('Space'), true],
  ['Shift+←', stroke('ArrowLeft', 's'), true],
  ['Alt+[', stroke('BracketLeft', 'a'), true],
  ['Shift+1', stroke('Digit1', 's'), true],
  ['+', stroke('Equal'), true],
  ['F2', stroke('F2'), true],
])('%s %j', (keys, event, fits) => expect(pressed(keys, event)).toBe(fits))
