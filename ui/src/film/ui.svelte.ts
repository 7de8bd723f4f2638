// Which parts of the editor are open, and the active tool.
import { leftFloats } from '../kit/floating/place'
import { Pref } from '../kit/prefs.svelte'

interface Span {
  from: number
  to: number
}
export interface TimelineView {
  span: Span // the visible part, in the scene's own time
  whole: Span
  width: number // of the visible part, in pixels
  top: number
  height: number
  rowHeight: number
  rows: { id: string; name: string; open: boolean }[]
}
export interface TimelineHandle {
  zoom(by: number): void
  fit(): void
  look(): TimelineView
  show(span: Span, top: number): void
  open(layer: string, on: boolean): void
}

export type Tool =
  | 'select'
  | 'hand'
  | 'rect'
  | 'ellipse'
  | 'line'
  | 'arrow'
  | 'polygon'
  | 'star'
  | 'pen'
  | 'pencil'
  | 'mask'
  | 'text'
  | 'anchor'

class EditorState {
  tool = $state<Tool>('select')
  dialog = $state<'export' | 'save' | 'open' | 'captions' | null>(null)
  renaming = $state<string | null>(null) // the layer whose name is being edited
  curves = $state(false) // whether curves replace the bars
  snapping = new Pref('snapping', true)
  grid = new Pref('grid', false) // thirds and the safe area, over the picture
  handles = new Pref('handles', true)
  scope = new Pref('scope', false)
  library = new Pref('library', true)
  shown = new Pref<'media' | 'effects' | 'boards'>('library-tab', 'media') // the open tab of the library
  below = new Pref<'history' | 'checks' | 'markers'>('library-below', 'history') // the open tab in its lower half
  agent = new Pref('agent', false) // the conversation with an agent
  libraryOver = $state(false) // whether the library covers the viewer in a small window
  zoom = $state<number | null>(null) // null: the whole picture fits
  pan = $state.raw<[number, number]>([0, 0])
  timeline = $state.raw<TimelineHandle | null>(null)
  // The action that waits while the user is asked about unsaved work.
  leaving = $state.raw<(() => void) | null>(null)
}
export const editor = new EditorState()

export const libraryFloats = () => leftFloats(editor.agent.value)
