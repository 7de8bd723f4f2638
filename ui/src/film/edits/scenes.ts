// Changes the order and length of scenes.
import type { Layer, Media, Project, Scene } from '../document/document'
import { asCommand, type Command } from '../document/command'
import { played, sourceOf } from '../document/source'

// Layers that last until the scene's end still do, films and sounds as far as they have something to play.
export function resizeScene(
  { scenes, artboards, media = [] }: Project,
  scene: Scene,
  duration: number,
  lengthOf: (media: Media) => number, // in seconds
): Command[] {
  const length = scene.range.end - scene.range.start
  const [before, after] = [length, duration].map(length => (scene.source_in ?? 0) + length) as [number, number]
  const alone = scenes.every(other => other === scene || other.artboard !== scene.artboard)
  const lastOf = (layer: Layer) => {
    const item = media.find(({ id }) => id === layer.kind.media)
    if (!item || item.kind === 'image') return after
    const { speed } = sourceOf(layer)
    const left = speed > 0 ? (lengthOf(item) - played(layer, layer.range.end)) / speed : 0
    return Math.min(after, layer.range.end + left)
  }
  const layers = alone && after > before ? artboards.find(({ id }) => id === scene.artboard)!.layers : []
  return [
    { op: 'resize_scene', scene: scene.id, duration, placement: 'push' },
    ...layers.flatMap((layer): Command[] => {
      const { id, locked, range } = layer
      const end = lastOf(layer)
      return !locked && range.end > before - 1e-6 && range.end < end - 1e-6
        ? [asCommand({ op: 'set_layer_range', layer: id, range: { start: range.start, end } })]
        : []
    }),
  ]
}

// The other scenes close the gap and make room; gaps elsewhere stay. `index` is the new place of the scene among the
// others.
export function reorderScene(scenes: Scene[], moved: Scene, index: number): Command[] {
  const length = moved.range.end - moved.range.start
  const others = scenes
    .filter(scene => scene !== moved)
    .map(scene => ({ scene, start: scene.range.start - (scene.range.start >= moved.range.end ? length : 0) }))
  const before = others[index - 1]
  const at = before
    ? before.start + before.scene.range.end - before.scene.range.start
    : Math.min(moved.range.start, others[0]?.start ?? 0)
  const places = [
    ...others.map(({ scene, start }, place) => ({ scene, start: place >= index ? start + length : start })),
    { scene: moved, start: at },
  ].filter(({ scene, start }) => Math.abs(scene.range.start - start) > 1e-6)
  // First moves the scenes behind the last one, because they may never overlap.
  const end = Math.max(...scenes.map(scene => scene.range.end))
  const move = (scene: Scene, to: number): Command => ({ op: 'move_scene', scene: scene.id, to, placement: 'strict' })
  return places.length
    ? [
        ...places.map(({ scene }) => move(scene, end + scene.range.start)),
        ...places.map(({ scene, start }) => move(scene, start)),
      ]
    : []
}
