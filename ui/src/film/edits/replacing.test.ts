import { expect, test } from 'vitest'
import type { Layer } from '../document/document'
import { inPlaceOf } from './replacing'

test('a picture of another size stands in the middle of the old one’s place', () => {
  const photo = {
    id: 'a',
    kind: { type: 'media' },
    props: { 'anchor.x': 100, 'anchor.y': 50, 'scale.x': 0.5, 'scale.y': 0.5 },
  } as unknown as Layer
  const facts = (width: number, height: number) => ({ width, height, duration: null })
  const values = inPlaceOf(photo, facts(200, 100), facts(400, 400)).map(({ path, value }) => [
    (path as { prop: string }).prop,
    value,
  ])
  expect(Object.fromEntries(values)).toEqual({ 'anchor.x': 200, 'anchor.y': 200, 'scale.x': 0.125, 'scale.y': 0.125 })
  expect(inPlaceOf(photo, facts(200, 100), facts(200, 100))).toEqual([])
})
