// Opens artboards in their place in the picture, where their layers can be drawn and changed.
import { floating } from '../../kit/floating/floating.svelte'
import type { Layer } from '../document/document'
import { film } from '../film.svelte'
import { canOpen } from '../playing/opened'
import { player } from '../playing/player.svelte'
import { selection } from '../selection.svelte'
import { editor } from '../ui.svelte'

function go(inside: readonly string[]) {
  player.inside = inside
  selection.clear()
  editor.timeline?.fit()
}
export function openBoard(layer: Layer) {
  if (!canOpen(layer)) return void floating.say('빠르기가 바뀐 그림판은 열 수 없습니다. 빠르기를 100%로 두고 여세요')
  const isHere = film.layers.get(layer.id)?.board.id === player.scene?.artboard
  go([...(isHere && player.isInside ? player.inside : []), layer.id])
  // The picture shows the board while it is open.
  const range = player.scene?.range
  if (range && (player.seconds < range.start || player.seconds >= range.end)) player.seekTo(range.start)
}
export const openOverlay = () => film.project.overlay && go([film.project.overlay])
export const closeBoard = () => go(player.inside.slice(0, -1))
