import { expect, test } from 'vitest'
import type { SpeechWord } from '../../native/commands'
import type { Layer } from '../../film/document/document'
import { captionsOf, captionSteps, playedRange } from './captions'

const word = (text: string, start: number, end = start + 0.3): SpeechWord => ({ text, start, end })

test('captions end with sentences, at pauses and when they are full', () => {
  const words = [
    word('비가', 0),
    word('와요.', 0.3),
    word('우산을', 0.7),
    word('챙기세요', 1),
    word('그리고', 3),
    word('오래오래', 3.3),
    word('걸어요', 3.6),
  ]
  expect(captionsOf(words, 11)).toEqual(
    [
      { text: '비가 와요.', start: 0, end: 0.7 },
      { text: '우산을 챙기세요', start: 0.7, end: 1.5 },
      { text: '그리고 오래오래', start: 3, end: 3.6 },
      { text: '걸어요', start: 3.6, end: 4.4 },
    ].map(caption => ({ ...caption, end: expect.closeTo(caption.end, 6) })),
  )
  expect(captionsOf([word('今日', 0), word('は', 0.3), word('AI', 0.6)], 12)[0]!.text).toBe('今日は AI')
})

test('captions stand where the words are heard in the film', () => {
  // Plays its file from second 10 on, at twice the speed.
  const layer = {
    id: 'l',
    kind: { type: 'media', media: 'm' },
    range: { start: 2, end: 6 },
    props: { 'media.source_in': 10, 'media.speed': 2 },
  } as unknown as Layer
  expect(playedRange(layer, 60)).toEqual({ start: 10, end: 18 })
  expect(playedRange(layer, 15)).toEqual({ start: 10, end: 15 })
  const board = { id: 'b', name: '', width: 1920, height: 1080, layers: [] }
  let count = 0
  const steps = captionSteps(
    [
      { text: ' 하나 ', start: 11, end: 12.02 },
      { text: '둘', start: 17.5, end: 30 },
      { text: '밖', start: 18, end: 19 },
    ],
    layer,
    board,
    { num: 30, den: 1 },
    start => `${start}-${++count}`,
  )
  expect(steps).toHaveLength(1)
  const layers = steps[0]!.filter(command => command.op === 'add_layer')
  expect(layers.map(({ name, range }) => [name, range])).toEqual([
    ['자막', layer.range],
    ['하나', { start: 2.5, end: 3 }],
    ['둘', { start: 5.766666666666667, end: 6 }],
  ])
  expect(layers[1]!.parent).toBe(layers[0]!.id)
  expect(
    captionSteps(
      Array.from({ length: 1100 }, (_, index) => ({ text: 'x', start: 10 + index / 200, end: 11 + index / 200 })),
      layer,
      board,
      { num: 30, den: 1 },
      start => `${start}-${++count}`,
    ).map(step => step.length),
  ).toEqual([1001, 1000, 200])
})
