import { expect, test } from 'vitest'
import { shownWeight } from './weights'

test.each([
  [400, 'fonts/NotoSansKR-Bold.otf', 700],
  [400, 'fonts/Gothic-SemiBold-1a2b3c4d.ttf', 600],
  [900, 'fonts/NotoSansKR-Bold.otf', 900],
  [400, 'fonts/BlackHanSans-Regular.ttf', 400],
  [400, 'design-fonts/PretendardVariable.ttf', 400],
])('a text of weight %i in %s is shown as %i', (wanted, path, weight) => {
  expect(shownWeight(wanted, 'a', [{ family: 'a', path }])).toBe(weight)
})
