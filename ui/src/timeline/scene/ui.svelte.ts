// What is open in the editor, and which tool is in use.
import { tick } from 'svelte'
import { leftFloats } from '../../kit/floating/place'
import { Pref } from '../../kit/prefs.svelte'

export type View = 'render' | 'blueprint' | 'wireframe' | 'storyboard'
export type Tool = 'select' | 'split' | 'roll' | 'slip' | 'rate'
// The contents of the panel on the left.
export type Left = 'all' | 'media' | 'modules' | 'sounds' | 'speech' | 'code' | 'versions'

class EditorState {
  view = $state<View>('render')
  tool = $state<Tool>('select')
  left = $state<Left>('all')
  find = $state('') // the words in the library's search field
  code = $state<string | null>(null) // the module whose code is open
  screen = $state<string | null>(null) // the chosen one in the storyboard
  version = $state<number | null>(null) // an earlier version that the user looks at. Panels can't change anything then
  curves = $state(false) // whether animated values are shown as curves
  snapping = new Pref('cut-snapping', true)
  linked = new Pref('cut-linked', true) // films are selected together with their sounds
  library = new Pref('cut-library', true) // whether the panel on the left is open
  agent = new Pref('cut-agent', false) // whether the conversation with agents is open
  over = $state(false) // in small windows, the left panel covers the viewer

  // Opens the panel on the left.
  showLeft(what: Left) {
    this.left = what
    if (leftFloats(this.agent.value)) this.over = true
    else this.library.value = true
  }
  // Puts the cursor into the text of the selected clip.
  async toWords() {
    await tick()
    const words = document.querySelector<HTMLTextAreaElement>('[data-area=inspector] [data-words]')
    words?.focus()
    words?.select()
  }
}
export const ui = new EditorState()
