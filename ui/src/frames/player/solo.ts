// Shows only one element of a clip. All others keep working, but are hidden.
import type { Layer } from './layer'
import { findPart, isSpace } from './parts'

const unseen = 31 // a layer that no camera of three.js shows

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
