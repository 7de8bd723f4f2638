// Which parts of the design page are open, and which tool is selected.
import { Pref } from '../kit/prefs.svelte'
import type { DrawingTool } from './document/drawing'
import type { VideoSettings } from './tools/tools'

export type Tool = 'select' | 'hand' | 'pen' | 'text' | DrawingTool

class PageState {
  tool = $state<Tool>('select')
  dialog = $state<'save' | 'export' | 'send' | 'conflict' | null>(null)
  video = $state.raw<VideoSettings | null>(null) // export settings that an agent filled in
  renaming = $state<string | null>(null)
  ramp = $state.raw<{ list: 'fills' | 'strokes'; at: number } | null>(null) // whose ends are shown on the canvas
  motion = $state(false) // whether the design is shown at a time of its frame
  layers = new Pref('design-layers', true)
  agent = new Pref('design-agent', false)
  layersOver = $state(false) // whether the layers are open over the canvas, in a small window
  snapping = new Pref('design-snapping', true)
  measuring = new Pref('design-measuring', true)
  grid = new Pref('design-grid', false)
  rulers = new Pref('design-rulers', false)
  // Set while the user is asked about unsaved work; runs what was to happen next.
  leaving = $state.raw<(() => void) | null>(null)
}
export const ui = new PageState()
