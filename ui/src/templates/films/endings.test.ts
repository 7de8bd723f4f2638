import { expect, test } from 'vitest'
import { buildTemplate } from '../build'
import type { Template } from '../form'
import { usualKit } from '../usual'
import { readValues } from '../values'
import { pricing } from './pricing'
import { reviews } from './reviews'
import { tutorial } from './tutorial'

// Built-in music ends on an even beat, and its last chord needs 1.8 seconds.
const chordOf = (seconds: number, beat: number) => 2 * Math.floor((seconds - 1.8) / beat / 2) * beat

test.each<[Template, string, number, number, before: number, number]>([
  [reviews, 'reviews', 5, 78, 1, 11],
  [pricing, 'prices', 5, 104, 0, 9],
  [tutorial, 'steps', 6, 112, 0, 14],
])('$id ends on the last chord, however many lines it has', (film, slot, most, perMinute, before, usual) => {
  const beat = 60 / perMinute
  const made = (values: Record<string, unknown> = {}) =>
    buildTemplate(film, { said: readValues(film, values), ratio: film.ratio, kit: usualKit }).scene
  expect(made().total_frames / 30).toBe(usual)
  for (let count = 1; count <= most; count++) {
    const { screens, total_frames } = made({ [slot]: Array.from({ length: count }, (_, at) => `말 ${at} | 10`) })
    const last = screens.at(-1)!.start_frame / 30
    expect(Math.abs(last - before * beat - chordOf(total_frames / 30, beat)), `${count}`).toBeLessThan(0.05)
  }
})
