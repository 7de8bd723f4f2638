import { expect, test } from 'vitest'
import { fileStem, filmStem, firstFree, sizes } from './exporting'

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
test('names', () => {
  expect(fileStem(' 밤: 오는/동안? ')).toBe('밤 오는 동안')
  expect(filmStem('🌊'.repeat(300))).toBe('🌊'.repeat(50))
})
test('names that are taken count up', async () => {
  const free = (name: string, ...taken: string[]) => firstFree(name, async name => !taken.includes(name))
  expect(await free('밤')).toBe('밤')
  expect(await free('밤', '밤', '밤 (2)')).toBe('밤 (3)')
  expect(await free('밤 (2)', '밤 (2)')).toBe('밤 (3)')
  expect(await free('여행 (2024)', '여행 (2024)')).toBe('여행 (2024) (2)')
})
