import { expect, test } from 'vitest'
import { historyOf, titleOf, withoutOldPictures, type Message } from './messages'

const asked = (text: string, ...previews: string[]) =>
  ({
    id: text,
    role: 'user',
    text,
    images: previews.map(preview => ({ path: `/${text}`, preview })),
  }) as unknown as Message
const answered = (text: string, ...images: string[]) =>
  ({
    id: text,
    role: 'assistant',
    parts: [
      { type: 'tool', images },
      { type: 'text', text },
    ],
  }) as unknown as Message

test('an agent hears the latest turns', () => {
  expect(titleOf([asked('달을\n띄워 주세요')])).toBe('달을')
  expect(titleOf([asked(' ')])).toBe('그림')
  expect(historyOf([asked('a'), answered('b')])).toBe('사용자: a\n\n에이전트: b')
  expect(historyOf([asked('first'), asked('a'.repeat(90)), answered('b')], 14)).toBe('사용자: aa\n\n에이전트: b')
})

test('old pictures go first, and those that nobody sees', () => {
  const kept = withoutOldPictures([asked('1', 'aaaa'), answered('2', 'xxxx', 'bbbb'), asked('3', 'cccc')], 9)
  expect(JSON.stringify(kept).match(/aaaa|xxxx|bbbb|cccc/g)).toEqual(['bbbb', 'cccc'])
  expect(kept[0]).toMatchObject({ images: [{ path: '/1', preview: '' }] })
})
