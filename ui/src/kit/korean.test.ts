import { expect, test } from 'vitest'
import { quoted } from './korean'
test.each([
  ['밤이 오는 동안', '을'],
  ['겨울 바다', '를'],
  ['시안 3', '을'],
  ['밤 (3)', '을'],
  ['시안 3.mp4', '를'],
  ['film', '을'],
  ['intro', '를'],
])('%s', (name, ending) => expect(quoted(name)).toBe(`“${name}”${ending}`))
