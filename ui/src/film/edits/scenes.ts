// Changes the order and length of scenes.
import { endOf, type Layer, type Media, type Project, type Scene } from '../document/document'
import { asCommand, type Command } from '../document/command'
import { played, sourceOf } from '../document/source'
import { stretchShown } from './timing'

type LengthOf = (media: Media) => number // in seconds

// Layers that lasted until a time still do when it gets later, films and sounds as far as they have something to play.
function lasting(
  project: Project,
  board: string | null | undefined,
  [before, after]: readonly [number, number],
  lengthOf: LengthOf,
): Command[] {
  const { artboards, media = [] } = project
  const layers = after > before ? (artboards.find(({ id }) => id === board)?.layers ?? []) : []
  const lastOf = (layer: Layer) => {
    const item = media.find(({ id }) => id === layer.kind.media)
    if (!item || item.kind === 'image') return after
    const { speed } = sourceOf(layer)
    const left = speed > 0 ? (lengthOf(item) - played(layer, layer.range.end)) / speed : 0
    return Math.min(after, layer.range.end + left)
  }
  const longer = layers.flatMap((layer): Command[] => {
    const { id, range } = layer
    const end = lastOf(layer)
    const next = { start: range.start, end }
    return range.end > before - 1e-6 && range.end < end - 1e-6
      ? [asCommand({ op: 'set_layer_range', layer: id, range: next }), ...stretchShown(project, layer, next)]
      : []
  })
  // Locks guard against slips of the hand, not against this.
  const lock = (locked: boolean) =>
    layers.flatMap(layer => (layer.locked ? [asCommand({ op: 'set_locked', layer: layer.id, locked })] : []))
  return longer.length ? [...lock(false), ...longer, ...lock(true)] : []
}

// What lies over all scenes, such as a logo or music, lasts as long as the film.
export const filmLasting = (project: Project, by: number, lengthOf: LengthOf): Command[] =>
  lasting(project, project.overlay, [endOf(project), endOf(project) + by], lengthOf)

export function resizeScene(project: Project, scene: Scene, duration: number, lengthOf: LengthOf): Command[] {
  const length = scene.range.end - scene.range.start
  const ends = [length, duration].map(length => (scene.source_in ?? 0) + length) as [number, number]
  const alone = project.scenes.every(other => other === scene || other.artboard !== scene.artboard)
  return [
    { op: 'resize_scene', scene: scene.id, duration, placement: 'push' },
    ...(alone ? lasting(project, scene.artboard, ends, lengthOf) : []),
    ...filmLasting(project, duration - length, lengthOf),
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
