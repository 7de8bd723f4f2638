// What of the editor is open, and which tool is in hand.
import { tick } from 'svelte'
import { leftFloats } from '../../kit/floating/place'
import { Pref } from '../../kit/prefs.svelte'

export type View = 'render' | 'blueprint' | 'wireframe' | 'storyboard'
export type Tool = 'select' | 'split' | 'roll' | 'slip' | 'rate'
// What the one place on the left shows.
export type Left = 'all' | 'media' | 'modules' | 'sounds' | 'speech' | 'code' | 'versions'

class EditorState {
  view = $state<View>('render')
  tool = $state<Tool>('select')
  left = $state<Left>('all')
  code = $state<string | null>(null) // the module whose code is open
  screen = $state<string | null>(null) // chosen in the storyboard
  version = $state<number | null>(null) // an earlier one that is looked at; panels then change nothing
  curves = $state(false) // keyed values are shown as curves
  snapping = new Pref('cut-snapping', true)
  linked = new Pref('cut-linked', true) // films and their sounds are chosen together
  library = new Pref('cut-library', true) // the place on the left is open
  agent = new Pref('cut-agent', false) // the conversation beside the film
  over = $state(false) // the left place lies over the viewer, in a small window

  // Opens the left place with something in it.
  showLeft(what: Left) {
    this.left = what
    if (leftFloats(this.agent.value)) this.over = true
    else this.library.value = true
  }
  // To write the selected clip's words anew.
  async toWords() {
    await tick()
    const words = document.querySelector<HTMLTextAreaElement>('[data-area=inspector] [data-words]')
    words?.focus()
    words?.select()
  }
}
export const ui = new EditorState()
