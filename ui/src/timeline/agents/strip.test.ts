import { expect, test } from 'vitest'
import { framesOf, stripSide } from './strip'

const asked = { mode: 'frames', shading: 'render', frame: null, frames: null, frame_count: 4, max_size: 1200 }

test.each([
  [{}, [0, 33, 66, 99]],
  [{ frames: [0, 50, 400, -3] }, [0, 50, 99, 0]],
  [{ mode: 'single' }, [7]],
  [{ mode: 'single', frames: [0, 50] }, [0, 50]],
  [{ mode: 'single', frame: 500 }, [99]],
])('%o shows frames %o', (more, frames) => expect(framesOf({ ...asked, ...more }, 100, 7)).toEqual(frames))

test('a row of pictures is nowhere longer than asked', () => {
  expect(stripSide({ width: 1920, height: 1080 }, 4, 1200)).toBe(300)
  expect(stripSide({ width: 1080, height: 1920 }, 2, 600)).toBe(533)
  expect(stripSide({ width: 1080, height: 1920 }, 1, 600)).toBe(600)
})
