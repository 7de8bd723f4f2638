// Determines which layers must be read again after an edit, or whether the whole document must be.
import { partsOf, type Layer, type Project } from './document'

export interface Change {
  op: 'created' | 'removed' | 'updated'
  target?: string
  field: string
}

export function layersToRead(changes: Change[], project: Project): Set<string> | 'all' {
  const read = new Set<string>()
  const owners = new Map<string, string>()
  for (const board of project.artboards) {
    for (const layer of board.layers) owners.set(layer.id, layer.id)
  }
  if (changes.some(change => change.target && !owners.has(change.target))) {
    for (const board of project.artboards) {
      for (const layer of board.layers) for (const part of partsOf(layer)) owners.set(part.id, layer.id)
    }
  }
  for (const { op, target } of changes) {
    const layer = target && owners.get(target)
    // Adding or removing a layer changes its artboard; adding or removing a part only changes its layer.
    if (!layer || (op !== 'updated' && layer === target)) return 'all'
    read.add(layer)
  }
  return read.size > 8 ? 'all' : read
}

export function replaceLayer(project: Project, layer: Layer): Project {
  return {
    ...project,
    artboards: project.artboards.map(board =>
      board.layers.some(old => old.id === layer.id)
        ? { ...board, layers: board.layers.map(old => (old.id === layer.id ? layer : old)) }
        : board,
    ),
  }
}
