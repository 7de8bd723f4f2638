// Chooses the scenes of a film to which nodes are sent.
import { endOf, type Artboard, type Project, type Range, type Scene } from '../../film/document/document'
import { asCommand, type Command } from '../../film/document/command'
import { limits } from '../../native/commands'
import { Refusal } from '../../native/errors'
import { titleOf, valueOf, type Design } from '../document/schema'
import { nodeOf, wayTo } from '../document/tree'
import type { Sending } from '../tools/tools'
import { layersFrom } from './merge'
import { screensOf, type Screen } from './screens'

export interface Place {
  id: string
  name: string
  board: Artboard
  range: Range
  at?: number // where a new scene begins in the film
  nodes: string[]
}
type Target = NonNullable<Sending['target']>

// Returns the scene for nodes, or nothing if they get a new one. Unless a scene is requested, nodes that were sent before
// go where they are, and everything else to the design's first scene, but not on top of its other frames.
function scenesFor(film: Project, design: Design, target: Target): (screen: Screen) => Scene | undefined {
  if (target.newScene || !film.scenes.length) return () => undefined
  const { sceneId, artboardId } = target
  if (sceneId || artboardId) {
    const scene = film.scenes.find(({ id, artboard }) => (sceneId ? id === sceneId : artboard === artboardId))
    if (!scene)
      throw new Refusal('not_found', '영상에 없는 장면입니다', 'stage_summary에서 장면과 그림판을 확인하세요.')
    return () => scene
  }
  const known = film.scenes.map(scene => ({ scene, layers: layersFrom(boardOf(film, scene), design.id) }))
  const home = known.find(({ layers }) => layers.size)
  return ({ frame, ids }) => {
    const nodes = ids.flatMap(id => wayTo(design, id))
    const there = known.find(({ layers }) => nodes.some(({ id }) => layers.has(id)))
    if (there || !home) return there?.scene ?? film.scenes[0]
    return frame ? undefined : home.scene
  }
}
const boardOf = (film: Project, { artboard }: Scene) => film.artboards.find(({ id }) => id === artboard)!

// A film without scenes is made for the design, so it gets the size of the frames. Exports need even numbers.
export function shapedFor(film: Project, design: Design, nodeIds: readonly string[]): Project {
  const frames = screensOf(design, nodeIds).flatMap(({ frame }) => frame ?? [])
  if (film.scenes.length || !frames.length) return film
  const [width, height] = (['w', 'h'] as const).map(
    side => 2 * Math.ceil(Math.max(limits.min_film_side, ...frames.map(frame => valueOf(frame, side))) / 2),
  ) as [number, number]
  const isTooLarge = Math.max(width, height) > limits.max_output_side || width * height > limits.max_output_pixels
  return isTooLarge ? film : { ...film, width, height }
}

const freeId = (start: string, taken: readonly { id: string }[]) => {
  for (let number = 1; ; number++) if (!taken.some(({ id }) => id === `${start}-${number}`)) return `${start}-${number}`
}

// New scenes follow each other at the film's end, one for each frame. An existing scene shows its frames side by side.
export function placesIn(film: Project, design: Design, { target = {}, nodeIds }: Sending): Place[] {
  const places: Place[] = []
  const screens = screensOf(design, nodeIds)
  const sceneOf = scenesFor(film, design, target)
  let end = endOf(film)
  for (const screen of screens) {
    const { frame, ids: nodes } = screen
    const scene = sceneOf(screen)
    const known = places.find(({ id }) => id === scene?.id)
    if (known) known.nodes.push(...nodes)
    else if (scene) {
      const { id, name, source_in: start = 0, range } = scene
      places.push({
        id,
        name,
        board: boardOf(film, scene),
        range: { start, end: start + range.end - range.start },
        nodes,
      })
    } else {
      const { name: common, duration = frame ? valueOf(frame, 'duration') / 1000 : 4 } = target.newScene ?? {}
      const name = !common
        ? titleOf(frame ?? nodeOf(design, nodes[0]!)!)
        : screens.length > 1
          ? `${common} ${places.length + 1}`
          : common
      const id = freeId('design-scene', [...film.scenes, ...places])
      const board = freeId('design-board', [...film.artboards, ...places.map(({ board }) => board)])
      const { width, height } = film
      places.push({
        id,
        name,
        board: { id: board, name, width, height, layers: [] },
        range: { start: 0, end: duration },
        at: end,
        nodes,
      })
      end += duration
    }
  }
  return places
}

// Returns the commands that add the new scenes.
export function addScenes(film: Project, places: readonly Place[]): Command[] {
  const added = places.flatMap(({ id, name, board, range: { end: duration }, at }) =>
    at === undefined
      ? []
      : asCommand({ op: 'add_scene', id, name, at, duration, placement: 'strict', new_artboard_id: board.id }),
  )
  // Designs blend colours in screen values. An empty film can be switched to do the same; any other film would change its
  // look.
  const isEmpty = film.artboards.every(board => !board.layers.length)
  const size = !film.scenes.length && { width: film.width, height: film.height }
  return added.length && isEmpty ? [asCommand({ op: 'set_project', working_space: 'gamma', ...size }), ...added] : added
}
