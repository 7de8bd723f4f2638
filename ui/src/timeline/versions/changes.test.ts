import { expect, test } from 'vitest'
import { newClip } from '../scene/edits/media'
import { blank } from '../scene/opening'
import type { Clip, ClipKind, Scene } from '../scene/scene'
import { changesOf, whenText } from './changes'

const clip = (label: string, start: number, end: number, kind: ClipKind = 'media', more: Partial<Clip> = {}): Clip => ({
  ...newClip(kind, kind === 'media' || kind === 'audio' ? kind : label, label, start, end),
  id: label,
  params: kind === 'media' || kind === 'audio' ? { media_id: label } : {},
  ...more,
})
const scene = (...tracks: Clip[]): Scene => ({ ...blank(''), tracks })

test('what has changed, in the words of a person', () => {
  const then = scene(
    clip('섬.mp4', 0, 60),
    clip('배.mp4', 60, 120),
    clip('밤.mp4', 120, 180),
    clip('음악', 0, 180, 'audio'),
    clip('이름표', 0, 60, 'ui-component'),
  )
  const now = {
    ...scene(
      clip('배.mp4', 0, 30),
      clip('섬.mp4', 30, 90),
      clip('갑판.mp4', 90, 180),
      clip('음악', 0, 180, 'audio', { params: { media_id: '음악', volume: 0.2 } }),
      clip('이름표', 0, 60, 'ui-component'),
      clip('말', 0, 60, 'anim-plugin', { module_id: 'caption' }),
    ),
    width: 1080,
  }
  expect(changesOf(then, now).map(({ title, about }) => `${title}: ${about}`)).toEqual([
    '크기: 1920 × 1080 → 1080 × 1080',
    '배, 섬: 차례가 바뀜',
    '갑판: 영상 1개 더함',
    '밤: 영상 1개 뺌',
    '배 0.5초: 잘라 냄',
    '자막 1줄: 더함',
    '음악: 소리가 바뀜',
  ])
  expect(changesOf(then, then)).toEqual([])
})

test('when', () => {
  const at = (day: number, hour: number, minute: number) => new Date(2026, 11, day, hour, minute).getTime()
  const now = at(30, 10, 0)
  expect(
    [at(30, 9, 5), at(29, 23, 59), at(27, 0, 0), new Date(2025, 0, 2, 3, 4).getTime()].map(time => whenText(time, now)),
  ).toEqual(['오늘 9:05', '어제 23:59', '12월 27일 0:00', '2025년 1월 2일 3:04'])
})
