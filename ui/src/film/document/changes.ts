// What the program tells about edits.
import type { Layer, Project } from './document'

export interface Change {
  op: 'created' | 'removed' | 'updated'
  target?: string
  field: string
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
