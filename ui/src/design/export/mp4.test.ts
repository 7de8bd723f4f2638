import { expect, test, vi } from 'vitest'
import { pictureBox } from './encode'
import { exportScale, filmSize } from './mp4'

vi.mock('../../native/native', () => ({}))

test('films have even sides, none so short that the program would stretch it', () => {
  expect(filmSize(1081, 721)).toMatchObject({ width: 1082, height: 722, scale: 1 })
  expect(filmSize(390, 844, { type: 'WIDTH', value: 1080 })).toMatchObject({ width: 1080, height: 2338 })
  expect(filmSize(728, 90)).toMatchObject({ width: 2588, height: 320 })
})

test('an upright line can be exported in a given width', () => {
  const { w, h } = pictureBox({ id: 'line', kind: 'shape', w: 300, h: 0, rotation: 90 })
  expect(exportScale(w, h, { type: 'WIDTH', value: 4 })).toBeCloseTo(4)
})
