import { expect, test, vi } from 'vitest'
import type { Design } from '../document/schema'
import { flatten } from './flatten'
import { Pictures } from './images'

vi.mock('./stored', () => ({ pictureComes: () => () => {} })) // needs the program

test('the lines of a repeated node lie in its cell, and the pattern stays where it is', () => {
  const fills = [{ kind: 'solid' }]
  const strokes = [{ kind: 'solid', width: 1 }]
  const dot = { id: 'dot', kind: 'shape', x: 50, w: 22, h: 22, fills, strokes }
  const wall = { id: 'wall', kind: 'shape', fills: [{ kind: 'pattern', node: 'dot', gap: [14, 14], shift: 'rows' }] }
  const design = { format: 1, id: '', nodes: [dot, wall] } as unknown as Design
  const { items } = flatten(design)
  const pictures = new Pictures(() => {})
  const { bitmaps } = pictures.prepare(items, { scale: 1, box: [-1e3, -1e3, 1e3, 1e3] }, design, true, false)
  const [x, y] = bitmaps[0]!.tile!.views[0]!.slice(4) as [number, number]
  expect(Math.min(x + 50, y)).toBeGreaterThanOrEqual(0.5)
  const { parts } = pictures.sendable(items.at(-1)!) as { parts: { pattern: { matrix: number[] } }[] }
  expect(parts[0]!.pattern.matrix).toEqual([1, 0, 0, 1, -x - 50, -y])
})
