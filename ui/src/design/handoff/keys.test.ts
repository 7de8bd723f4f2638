import { expect, test } from 'vitest'
import { valueAt } from '../../film/keys/curves'
import { posed, staggered } from '../motion/sample'
import type { Shape } from '../document/schema'
import { animated, letterKeys, type Keyed } from './keys'

test('letters in turn stand in each frame of a film as on the canvas', () => {
  const [count, duration] = [12, 800]
  const turns = Array.from({ length: count }, (_, turn) => turn)
  for (const num of [24, 30, 60])
    for (const ease of ['EASE_OUT', 'LINEAR'] as const) {
      const fps = { num, den: 1 }
      const channels = letterKeys({ style: 'TextStagger', start: 100, duration, props: { ease } }, turns, count, fps)
      for (const { prop, start, keys } of channels)
        for (let frame = 0; frame < num; frame++) {
          const at = (frame * 1000) / num - 100
          const move = (share: number): [number, number] => [0, 40 * (1 - share)]
          const { y, opacity } = staggered({ by: 'letter', at, duration, move, ease }, start, count)
          expect(valueAt(keys, frame / num)).toBeCloseTo(prop === 'opacity' ? opacity : y, 2)
        }
    }
})

test('a picture covers its growing box in each frame as on the canvas', () => {
  const node: Shape = {
    id: 'a',
    kind: 'shape',
    w: 900,
    h: 280,
    motion: { presets: [{ style: 'Size', duration: 1000 }] },
  }
  const look = ({ w, h }: Shape) => ({ w, scale: Math.max(w! / 200, h! / 120) })
  const { w, scale } = animated(node, { num: 30, den: 1 }, look) as Record<string, Keyed>
  expect(w!.keys).toHaveLength(2)
  for (let frame = 0; frame <= 30; frame++)
    expect(valueAt(scale!.keys, frame / 30)).toBeCloseTo(look(posed(node, (frame * 1000) / 30).node).scale, 2)
})
