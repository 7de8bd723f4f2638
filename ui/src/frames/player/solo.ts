// One element of a clip alone: all others go on as they do, unseen.
import type { Layer } from './layer'
import { findPart, isSpace } from './parts'

const unseen = 31 // a layer of space that no camera looks at

export function isolate(layer: Layer) {
  const id = layer.clip.params?.__mivexSolo,
    part = id && findPart(layer, id)
  if (!part) return
  layer.root.style.visibility = 'hidden'
  const inside = new Set<unknown>()
  if (isSpace(part)) part.traverse(one => inside.add(one))
  else part.style.setProperty('visibility', 'visible', 'important')
  layer.host?.threeScene.traverse(one => {
    const isLight = 'isLight' in one
    if (!isLight && !inside.has(one)) one.layers.set(unseen)
  })
}
