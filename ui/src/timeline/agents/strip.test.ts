import { expect, test } from 'vitest'
import { stripFrames, gridOf } from './strip'

const asked = { mode: 'frames', shading: 'render', frame: null, frames: null, frame_count: 4, max_size: 1200 }

test.each([
  [{}, [0, 33, 66, 99]],
  [{ frames: [0, 50, 400, -3] }, [0, 50, 99, 0]],
  [{ mode: 'single' }, [7]],
  [{ mode: 'single', frames: [0, 50] }, [0, 50]],
  [{ mode: 'single', frame: 500 }, [99]],
])('%o shows frames %o', (more, frames) => expect(stripFrames({ ...asked, ...more }, 100, 7)).toEqual(frames))

test('several pictures are as large as they can be in one that is nowhere longer than asked', () => {
  expect(gridOf({ width: 1920, height: 1080 }, 8, 1200)).toEqual({ columns: 2, side: 533 })
  expect(gridOf({ width: 1080, height: 1920 }, 2, 600)).toEqual({ columns: 2, side: 533 })
  expect(gridOf({ width: 1080, height: 1920 }, 1, 600)).toEqual({ columns: 1, side: 600 })
})
