// What is unfolded, as long as the page lives: layers in the timeline, parts in the inspector.
import { SvelteSet } from 'svelte/reactivity'
import type { Command } from './document/command'
import type { Layer } from './document/document'
import { keyTimes } from './edits/edits'

export const openLayers = new SvelteSet<string>()
export const openParts = new SvelteSet<string>()
// Whatever these edits make.
export const unfoldAll = (commands: Command[]) => {
  for (const { id } of commands) if (id) openParts.add(id as string)
}
// Or folds it again.
export const unfold = (open: Set<string>, id: string) => void (open.delete(id) || open.add(id))

// Shows what has keys: of the selected layers, or of all. The second time folds them again.
export function toggleKeyed(selected: Layer[], all: Layer[]) {
  const ids = (selected.length ? selected : all).filter(layer => keyTimes(layer).length).map(layer => layer.id)
  const open = ids.every(id => openLayers.has(id))
  for (const id of ids) open ? openLayers.delete(id) : openLayers.add(id)
}
