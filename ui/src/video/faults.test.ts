import { expect, test } from 'vitest'
import { knownTexts } from '../native/commands'
import { explain, explainAll, notes } from './faults'

const yt = (reason: string) =>
  `영상을 내려받지 못했어요\nWARNING: [generic] Falling back on generic information extractor\nERROR: ${reason}`

test('what programs say becomes a sentence that says what to do', () => {
  const cases: [string, RegExp][] = [
    [yt('[generic] x: Unable to download webpage: <urlopen error [Errno -2] Name or service not known>'), /인터넷/],
    [yt('[generic] x: Unable to download webpage: HTTP Error 404: Not Found (caused by <HTTPError 404>)'), /주소를/],
    [yt('[youtube] x: Sign in to confirm your age. Use --cookies-from-browser'), /로그인해야/],
    // An old yt-dlp adds this warning to every error.
    [yt('[x] y: This video has been removed') + '\nWARNING: Your yt-dlp version is older than 90 days!', /볼 수 있는/],
    [yt('[x] y: nothing\nWARNING: Your yt-dlp version is older than 90 days!'), /오래되었습니다/],
    [yt('Unsupported URL: https://example.com/'), /찾지 못했습니다/],
    [
      '소리만 있고 그림이 없는 파일이에요.\n영상 분리 실패\nOutput file #0 does not contain any stream',
      /^소리만.*요\.$/,
    ],
    ['상품 보강 실패: Claude CLI 실패: usage limit reached', /사용량/],
    ['상품 보강 실패: Codex CLI 실패: Not logged in. Please log in', /계정에서 로그인/],
    ['상품 보강 실패: Gemini CLI 실패: The model is unavailable', /^상품 보강에 실패했습니다. 잠시 뒤/],
    ['무엇을 못했어요: something nobody knows of', /^무엇을 못했어요\. 잠시 뒤 다시/],
  ]
  for (const [text, sentence] of cases) {
    expect(explain(text).say).toMatch(sentence)
    expect(explain(text).details).toBe(text)
  }
  // A text that is already a sentence isn't changed.
  for (const text of [
    '영상 파일을 찾을 수 없어요: /집/holiday in the sun.mp4',
    '24시간이 넘는 영상은 분석할 수 없어요',
  ])
    expect(explain(text)).toEqual({ doing: '', say: text, details: '' })
})

test('steps that failed for one reason are told together', () => {
  const faults = explainAll([
    '자막 교정을 하지 못했어요: 등록된 CLI 계정이 모두 한도에 도달했어요.\nusage limit reached',
    '상품 보강 실패: Claude CLI 실패: usage limit reached',
  ])
  expect(faults.map(({ doing }) => doing)).toEqual(['자막 교정을 하지 못했어요, 상품 보강에 실패했습니다'])
})

test('texts of the program that advise other systems are replaced, also within others', () => {
  for (const text of Object.values(knownTexts)) expect(explain(`댓글을 읽지 못했어요: ${text}`).say).not.toMatch('brew')
  const said = ['이미지 3장으로 비슷한 이미지를 찾을 수 있어요', '상품 보강 실패: 없음', knownTexts.no_speech_model]
  expect(said.filter(notes.isFailure)).toEqual(said.slice(1))
})
