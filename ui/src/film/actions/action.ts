// An action of the editor, and the area whose buttons and menus it belongs to.
import type { Action as PageAction } from '../../kit/action'

export type Area = 'editor' | 'viewer' | 'timeline' | 'inspector' | 'library'
export interface Action extends PageAction {
  area: Area
}
