import { expect, test } from 'vitest'
import cards from '../../../effects/effects.json'
import { effectGroups } from '../../native/commands'

test('every effect of the program has a name, and a picture in the library unless it is hidden', () => {
  const kinds = effectGroups.flatMap(group => group.kinds)
  expect(kinds.toSorted()).toEqual(Object.keys(cards).toSorted())

  const pictures = Object.keys(import.meta.glob('../../../static/studio-effects/*.webp'))
  const shown = Object.entries(cards).flatMap(([kind, card]) => ('hidden' in card ? [] : kind))
  expect(shown.toSorted()).toEqual(pictures.map(path => path.replace(/.*\/|\.webp$/g, '')).toSorted())
})
