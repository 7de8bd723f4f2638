// The code of a module in its panes. Templates have three, functions one.
import type { TimelineModule } from '../scene/modules'

export interface Pane {
  id: 'html' | 'css' | 'js'
  name: string
  kind: 'html' | 'css' | 'script'
  text: string
}
export function panesOf(module: TimelineModule): Pane[] {
  const script = (text: string): Pane => ({ id: 'js', name: 'JS', kind: 'script', text })
  if (module.format !== 'html') return [script(module.code_js)]
  return [
    { id: 'html', name: 'HTML', kind: 'html', text: module.html ?? '' },
    { id: 'css', name: 'CSS', kind: 'css', text: module.css ?? '' },
    script(module.js ?? ''),
  ]
}
