// The box around what a shape layer draws. The program counts its whole canvas as its outline.
import { valueAt } from '../../film/curves'
import { keysOf, type Part } from '../../film/document'
import { apply, bounds, ownMatrix, type Point } from '../../kit/geometry'
import { pointAt, segments, type Path } from '../../kit/paths'
import { placementOf } from './placing'

export interface Box { left: number; top: number; right: number; bottom: number }
const corners = ({ left, top, right, bottom }: Box): Point[] => [[left, top], [right, top], [right, bottom], [left, bottom]]
const around = (x: number, y: number, width: number, height: number): Box => ({ left: x - width, top: y - height, right: x + width, bottom: y + height })

// What stays within the outline of its source; other changes of a path aren't followed here.
const harmless = /^shape_(fill|stroke|trim|round|dash|merge|width|profile|linear|radial|conic|diamond|solid|pattern|feather|guide)/

// Null: not known.
export function drawnBox(parts: Part[], time: number): Box | null {
  const number = (part: Part, name: string, otherwise: number) => {
    const keys = keysOf(part, name)
    return keys.length ? valueAt(keys, time) : Number(part.props?.[name] ?? otherwise)
  }
  const source = (part: Part): Point[] | null => {
    const [x, y] = [number(part, 'center.x', 0), number(part, 'center.y', 0)]
    switch (part.kind) {
      case 'shape_rect': return corners(around(x, y, number(part, 'width', 100) / 2, number(part, 'height', 100) / 2))
      case 'shape_ellipse': return corners(around(x, y, number(part, 'radius.x', 50), number(part, 'radius.y', 50)))
      case 'shape_polygon': case 'shape_star': {
        const radius = number(part, part.kind === 'shape_star' ? 'outer' : 'radius', 50)
        return corners(around(x, y, radius, radius))
      }
      case 'shape_bezier': {
        const path = (keysOf(part, 'path').findLast(key => key.time <= time)?.value ?? keysOf(part, 'path')[0]?.value ?? part.props?.path) as Path | undefined
        return path ? segments(path).flatMap(segment => [0, 0.25, 0.5, 0.75, 1].map(t => pointAt(segment, t))) : null
      }
      default: return null
    }
  }
  const points: Point[] = []
  for (const part of parts) {
    if (!part.enabled || harmless.test(part.kind)) continue
    if (part.kind === 'shape' || part.kind === 'shape_group') {
      const inner = drawnBox(part.children ?? [], time)
      if (!inner) return null
      const strokes = (part.children ?? []).filter(({ kind, enabled }) => enabled && kind === 'shape_stroke')
      const wide = Math.max(0, ...strokes.map(stroke => number(stroke, 'width', 1) / 2))
      const box = { left: inner.left - wide, top: inner.top - wide, right: inner.right + wide, bottom: inner.bottom + wide }
      const matrix = ownMatrix(placementOf(Object.fromEntries(['position.x', 'position.y', 'anchor.x', 'anchor.y', 'rotation', 'scale.x', 'scale.y'].map(name => [name, number(part, name, name.startsWith('scale') ? 1 : 0)]))))
      points.push(...corners(box).map(point => (part.kind === 'shape_group' ? apply(matrix, point) : point)))
    } else {
      const own = source(part)
      if (!own) return null
      points.push(...own)
    }
  }
  return points.length ? bounds(points) : null
}
