// Additional data for fields.
import { partsOf } from '../../film/document/document'
import { film } from '../../film/film.svelte'

// Returns the film's colours, the most frequent ones first.
export function usedColors(): string[] {
  const counts = new Map<string, number>()
  for (const { layer } of film.layers.values()) {
    for (const owner of [layer, ...partsOf(layer)]) {
      for (const value of Object.values(owner.props ?? {})) {
        if (typeof value === 'string' && value.length === 9 && !value.endsWith('00'))
          counts.set(value, (counts.get(value) ?? 0) + 1)
      }
    }
  }
  return [...counts]
    .sort((a, b) => b[1] - a[1])
    .slice(0, 14)
    .map(([color]) => color)
}
