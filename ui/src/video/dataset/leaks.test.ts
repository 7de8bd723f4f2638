import { expect, test } from 'vitest'
import { readLeak } from './leaks'

test.each([
  ['방송 말 · chunks[3].text: …무릎 길이는 이 영상에서 가장…', '방송 말', 'chunks[3].text', '이 영상'],
  [
    '유튜브 주소 · dataset.summary: …치수는 Vid.example/x4 에 있다…',
    '유튜브 주소',
    'dataset.summary',
    'Vid.example/x4',
  ],
  ['채널 · 유튜버 이름 · title: …겨울옷장: 울 80…', '채널 · 유튜버 이름', 'title', '겨울옷장'],
  ['채널 · 유튜버 이름 · title: …누군가…', '채널 · 유튜버 이름', 'title', undefined],
])('%s', (warning, what, where, marked) => {
  const leak = readLeak(warning, ['울', '겨울옷장'])
  expect(leak).toMatchObject({ what, where })
  expect(leak.mark && leak.text.slice(...leak.mark)).toBe(marked ?? null)
})
