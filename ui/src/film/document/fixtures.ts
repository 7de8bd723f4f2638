// Used by tests.
import type { Layer } from './document'

export const layerWith = (id: string, more: Partial<Layer> = {}): Layer => ({
  id,
  name: id,
  kind: { type: 'shape' },
  range: { start: 0, end: 1 },
  locked: false,
  visible: true,
  blend: 'normal',
  ...more,
})
