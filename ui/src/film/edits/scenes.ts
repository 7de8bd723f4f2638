// Scenes in another order: the others close up and make room, and gaps elsewhere stay.
import type { Scene } from '../document/document'
import type { Command } from '../document/command'

// `index`: before which of the other scenes, as they stand, the moved one comes.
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
  // Out of the way first: scenes never overlap.
  const end = Math.max(...scenes.map(scene => scene.range.end))
  const move = (scene: Scene, to: number): Command => ({ op: 'move_scene', scene: scene.id, to, placement: 'strict' })
  return places.length
    ? [
        ...places.map(({ scene }) => move(scene, end + scene.range.start)),
        ...places.map(({ scene, start }) => move(scene, start)),
      ]
    : []
}
