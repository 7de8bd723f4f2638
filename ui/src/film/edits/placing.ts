// Computes the placement of layers in the film from their values.
import type { Layer, Value } from '../document/document'
import { multiply, ownMatrix, type Matrix, type Placement } from '../../kit/picture/geometry'

export const identity: Matrix = [1, 0, 0, 1, 0, 0]

// The property behind each number of a placement.
export const placingProps = {
  x: 'position.x',
  y: 'position.y',
  scaleX: 'scale.x',
  scaleY: 'scale.y',
  rotation: 'rotation',
  skewX: 'skew.x',
  skewY: 'skew.y',
  anchorX: 'anchor.x',
  anchorY: 'anchor.y',
} as const

export function placementOf(values: Record<string, Value | undefined>): Placement {
  const number = (name: string, fallback: number) =>
    typeof values[name] === 'number' ? (values[name] as number) : fallback
  return {
    x: number('position.x', 0),
    y: number('position.y', 0),
    scaleX: number('scale.x', 1),
    scaleY: number('scale.y', 1),
    rotation: number('rotation', 0),
    skewX: number('skew.x', 0),
    skewY: number('skew.y', 0),
    anchorX: number('anchor.x', 0),
    anchorY: number('anchor.y', 0),
  }
}

// Returns the matrix of all parents, from the space of a layer's position to the film.
export function parentMatrix(
  layer: Layer,
  find: (id: string) => Layer | undefined,
  placement: (layer: Layer) => Placement,
): Matrix {
  let matrix = identity
  const seen = new Set<string>()
  for (
    let above = layer.parent ? find(layer.parent) : undefined;
    above && !seen.has(above.id);
    above = above.parent ? find(above.parent) : undefined
  ) {
    seen.add(above.id)
    matrix = multiply(ownMatrix(placement(above)), matrix)
  }
  return matrix
}
