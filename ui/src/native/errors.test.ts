import { expect, test } from 'vitest'
import { refusal } from './errors'

test('the words of the system are kept beside those for users', () => {
  const words = 'a.mp4: Permission denied (os error 13)'
  expect(refusal(words)).toMatchObject({ message: expect.stringContaining('권한'), detail: words })
  const record = { error: { code: 'io', message: words } }
  expect(refusal(record)).toMatchObject({ message: expect.stringContaining('권한'), detail: { message: words } })
})
test.each([
  ['시각이 유한한 수가 아니다', '', '시각이 유한한 수가 아니다', false],
  ['{"error":{"code":"busy","message":"바쁩니다"},"hint":"기다리세요"}', 'busy', '바쁩니다', false],
  ['{not json', '', '{not json', false],
  [
    { error: { code: 'stale_revision', message: '개정이 다릅니다', actual: 4 }, hint: '' },
    'stale_revision',
    '개정이 다릅니다',
    true,
  ],
  [{ code: 'io', message: '쓸 수 없습니다', hint: '', detail: { path: 'a' } }, 'io', '쓸 수 없습니다', false],
  ['Platform secure storage failure: no such name', 'keyring', expect.stringContaining('gnome-keyring'), false],
  ['a.mp4: No space left on device (os error 28)', '', expect.stringMatching('^디스크에 빈 공간이 없습니다'), false],
  [{ error: { code: 'file', message: 'Read-only file system' } }, 'file', expect.stringContaining('읽기만'), false],
  [null, '', '알 수 없는 문제가 생겼습니다', false],
])('%j', (failure, code, message, stale) => {
  expect(refusal(failure)).toMatchObject({ code, message, stale })
})
