import { expect, test } from 'vitest'
import { layerWith } from '../document/fixtures'
import type { Command } from '../document/command'
import type { Layer, Value } from '../document/document'
import { inPlaceOf } from './replacing'

const board = { width: 200, height: 100 }
const facts = (width: number, height: number) => ({ width, height, duration: null })
const photo = (scale: number): Layer =>
  layerWith('a', {
    kind: { type: 'media', media: 'm' },
    props: { 'anchor.x': 100, 'anchor.y': 50, 'scale.x': scale, 'scale.y': scale },
    parts: {
      masks: [
        {
          id: 'mask',
          kind: 'path_mask',
          enabled: true,
          props: { path: { closed: true, points: [{ pos: [120, 50] }] } as Value, 'feather.x': 10 },
        },
      ],
    },
  })
const done = (layer: Layer, commands: Command[]): Layer => {
  const next = structuredClone(layer)
  for (const { path, value } of commands as { path: { target: string; prop: string }; value: Value }[])
    (path.target === 'a' ? next : next.parts!.masks![0]!).props![path.prop] = value
  return next
}
const swap = (layer: Layer, ...sizes: [number, number][]) =>
  sizes.slice(1).reduce((layer, to, at) => {
    return done(layer, inPlaceOf(layer, board, facts(...sizes[at]!), facts(...to)))
  }, layer)

test('the first picture comes back as it was, whatever was tried between', () => {
  for (const scale of [1, 0.5]) {
    const { props, parts } = swap(photo(scale), [200, 100], [400, 400], [30, 90], [200, 100])
    for (const [name, value] of Object.entries(photo(scale).props!))
      expect(props![name]).toBeCloseTo(value as number, 3)
    expect(parts!.masks![0]!.props!['feather.x']).toBeCloseTo(10, 3)
  }
})
test('a picture that covers the film still does, others keep their area, and masks cut the same place', () => {
  expect(swap(photo(1), [200, 100], [400, 400]).props).toMatchObject({
    'anchor.x': 200,
    'anchor.y': 200,
    'scale.x': 0.5,
  })
  const small = swap(photo(0.5), [200, 100], [100, 50])
  expect(small.props).toMatchObject({ 'anchor.x': 50, 'anchor.y': 25, 'scale.x': 1 })
  expect(small.parts!.masks![0]!.props).toMatchObject({ path: { points: [{ pos: [60, 25] }] }, 'feather.x': 5 })
  expect(inPlaceOf(photo(1), board, facts(200, 100), facts(200, 100))).toEqual([])
})
