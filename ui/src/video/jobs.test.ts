import { expect, test } from 'vitest'
import type { VideoJobEntry } from '../native/commands'
import { clock, find, furthest, hasFailed, isIncomplete, readSources, titleOf, workOn, type Progress } from './jobs'

const job = (part: Partial<VideoJobEntry>) =>
  ({
    title: '',
    source: '',
    channel: '',
    category: '',
    domain: 'food',
    neutral_title: '',
    user_tags: [],
    ...part,
  }) as VideoJobEntry

test('what is pasted becomes addresses with tags, or a file whose name may hold blanks', () => {
  const cases: [string, string[], string[]][] = [
    ['  ', [], []],
    [
      'https://a.com/1 #집밥 #김치\nhttps://a.com/1, HTTPS://b.com/X',
      ['https://a.com/1', 'https://b.com/X'],
      ['#집밥', '#김치'],
    ],
    ['www.youtube.com/watch?v=1#t', ['https://www.youtube.com/watch?v=1#t'], []],
    ['/home/나/여름 #3, 바다.mp4', ['/home/나/여름 #3, 바다.mp4'], []],
  ]
  for (const [text, sources, tags] of cases) expect(readSources(text)).toEqual({ sources, tags })
})

test('a video shows what is being done to it', () => {
  const progress = (part: Partial<Progress>) => ({ step: 'download', label: '', ratio: null, ...part }) as Progress
  expect(workOn(job({ done: false, step: 'queued', label: '차례' }))).toEqual({ phase: -1, ratio: null, label: '차례' })
  expect(workOn(job({ done: false, step: 'queued' }), progress({ ratio: 0.4 }))).toMatchObject({ phase: 0, ratio: 0.4 })
  expect(workOn(job({ done: false, step: 'recipe' }))).toMatchObject({ phase: 4 })
  expect(workOn(job({ done: true, enrich_state: 'running', enrich_label: '정리' }))).toMatchObject({
    phase: 4,
    label: '정리',
  })
  expect(workOn(job({ done: true, enrich_state: 'done' }))).toBe(null)
  // Its knowledge can be read already, but the job is still in use.
  expect(workOn(job({ done: true, enrich_state: 'done' }), progress({ step: 'finish', label: '댓글' }))).toMatchObject({
    phase: 4,
    label: '댓글',
  })
  // The sound is downloaded after the picture, starting from 0 again.
  expect(furthest(progress({ ratio: 0.9 }), progress({ ratio: 0.1 })).ratio).toBe(0.9)
  expect(furthest(progress({ ratio: 0.9 }), progress({ step: 'split', ratio: 0.1 })).ratio).toBe(0.1)
  expect([
    hasFailed(job({ done: true, error: 'x', replaced: true })),
    hasFailed(job({ done: true, error: 'x' })),
  ]).toEqual([false, true])
})

test('a video that lacks a part can be learned again, unless that is under way', () => {
  const cases: [Partial<VideoJobEntry>, boolean][] = [
    [{ enrich_state: 'done', lacks_steps: false }, false],
    [{ enrich_state: 'done', lacks_steps: true }, true],
    [{ enrich_state: 'error', lacks_steps: false }, true],
    [{ enrich_state: 'running', lacks_steps: true }, false],
    [{ enrich_state: 'done', lacks_steps: true, error: 'x' }, false],
  ]
  for (const [part, wanted] of cases) expect(isIncomplete(job({ done: true, error: null, ...part }))).toBe(wanted)
})

test('all words are looked for, in titles, channels and tags', () => {
  const jobs = [
    job({ id: 'a', title: '김치찌개 10'.normalize('NFD'), channel: '부엌', created_at: 1 }),
    job({ id: 'b', title: '김치찌개 9', user_tags: ['집밥'], created_at: 2 }),
  ]
  const ids = (words: string, order: 'newest' | 'title') => find(jobs, words, order).map(({ id }) => id)
  expect(ids('', 'newest')).toEqual(['b', 'a'])
  expect(ids('김치 #집밥', 'newest')).toEqual(['b'])
  expect(ids('요리 부엌', 'newest')).toEqual(['a'])
  expect(ids('찌개 10', 'newest')).toEqual(['a'])
  expect(ids('', 'title')).toEqual(['b', 'a'])
})

test('until a title is known, addresses and files can be told apart', () => {
  const cases = [
    ['김치찌개', 'https://x/1', '김치찌개'],
    ['https://www.youtube.com/watch?v=1', 'https://www.youtube.com/watch?v=1', 'youtube.com/watch?v=1'],
    ['/home/나/바다.mp4', '/home/나/바다.mp4', '바다.mp4'],
  ] as const
  for (const [title, source, shown] of cases) expect(titleOf({ title, source })).toBe(shown)
})

test('times are told as players tell them', () => {
  expect([0, 61.9, 3661, -5].map(clock)).toEqual(['0:00', '1:01', '1:01:01', '0:00'])
})
