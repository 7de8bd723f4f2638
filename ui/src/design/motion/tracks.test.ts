import { expect, test } from 'vitest'
import type { Key, Node } from '../document/schema'
import { movedKeys, setKey, toggleKey, fieldValueAt } from './tracks'

const keys: Key[] = [
  { time: 0, value: 0 },
  { time: 500, value: 10, ease: 'HOLD' },
  { time: 1000, value: 20 },
]
const node: Node = { id: 'a', kind: 'shape', motion: { tracks: { ROTATION: keys } } }
const tracks = (command: unknown) =>
  (command as { props: { motion: { tracks: { ROTATION?: Key[] | null } } } }).props.motion.tracks.ROTATION

test('a key takes the place of the one that is there, its ease stays', () => {
  expect(tracks(setKey(node, 'ROTATION', 508, 12))).toEqual([keys[0], { time: 500, value: 12, ease: 'HOLD' }, keys[2]])
  expect(tracks(toggleKey(node, 'ROTATION', 500))).toEqual([keys[0], keys[2]])
  expect(tracks(toggleKey({ ...node, motion: { tracks: { ROTATION: [keys[0]!] } } }, 'ROTATION', 0))).toBeNull()
  expect(fieldValueAt({ id: 'b', kind: 'shape' }, 'OPACITY', 0)).toBe(1)
})
test('a moved key replaces what it lands on, and stays within the frame', () => {
  expect(movedKeys(keys, new Set([0]), 500, 1000)).toEqual([{ time: 500, value: 0 }, keys[2]])
  expect(movedKeys(keys, new Set([2]), 500, 1200).at(-1)!.time).toBe(1200)
  expect(movedKeys(keys, new Set([0, 1]), 500, 2000, true)).toEqual([
    keys[0],
    { time: 500, value: 0 },
    { time: 1000, value: 10, ease: 'HOLD' },
  ])
})
