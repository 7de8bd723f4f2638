// Unfolded layers in the timeline and parts in the inspector, kept until the page is closed.
import { SvelteMap, SvelteSet } from 'svelte/reactivity'
import type { Command } from './document/command'
import { listOf, type Layer, type Part } from './document/document'
import { keyTimes } from './edits/edits'

export const openLayers = new SvelteSet<string>()
export const openParts = new SvelteMap<string, boolean>()
// A drawn shape shows its colours from the start, as rectangles do, which have no parts.
const isPaint = (part: Part) => /^shape(_fill|_stroke)?$/.test(part.kind)
export function isOpen(layer: Layer, part: Part): boolean {
  const [shape, more] = listOf(layer, 'shapes')
  return openParts.get(part.id) ?? (shape?.kind === 'shape' && !more && isPaint(part))
}
// Unfolds everything that these edits add.
export const unfoldAll = (commands: Command[]) => {
  for (const { id } of commands) if (id) openParts.set(id as string, true)
}
// Folds or unfolds a layer.
export const unfold = (id: string) => void (openLayers.delete(id) || openLayers.add(id))

// Unfolds the selected layers with keys, or all layers with keys. Folds them if they are already unfolded.
export function toggleKeyed(selected: Layer[], all: Layer[]) {
  const ids = (selected.length ? selected : all).filter(layer => keyTimes(layer).length).map(layer => layer.id)
  const open = ids.every(id => openLayers.has(id))
  for (const id of ids) open ? openLayers.delete(id) : openLayers.add(id)
}
