import { expect, test, vi } from 'vitest'
import { nameOf } from './files'

vi.mock('../native/native', () => ({}))

test('titles become names that files may have', () => {
  expect(nameOf('왜 지금인가?')).toBe('왜 지금인가')
  expect(nameOf('.집/밤\n')).toBe('집 밤')
  expect(nameOf('가'.repeat(60))).toBe('가'.repeat(53))
  expect(nameOf('...')).toBe('디자인')
})
