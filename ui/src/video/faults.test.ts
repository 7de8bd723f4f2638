import { expect, test } from 'vitest'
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

const sources = import.meta.glob<string>('../../../app/video_{jobs,tools}/**/*.cpp', {
  query: '?raw',
  import: 'default',
  eager: true,
})
// Returns what the program says.
const said = (file = '') =>
  Object.entries(sources)
    .filter(([path]) => path.endsWith(file))
    .flatMap(([, source]) => [...source.matchAll(/"([^"\n]*[가-힣][^"\n]*)"/g)].map(([, text]) => text!))

test('the words by which errors and notes are known are those of the program', () => {
  const lacks = said().filter(text => text.includes('brew install'))
  expect(lacks.length).toBeGreaterThan(4)
  expect(lacks.filter(text => explain(text).say.includes('brew'))).toEqual([])

  for (const words of Object.values(notes)) expect(said().some(text => words.test(text))).toBe(true)
  const failures = said('/run/enrichment.cpp').filter(text => text.endsWith(': {}'))
  expect(failures.length).toBeGreaterThan(4)
  expect(failures.filter(text => !notes.failure.test(text))).toEqual([])
})
