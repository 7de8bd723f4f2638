import { expect, test } from 'vitest'
import cards from '../../../effects/effects.json'

test('every effect of the program has a name, and a picture in the library unless it is hidden', () => {
  const tables = import.meta.glob<string>('../../../../engine/stage-kinds/effects/*.cpp', {
    query: '?raw',
    import: 'default',
    eager: true,
  })
  const kinds = [
    ...Object.values(tables)
      .join()
      .matchAll(/\.kind = "(\w+)"/g),
  ].map(match => match[1]!)
  expect(kinds.length).toBeGreaterThan(0)
  expect(kinds.filter(kind => !(kind in cards))).toEqual([])

  const pictures = Object.keys(import.meta.glob('../../../static/studio-effects/*.webp'))
  const shown = Object.entries(cards).flatMap(([kind, card]) => ('hidden' in card ? [] : kind))
  expect(shown.toSorted()).toEqual(pictures.map(path => path.replace(/.*\/|\.webp$/g, '')).toSorted())
})
