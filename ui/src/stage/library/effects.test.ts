import { expect, test } from 'vitest'
import cards from '../../../effects/effects.json'

test('the card of every effect has a picture', () => {
  const pictures = Object.keys(import.meta.glob('../../../static/studio-effects/*.webp'))
  const kinds = pictures.map(path => path.replace(/.*\/|\.webp$/g, ''))
  expect(Object.keys(cards).toSorted()).toEqual(kinds.toSorted())
})
