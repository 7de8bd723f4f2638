import { expect, test } from 'vitest'
import { sourceTime } from '../../../frames/player/source'
import { shortened } from './closing'
import { newClip } from './media'

test('a sound that was recorded apart loses the same beginning as its film, but none that it has alone', () => {
  const lostBy = (film: [number, number], sound: [number, number]) =>
    shortened(
      [film, sound].map(([start, end], at) => ({
        ...newClip(at ? 'audio' : 'media', '', '', start, end),
        ...{ source_offset: 0, source_span: (end - start) / 60, link_id: 'both', params: { media_id: `${at}` } },
      })),
      [[0, 100]],
      60,
    ).map(clip => Math.round(sourceTime(clip!, 0, 0) * 60))
  expect(lostBy([80, 200], [70, 210])).toEqual([20, 30])
  expect(lostBy([80, 400], [70, 130])).toEqual([20, 0])
})
