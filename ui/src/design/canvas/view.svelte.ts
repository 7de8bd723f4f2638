// Knows which part of the canvas is visible, and converts points between page and canvas.
import type { Matrix, Point } from '../../kit/picture/geometry'
import { boxInParent, union, type Box } from '../document/boxes'
import { childrenOf, type Design } from '../document/schema'

export interface Sight {
  x: number
  y: number
  zoom: number
  time?: number
}
const [smallest, largest] = [0.01, 64]
export const edge = 18 // px; width of the rulers

class View {
  room = $state.raw<HTMLElement | null>(null)
  size = $state.raw({ width: 0, height: 0 })
  now = $state.raw<Sight>({ x: -200, y: -100, zoom: 1 })
  of = -1 // the design for which the view was set last
  moving = $state(false) // whether a zoom is under way
  // What the picture currently shows, so that handles and rulers move along with it.
  shown = $state.raw<{ sight: Sight; design: Design } | null>(null)
  readonly sight = $derived(this.shown?.sight ?? this.now)

  toPage = ([x, y]: Readonly<Point>): Point => [
    (x - this.sight.x) * this.sight.zoom,
    (y - this.sight.y) * this.sight.zoom,
  ]
  at = ({ clientX, clientY }: { clientX: number; clientY: number }): Point => {
    const box = this.room!.getBoundingClientRect()
    return [this.now.x + (clientX - box.left) / this.now.zoom, this.now.y + (clientY - box.top) / this.now.zoom]
  }
  toPageMatrix = ([a, b, c, d, e, f]: Matrix): Matrix => {
    const { zoom } = this.sight
    return [a * zoom, b * zoom, c * zoom, d * zoom, ...this.toPage([e, f])]
  }
  // Returns a list of corners for SVG, at the centres of pixels so that lines are sharp.
  polygon = (points: readonly Point[]) =>
    points
      .map(point =>
        this.toPage(point)
          .map(value => Math.round(value) + 0.5)
          .join(),
      )
      .join(' ')
  readonly box = $derived<Box>({
    x: this.now.x,
    y: this.now.y,
    w: this.size.width / this.now.zoom,
    h: this.size.height / this.now.zoom,
  })

  // Moves the view, keeping whole pixels of the screen, as pictures do.
  go(x: number, y: number, zoom = this.now.zoom) {
    const pixel = zoom * (devicePixelRatio || 1)
    this.now = { x: Math.round(x * pixel) / pixel, y: Math.round(y * pixel) / pixel, zoom }
  }
  #rest = 0
  // Zooms while keeping the point under the pointer in place.
  zoomAt([px, py]: Point, zoom: number) {
    const { x, y, zoom: old } = this.now
    const next = Math.max(smallest, Math.min(largest, zoom))
    this.go(x + px / old - px / next, y + py / old - py / next, next)
    this.moving = true
    clearTimeout(this.#rest)
    this.#rest = window.setTimeout(() => (this.moving = false), 160)
  }
  // Zooms about the centre of a thing if it is visible, or else about the centre of the view.
  zoomBy(by: number, thing?: Box) {
    const { width, height } = this.size
    const { x: left, y: top, zoom } = this.now
    const [x, y] = thing ? [(thing.x + thing.w / 2 - left) * zoom, (thing.y + thing.h / 2 - top) * zoom] : [-1, -1]
    const seen = x >= 0 && y >= 0 && x <= width && y <= height
    this.zoomAt(seen ? [x, y] : [width / 2, height / 2], zoom * by)
  }
  zoomTo = (zoom: number) => this.zoomBy(zoom / this.now.zoom)
  #fitted: { box: Box; most: number; sight: Sight } | null = null
  fit(box: Box | undefined, most = 1) {
    const { width, height } = this.size
    if (!box || !width) return this.go(-width / 2, -height / 2, 1)
    const zoom = Math.max(smallest, Math.min(most, (width - 96) / (box.w || 1), (height - 108) / (box.h || 1)))
    this.go(box.x + box.w / 2 - width / 2 / zoom, box.y + box.h / 2 - (height / 2 + 8) / zoom, zoom)
    this.#fitted = { box, most, sight: this.now }
  }
  // Fits the same box again after the view's size changed, unless the user has moved since.
  fitAgain() {
    const fits = this.#fitted?.sight === this.now
    if (fits) this.fit(this.#fitted!.box, this.#fitted!.most)
    return fits
  }
  fitAll = (design: Design) =>
    this.fit(
      union(
        childrenOf(design)
          .filter(node => !node.hidden)
          .map(boxInParent),
      ),
    )
  // Moves the view to a box, unless the box's centre is visible already.
  reveal({ x, y, w, h }: Box) {
    const { box } = this
    const [left, top] = [x + w / 2 - box.x, y + h / 2 - box.y]
    if (left < 0 || top < 0 || left > box.w || top > box.h) this.go(x + w / 2 - box.w / 2, y + h / 2 - box.h / 2)
  }
}
export const view = new View()
