// Where to look after a step through the history: at what has changed. Has no state, so tests can run it.
import { picturesOf, type Project, type Scene } from '../document/document'
import { boardTime, filmTime } from '../document/time'

// Returns this artboard and all that layers show in it.
function shownIn(project: Project, id: string, all = new Set<string>()): Set<string> {
  if (all.has(id)) return all
  all.add(id)
  for (const layer of project.artboards.find(board => board.id === id)?.layers ?? [])
    for (const inner of [layer.kind.artboard, ...picturesOf(layer)]) if (inner) shownIn(project, inner, all)
  return all
}

// The artboards with other layers than before, and the earliest start of these layers.
function changedBoards(before: Project, after: Project): { board: string; start: number }[] {
  return after.artboards.flatMap(({ id, layers }) => {
    const old = before.artboards.find(board => board.id === id)?.layers
    if (!old || old === layers) return []
    const [was, is] = [new Set(old), new Set(layers)]
    const changed = [...layers.filter(layer => !was.has(layer)), ...old.filter(layer => !is.has(layer))]
    return changed.length ? { board: id, start: Math.min(...changed.map(layer => layer.range.start)) } : []
  })
}

const within = ({ range }: Scene, seconds: number, frame: number) =>
  Math.max(range.start, Math.min(seconds, range.end - frame))

// Returns the new time of the playhead, which was in the scene `seen`. It stays at the same moment of this scene, or at
// the end of the one before if the scene has gone. If only other scenes have changed, it goes there. `frame` is the
// length of a frame in seconds.
export function timeAfter(before: Project, after: Project, seen: Scene, seconds: number, frame: number): number {
  const added = after.scenes.find(scene => !before.scenes.some(({ id }) => id === scene.id))
  if (added) return within(added, seconds, frame)

  const same = after.scenes.find(({ id }) => id === seen.id)
  const earlier = after.scenes.filter(({ range }) => range.start < seen.range.start)
  const here =
    same ?? earlier.reduce<Scene | undefined>((a, b) => (a && a.range.start > b.range.start ? a : b), undefined)
  if (!here) return seconds
  const changed = changedBoards(before, after)
  const visible = shownIn(after, here.artboard)
  if (changed.length && !changed.some(({ board }) => visible.has(board) || board === after.overlay))
    for (const { board, start } of changed) {
      const scene = after.scenes.find(scene => shownIn(after, scene.artboard).has(board))
      if (scene) return within(scene, scene.artboard === board ? filmTime(scene, start) : scene.range.start, frame)
    }
  return within(here, same ? filmTime(same, boardTime(seen, seconds)) : seconds, frame)
}
