// What fields need besides their own value.
import { isLayer, partsOf, type Owner } from '../../film/document'
import { film } from '../../film/film.svelte'
import { player } from '../../film/player.svelte'
import { samples } from '../../film/samples.svelte'

// When a key for this owner is set now.
export function timeOf(owner: Owner): number {
  if (isLayer(owner)) return Math.max(0, samples.time(owner, owner))
  for (const { layer } of film.layers.values()) {
    for (const part of partsOf(layer)) if (part.id === owner.id) return Math.max(0, samples.time(layer, part))
  }
  return player.boardTime
}

// The film's colours, the most frequent first.
export function usedColors(): string[] {
  const counts = new Map<string, number>()
  for (const { layer } of film.layers.values()) {
    for (const owner of [layer, ...partsOf(layer)]) {
      for (const value of Object.values(owner.props ?? {})) {
        if (typeof value === 'string' && value.length === 9 && !value.endsWith('00')) counts.set(value, (counts.get(value) ?? 0) + 1)
      }
    }
  }
  return [...counts].sort((a, b) => b[1] - a[1]).slice(0, 14).map(([color]) => color)
}
