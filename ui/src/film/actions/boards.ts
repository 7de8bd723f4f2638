// Opens artboards in their place in the picture, where their layers can be drawn and changed, and makes them out of layers.
import { floating } from '../../kit/floating/floating.svelte'
import type { Layer } from '../document/document'
import { newId } from '../edits/ids'
import { nestLayers } from '../edits/innerboard'
import { freeName } from '../edits/names'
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

export async function makeBoard(layers: Layer[]) {
  const board = layers[0] && film.layers.get(layers[0].id)?.board
  if (!board) return
  const taken = new Set(film.project.artboards.map(({ name }) => name))
  const name = freeName(layers.length === 1 ? layers[0]!.name : '그림판', taken)
  const made = nestLayers(film.project, board, layers, name, newId)
  if (typeof made === 'string') return void floating.complain(made)
  await selection.expect([made.id], film.change('그림판으로 만들기', made.commands, false))
}
