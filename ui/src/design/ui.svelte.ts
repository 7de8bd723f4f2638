// What of the design page is open, and which tool is in hand.
import { Pref } from '../kit/prefs.svelte'
import type { DrawingTool } from './document/drawing'
import type { VideoSettings } from './tools/tools'

export type Tool = 'select' | 'hand' | 'pen' | 'text' | DrawingTool

class PageState {
  tool = $state<Tool>('select')
  dialog = $state<'save' | 'export' | 'send' | 'conflict' | null>(null)
  video = $state.raw<VideoSettings | null>(null) // what an agent filled in
  renaming = $state<string | null>(null)
  ramp = $state.raw<{ list: 'fills' | 'strokes'; at: number } | null>(null) // the gradient whose ends are seen on the canvas
  motion = $state(false) // the design stands at a time of its frame
  layers = new Pref('design-layers', true)
  agent = new Pref('design-agent', false)
  layersOver = $state(false) // opened over the canvas in a small window
  snapping = new Pref('design-snapping', true)
  measuring = new Pref('design-measuring', true)
  grid = new Pref('design-grid', false)
  rulers = new Pref('design-rulers', false)
  // Asked before unsaved work is lost; the answer runs what was wanted.
  leaving = $state.raw<(() => void) | null>(null)
}
export const ui = new PageState()
