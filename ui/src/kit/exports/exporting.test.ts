import { expect, test } from 'vitest'
import { fileStem, sizes } from './exporting'

test('sizes keep the shape and are even', () => {
  expect(sizes({ width: 1920, height: 1080 })).toEqual([
    [1920, 1080],
    [854, 480],
    [1280, 720],
    [2560, 1440],
    [3840, 2160],
  ])
  expect(sizes({ width: 1080, height: 1350 })[1]).toEqual([480, 600])
  expect(sizes({ width: 101, height: 7000 }).every(([w, h]) => w % 2 === 0 && h % 2 === 0 && w * h <= 33554432)).toBe(
    true,
  )
})
test('names', () => expect(fileStem(' 밤: 오는/동안? ')).toBe('밤 오는 동안'))
