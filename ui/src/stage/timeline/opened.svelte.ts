// Which layers are unfolded in the timeline.
import { SvelteSet } from 'svelte/reactivity'
export const openLayers = new SvelteSet<string>()
export const toggleLayer = (id: string) => void (openLayers.delete(id) || openLayers.add(id))
