import { expect, test } from 'vitest'
import { explained, profileOf, readMessage, talksOf } from './messages'

const stored = (id: number, role: string, body: string, extra: unknown) =>
  readMessage({ id, role, body, tools: [], mcp: '', created_at: id, extra })

test('talks stand apart in one room, the last one first', () => {
  const messages = [
    stored(1, 'user', '코트', { talk: 1 }),
    stored(2, 'agent', '길게', { talk: 1, found: 3 }),
    stored(3, 'user', '찌개', { talk: 3 }),
    stored(4, 'user', '목도리', { talk: 1 }),
    stored(5, 'agent', '오래된 답', {}),
  ]
  expect(talksOf(messages).map(({ name }) => name)).toEqual(['오래된 답', '코트', '찌개'])
  expect(messages[4]!.said).toMatchObject({ found: 0, suggestions: [], ask: null })
})

test('words are explained where they stand, the longest first', () => {
  const terms = [
    { name: '게이지', meaning: 'a' },
    { name: '게이지 니트', meaning: 'b' },
    { name: '', meaning: 'c' },
  ]
  expect(explained('7게이지 니트보다 게이지', terms)).toEqual([
    { text: '7' },
    { text: '게이지 니트', meaning: 'b' },
    { text: '보다 ' },
    { text: '게이지', meaning: 'a' },
  ])
})

test('a profile tells what is known, and of the body only what matters for clothes', () => {
  expect(profileOf({ height: 165, size: 'M', body: 'slim' })).toBe('키 165cm, 평소 사이즈 M, 체형 마른')
  expect(profileOf({ height: null, size: '', body: 'beard' })).toBe('')
})
