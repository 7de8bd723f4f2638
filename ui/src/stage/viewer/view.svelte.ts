// The place of the film in the page.
import { identity } from '../../film/edits/placing'
import { film } from '../../film/film.svelte'
import { player } from '../../film/playing/player.svelte'
import { editor } from '../../film/ui.svelte'
import { fullOf } from './values.svelte'
import { pictureRect } from '../../kit/picture/fit'
import { apply, invert, multiply, type Matrix, type Point } from '../../kit/picture/geometry'

class View {
  room = $state.raw<HTMLElement | null>(null)
  size = $state.raw({ width: 800, height: 450 })
  readonly rect = $derived(pictureRect(this.size, film.project, editor.zoom, editor.pan))

  // The place of the layer that shows the open artboard, as it was drawn last.
  shown = $state.raw<{ layer: string; matrix: Matrix } | null>(null)
  // From the open artboard to the film. All positions are those on the artboard.
  readonly board = $derived.by((): Matrix => {
    if (!player.isInside) return identity
    if (this.shown?.layer === player.inside.at(-1)) return this.shown!.matrix
    const layers = player.inside.flatMap(id => film.layer(id) ?? [])
    return layers.reduce<Matrix>((matrix, layer) => multiply(matrix, fullOf(layer)), identity)
  })
  readonly #back = $derived(invert(this.board) ?? identity)
  readonly scale = $derived(
    this.rect.scale * Math.sqrt(Math.abs(this.board[0] * this.board[3] - this.board[1] * this.board[2])),
  )
  // The size of the open artboard.
  readonly paper = $derived(film.board(player.scene) ?? film.project)

  toPage = (point: Point): Point => {
    const [x, y] = apply(this.board, point)
    return [this.rect.left + x * this.rect.scale, this.rect.top + y * this.rect.scale]
  }
  toFilm = (x: number, y: number): Point => {
    const box = this.room!.getBoundingClientRect()
    const { left, top, scale } = this.rect
    return apply(this.#back, [(x - box.left - left) / scale, (y - box.top - top) / scale])
  }
  at = (event: MouseEvent): Point => this.toFilm(event.clientX, event.clientY)
  // Makes a list of points for SVG, in the middle of pixels to keep lines sharp.
  polygon = (points: Point[]) =>
    points
      .map(point =>
        this.toPage(point)
          .map(value => Math.floor(value) + 0.5)
          .join(),
      )
      .join(' ')
  // Converts a matrix from a layer to the film into one from the layer to the page.
  matrix = (matrix: Matrix): Matrix => {
    const { left, top, scale } = this.rect
    return multiply([scale, 0, 0, scale, left, top], multiply(this.board, matrix))
  }
}
export const view = new View()
