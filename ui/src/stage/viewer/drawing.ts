// Drawn boxes as layers.
import { film } from '../../film/film.svelte'
import { player } from '../../film/player.svelte'
import { selection } from '../../film/selection.svelte'
import { editor, type Tool } from '../../film/ui.svelte'
import type { Point } from './geometry'

export async function draw(tool: Tool, from: Point, to: Point) {
  const board = film.board(player.scene)
  if (!board || (tool !== 'rect' && tool !== 'ellipse')) return
  const [left, top] = [Math.round(Math.min(from[0], to[0])), Math.round(Math.min(from[1], to[1]))]
  const [width, height] = [Math.max(1, Math.round(Math.abs(from[0] - to[0]))), Math.max(1, Math.round(Math.abs(from[1] - to[1])))]
  const name = tool === 'rect' ? '사각형' : '타원'
  const scene = player.scene!
  const start = scene.source_in ?? 0
  const before = new Set(film.layers.keys())
  await film.change(`${name} 그리기`, [{
    op: 'add_layer', artboard: board.id, name, kind: { type: 'shape', shape: tool },
    range: { start, end: start + scene.range.end - scene.range.start },
    props: {
      'size.width': width, 'size.height': height, 'anchor.x': width / 2, 'anchor.y': height / 2,
      'position.x': left + width / 2, 'position.y': top + height / 2, 'fill.color': '#d9d9d9ff',
    },
  }])
  const made = [...film.layers.keys()].find(id => !before.has(id))
  if (made) selection.only(made)
  editor.tool = 'select'
}
