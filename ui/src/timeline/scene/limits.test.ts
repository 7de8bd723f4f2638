import { expect, test } from 'vitest'
import header from '../../../../app/composition/limits.h?raw'
import { maxFrames, maxRate, maxSide, minRate, minSide } from './limits'

test('the pages and the program have the same limits', () => {
  const limits = [...header.matchAll(/(\w+) = ([\d']+);/g)].map(([, name, value]) => [
    name,
    Number(value!.replaceAll("'", '')),
  ])
  expect(Object.fromEntries(limits)).toEqual({
    min_film_side: minSide,
    max_film_side: maxSide,
    min_film_rate: minRate,
    max_film_rate: maxRate,
    max_film_frames: maxFrames,
  })
})
