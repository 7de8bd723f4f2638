// Artboards that are open in place of the scene's own: the one over all scenes, or one that a layer shows. Has no state,
// so tests can run it.
import { filmTime } from '../document/time'
import type { Artboard, Layer, Project, Scene } from '../document/document'
import { isTimed, sourceOf } from '../document/source'

type Find = (id: string) => { layer: Layer; board: Artboard } | undefined

// Layers that change the speed of what they show have no single place in time for each moment of their artboard.
export const canOpen = (layer: Layer): boolean =>
  layer.kind.type === 'artboard' &&
  (!isTimed(layer) ||
    (sourceOf(layer).speed === 1 && !layer.channels?.['time.remap'] && layer.props?.['time.loop_start'] === undefined))

// Returns the scene as if it showed the open artboard, so that all tools work there. `way` has the layers that show one
// in another, or the film's overlay. Returns null if they don't lead from this scene to an artboard.
export function openedScene(
  scene: Scene,
  way: readonly string[],
  { overlay }: Pick<Project, 'overlay'>,
  length: number,
  find: Find,
): Scene | null {
  let at = scene
  for (const id of way) {
    if (id === overlay) {
      at = { ...scene, artboard: id, range: { start: 0, end: length }, source_in: 0 }
      continue
    }
    const found = find(id)
    if (!found || found.board.id !== at.artboard || !canOpen(found.layer)) return null
    const { range, kind } = found.layer
    const first = filmTime(at, range.start)
    const [start, end] = [Math.max(first, at.range.start), Math.min(filmTime(at, range.end), at.range.end)]
    if (end <= start) return null
    at = {
      ...scene,
      artboard: kind.artboard!,
      range: { start, end },
      source_in: sourceOf(found.layer).from + start - first,
    }
  }
  return at
}
