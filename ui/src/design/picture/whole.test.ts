import { expect, test } from 'vitest'
import { isWhole } from './whole'

const bytes = (...parts: (string | number)[]) =>
  new Uint8Array(
    parts.flatMap(part => (typeof part === 'number' ? [part] : Array.from(part, letter => letter.charCodeAt(0)))),
  ).buffer
const png = ['\x89PNG\r\n\x1a\n', 0, 0, 0, 2, 'IDAT', 1, 2, 'sums', 0, 0, 0, 0, 'IEND', 'sums']
// The first end belongs to a small picture in the header.
const jpeg = [0xff, 0xd8, 0xff, 0xe1, 0, 4, 0xff, 0xd9, 0xff, 0xda, 0, 2, 5, 6, 0xff, 0xd9, 'more']

test.each([
  ['PNG', png, 8],
  ['JPEG', jpeg, 5],
  ['WebP', ['RIFF', 8, 0, 0, 0, 'WEBPVP8 '], 1],
])('a %s file that ends too early is known', (_, parts, missing) => {
  const file = bytes(...parts)
  expect(isWhole(file)).toBe(true)
  expect(isWhole(file.slice(0, file.byteLength - missing))).toBe(false)
})
test('other and very short files are left to the program', () => {
  expect([bytes('<svg/>'), bytes('GIF89a'), bytes(1)].map(isWhole)).toEqual([true, true, true])
})
