import { expect, test } from 'vitest'
import { sourceTime } from '../../../frames/player/source'
import { shortened } from './closing'
import { newClip } from './media'

test('a sound that was recorded apart stays in time with its film when both lose their beginnings', () => {
  const [film, sound] = (['media', 'audio'] as const).map((kind, at) => ({
    ...newClip(kind, kind, '', 80 - 10 * at, 200),
    ...{ source_offset: 0, source_span: 2 + at / 6, link_id: 'both', params: { media_id: kind } },
  }))
  const playing = shortened([film!, sound!], [[0, 100]], 60).map(clip => sourceTime(clip!, 0, 0) * 60)
  expect(playing.map(Math.round)).toEqual([20, 30])
})
