import { expect, test } from 'vitest'
import { apart, fromHsva, ink, readColor, toHsva, withAlpha } from './color'

test.each(['#93a9dcff', '#000000ff', '#ffffff00', '#ff0000ff', '#12ab9f80'])('%s survives the picker', color => {
  expect(fromHsva(toHsva(color))).toBe(color)
})
test('typed colours', () => {
  expect(readColor('F7F3DF', '80')).toBe('#f7f3df80')
  expect(readColor('#abc')).toBe('#aabbccff')
  expect(readColor('#11223344')).toBe('#11223344')
  expect(readColor('8ㅠ2ㅠ12')).toBe('#8b2b12ff')
  expect(readColor('윪ㅊㄷ')).toBe('#dbfaceff')
  expect(readColor('red')).toBeNull()
  expect(withAlpha('#11223344', 1)).toBe('#112233ff')
})

test.each([
  ['#000000ff', '#d9d9d9', '#ffffffff'],
  ['#f6e7d2ff', '#6b8fd6', '#1e1e1eff'],
  [null, '#d9d9d9', '#ffffffff'],
])('what is drawn and written on %s can be seen', (below, fill, letters) =>
  expect([apart(below), ink(below)]).toEqual([fill, letters]),
)
