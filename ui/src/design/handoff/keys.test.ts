import { expect, test } from 'vitest'
import { valueAt } from '../../film/keys/curves'
import { staggered } from '../motion/sample'
import { letterKeys } from './keys'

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
