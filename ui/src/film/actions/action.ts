// An action of the editor, with the area whose buttons and menus contain it.
import type { Action } from '../../kit/action'

export type Area = 'editor' | 'viewer' | 'timeline' | 'inspector' | 'library'
export interface EditorAction extends Action {
  area: Area
}
