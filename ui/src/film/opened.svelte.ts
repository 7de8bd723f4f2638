// Unfolded layers in the timeline and parts in the inspector, kept until the page is closed.
import { SvelteSet } from 'svelte/reactivity'
import type { Command } from './document/command'
import type { Layer } from './document/document'
import { keyTimes } from './edits/edits'

export const openLayers = new SvelteSet<string>()
export const openParts = new SvelteSet<string>()
// Unfolds everything that these edits add.
export const unfoldAll = (commands: Command[]) => {
  for (const { id } of commands) if (id) openParts.add(id as string)
}
// Folds or unfolds one.
export const unfold = (open: Set<string>, id: string) => void (open.delete(id) || open.add(id))

// Unfolds the selected layers with keys, or all layers with keys. Folds them if they are already unfolded.
export function toggleKeyed(selected: Layer[], all: Layer[]) {
  const ids = (selected.length ? selected : all).filter(layer => keyTimes(layer).length).map(layer => layer.id)
  const open = ids.every(id => openLayers.has(id))
  for (const id of ids) open ? openLayers.delete(id) : openLayers.add(id)
}
