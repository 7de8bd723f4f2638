// The place of the film in the page.
import { film } from '../../film/film.svelte'
import { editor } from '../../film/ui.svelte'
import { pictureRect } from '../../kit/picture/fit'
import type { Matrix, Point } from '../../kit/picture/geometry'

class View {
  room = $state.raw<HTMLElement | null>(null)
  size = $state.raw({ width: 800, height: 450 })
  readonly rect = $derived(pictureRect(this.size, film.project, editor.zoom, editor.pan))

  toPage = ([x, y]: Point): Point => [this.rect.left + x * this.rect.scale, this.rect.top + y * this.rect.scale]
  toFilm = (x: number, y: number): Point => {
    const box = this.room!.getBoundingClientRect()
    return [(x - box.left - this.rect.left) / this.rect.scale, (y - box.top - this.rect.top) / this.rect.scale]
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
  matrix = ([a, b, c, d, e, f]: Matrix): Matrix => {
    const { scale } = this.rect
    return [a * scale, b * scale, c * scale, d * scale, ...this.toPage([e, f])]
  }
}
export const view = new View()
