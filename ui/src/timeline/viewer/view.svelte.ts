// The position of the scene in the page.
import { pictureRect } from '../../kit/picture/fit'
import type { Point } from '../../kit/picture/geometry'
import { reel } from '../scene/reel.svelte'

class View {
  room = $state.raw<HTMLElement | null>(null)
  size = $state.raw({ width: 800, height: 450 })
  readonly rect = $derived(pictureRect(this.size, reel.shown, null, [0, 0]))

  toPage = ([x, y]: Readonly<Point>): Point => [
    this.rect.left + x * this.rect.scale,
    this.rect.top + y * this.rect.scale,
  ]
  at = (event: MouseEvent): Point => {
    const box = this.room!.getBoundingClientRect()
    const { left, top, scale } = this.rect
    return [(event.clientX - box.left - left) / scale, (event.clientY - box.top - top) / scale]
  }
  // Returns corners for an SVG polygon. They are in the middle of pixels, so that lines are sharp.
  polygon = (points: readonly Readonly<Point>[]) =>
    points.map(point => this.toPage(point).map(value => Math.floor(value) + 0.5)).join(' ')
}
export const view = new View()
