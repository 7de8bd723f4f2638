// The icons for the kinds of clips.
import type { EditorMediaEntry } from '../../native/commands'
import { isCaption } from './clips'
import type { Clip, ClipKind } from './scene'

const icons: Record<ClipKind, string> = {
  'ui-component': 'component',
  'anim-plugin': 'sparkles',
  'three-3d': 'hexagon',
  'vfx-shader': 'palette',
  transition: 'blend',
  camera: 'move',
  media: 'film',
  audio: 'audio-lines',
}
export const iconOf = (clip: Clip, media?: EditorMediaEntry): string =>
  isCaption(clip) ? 'captions' : media?.kind === 'image' ? 'image' : (icons[clip.kind] ?? 'component')
