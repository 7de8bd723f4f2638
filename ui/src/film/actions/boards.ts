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
  if (!canOpen(layer)) return void floating.say('반복을 끄고 빠르기를 100%로 두면 그림판을 열 수 있습니다')
  const isHere = film.layers.get(layer.id)?.board.id === player.scene?.artboard
  go([...(isHere && player.isInside ? player.inside : []), layer.id])
  // The picture shows the board while it is open.
  const range = player.scene?.range
  if (range && (player.seconds < range.start || player.seconds >= range.end)) player.seekTo(range.start)
}
export const openOverlay = () => film.project.overlay && go([film.project.overlay])
export const closeBoard = () => go(player.inside.slice(0, -1))
