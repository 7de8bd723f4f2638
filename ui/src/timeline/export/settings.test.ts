import { expect, test } from 'vitest'
import { rates, sizesFor } from './settings'

test('a GIF begins small and slow, and never grows beyond its film', () => {
  const film = { width: 1920, height: 1080, fps: 60 }
  expect([sizesFor(film, 'h264')[0], rates(film, 'h264')[0]]).toEqual([[1920, 1080], 60])
  expect(sizesFor(film, 'gif')).toEqual([
    [854, 480],
    [1280, 720],
    [1920, 1080],
  ])
  expect(rates(film, 'gif')).toEqual([15, 25, 20, 12, 10])
  expect(sizesFor({ width: 321, height: 321 }, 'gif')).toEqual([[322, 322]])
  expect(rates({ fps: 12 }, 'gif')).toEqual([12, 10])
})
