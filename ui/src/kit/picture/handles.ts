// Grips of a box, and snapping to lines.
import type { Point } from './geometry'

// The positions of the handles on the box: -1, 0 or 1 along each axis.
export const handles: Point[] = [
  [-1, -1],
  [0, -1],
  [1, -1],
  [1, 0],
  [1, 1],
  [0, 1],
  [-1, 1],
  [-1, 0],
]
export const handlePoint = ({ corners }: { corners: Point[] }, [x, y]: Point): Point => {
  const mix = (a: Point, b: Point, t: number): Point => [a[0] + (b[0] - a[0]) * t, a[1] + (b[1] - a[1]) * t]
  return mix(mix(corners[0]!, corners[1]!, (x + 1) / 2), mix(corners[3]!, corners[2]!, (x + 1) / 2), (y + 1) / 2)
}

// Returns how far each box must move along one axis to align them or to make the gaps between them equal.
export function lineUp(boxes: [number, number][], mode: string, around?: [number, number]): number[] {
  const [low, high] = around ?? [Math.min(...boxes.map(box => box[0])), Math.max(...boxes.map(box => box[1]))]
  if (mode === 'min') return boxes.map(box => low - box[0])
  if (mode === 'max') return boxes.map(box => high - box[1])
  if (mode === 'center') return boxes.map(box => (low + high - box[0] - box[1]) / 2)
  const gap = (high - low - boxes.reduce((sum, box) => sum + box[1] - box[0], 0)) / (boxes.length - 1)
  const steps = boxes.map(() => 0)
  let next = low
  for (const [index, box] of [...boxes.entries()].sort(([, a], [, b]) => a[0] + a[1] - b[0] - b[1])) {
    steps[index] = next - box[0]
    next += box[1] - box[0] + gap
  }
  return steps
}

// Returns the smallest step that brings an edge or the centre of the box to a line.
export function snapStep(box: [number, number], lines: number[], reach: number): { by: number; line: number } | null {
  let best: { by: number; line: number } | null = null
  for (const edge of [box[0], (box[0] + box[1]) / 2, box[1]]) {
    for (const line of lines) {
      const by = line - edge
      if (Math.abs(by) <= reach && (!best || Math.abs(by) < Math.abs(best.by))) best = { by, line }
    }
  }
  return best
}
