// The light or dark theme, chosen by the user or the system. The page's first script sets it before anything is drawn.
import { host, shell } from '../native/native'
import { store } from './prefs.svelte'

export type Theme = 'dark' | 'light' | 'system'
const system = matchMedia('(prefers-color-scheme: light)')

class ThemeState {
  chosen = $state<Theme>((localStorage.getItem('theme') as Theme | null) ?? 'dark')
  // Increases with every change, so that canvases read their colours again.
  turn = $state(0)

  constructor() {
    system.addEventListener('change', () => this.apply())
    addEventListener('storage', event => {
      if (event.key === 'theme') this.set((event.newValue as Theme) ?? 'dark')
    })
    this.apply()
  }
  set(theme: Theme) {
    this.chosen = theme
    store('theme', theme)
    this.apply()
  }
  apply() {
    const light = this.chosen === 'light' || (this.chosen === 'system' && system.matches)
    if (light) document.documentElement.dataset.theme = 'light'
    else delete document.documentElement.dataset.theme
    this.turn++
    if (!host.key) return
    const color = getComputedStyle(document.documentElement).getPropertyValue('--surround').trim()
    shell('set_background', { color }).catch(() => {})
    shell('set_window_theme', { theme: this.chosen === 'system' ? null : this.chosen }).catch(() => {})
  }
}
export const theme = new ThemeState()
