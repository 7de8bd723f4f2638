// What of the editor is open, and which tool is in hand.
import { leftFloats } from '../kit/floating/place'
import { Pref } from '../kit/prefs.svelte'

interface Span {
  from: number
  to: number
}
export interface TimelineView {
  span: Span
  whole: Span
  width: number // what is seen of the scene, in its own seconds, and on how many pixels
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
  renaming = $state<string | null>(null) // a layer whose name is typed in
  curves = $state(false) // they take the place of the bars
  snapping = new Pref('snapping', true)
  grid = new Pref('grid', false) // thirds and the safe area, over the picture
  handles = new Pref('handles', true)
  scope = new Pref('scope', false)
  library = new Pref('library', true)
  shown = new Pref<'media' | 'effects' | 'boards'>('library-tab', 'media') // what the library shows
  below = new Pref<'history' | 'checks' | 'markers'>('library-below', 'history') // and in its lower half
  agent = new Pref('agent', false) // the conversation beside the film
  libraryOver = $state(false) // opened over the viewer in a small window
  zoom = $state<number | null>(null) // null: the whole picture fits
  pan = $state.raw<[number, number]>([0, 0])
  timeline = $state.raw<TimelineHandle | null>(null)
  // Asked before unsaved work is lost; the answer runs what was wanted.
  leaving = $state.raw<(() => void) | null>(null)
}
export const editor = new EditorState()

export const libraryFloats = () => leftFloats(editor.agent.value)
