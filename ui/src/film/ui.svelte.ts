// What of the editor is open, and which tool is in hand.
import { Pref } from './prefs.svelte'

export type Tool = 'select' | 'hand' | 'rect' | 'ellipse'

class EditorState {
  tool = $state<Tool>('select')
  dialog = $state<'export' | 'save' | 'open' | null>(null)
  renaming = $state<string | null>(null)  // a layer whose name is typed in
  snapping = new Pref('snapping', true)
  handles = new Pref('handles', true)
  library = new Pref('library', true)
  below = new Pref<'history' | 'checks'>('library-below', 'history')  // what the library shows in its lower half
  libraryOver = $state(false)  // opened over the viewer in a small window
  zoom = $state<number | null>(null)  // null: the whole picture fits
  pan = $state.raw<[number, number]>([0, 0])
  timeline = $state.raw<{ zoom(by: number): void; fit(): void } | null>(null)
  // Asked before unsaved work is lost; the answer runs what was wanted.
  leaving = $state.raw<(() => void) | null>(null)
}
export const editor = new EditorState()
