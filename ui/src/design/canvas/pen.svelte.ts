// The pen: a click adds a corner, and a drag pulls out its handles. The page draws the path itself until it is finished
// and becomes a single edit.
import { drag } from '../../kit/picture/drag'
import { invert, type Point } from '../../kit/picture/geometry'
import { distance, type Path } from '../../kit/picture/paths'
import { desk } from '../desk.svelte'
import { placeOnCanvas } from '../document/boxes'
import { fillIn, frameUnder, inkIn } from '../document/drawing'
import { boundsOf, newPath, outlineText, mapOutline } from '../picture/path'
import { ui } from '../ui.svelte'
import { drawPath } from './outline'
import { view } from './view.svelte'

const close = 9 // px of the page around the first point in which a click closes the path
const between = () => [desk.history.past.at(-1), desk.history.future.at(-1)]

class Pen {
  path = $state.raw<Path | null>(null)
  hover = $state.raw<Point | null>(null) // where a click would add the next point
  // Paths with points that were taken back since. They come back between the same two steps of the design.
  #longer = $state.raw<{ paths: readonly Path[]; between: readonly unknown[] }>({ paths: [], between: [] })
  readonly longer = $derived(between().every((step, at) => step === this.#longer.between[at]) ? this.#longer.paths : [])

  down(event: PointerEvent, target: SVGElement) {
    const before = this.path
    const last = before?.points.at(-1)
    const at = this.#even(last?.pos, view.at(event), event.shiftKey)
    const [first] = before?.points ?? []
    const closing = first && before!.points.length > 1 && distance(first.pos, at) * view.now.zoom < close
    if (!closing)
      this.path = { closed: false, points: [...(before?.points ?? []), { pos: at, in: [0, 0], out: [0, 0] }] }
    this.#longer = { paths: [], between: [] }
    drag(
      event,
      event => {
        const to = view.at(event)
        const from = closing ? first!.pos : at
        const out: Point = [to[0] - from[0], to[1] - from[1]]
        const points = [...this.path!.points]
        const index = closing ? 0 : points.length - 1
        points[index] = { ...points[index]!, in: [-out[0], -out[1]], out }
        this.path = { closed: !!closing, points }
      },
      kept => {
        if (!kept) this.path = before
        else if (closing) {
          this.path = { ...this.path!, closed: true }
          this.finish()
        }
      },
      target,
    )
  }
  #even(last: Point | undefined, at: Point, even: boolean): Point {
    if (!last || !even) return [Math.round(at[0]), Math.round(at[1])]
    const angle = Math.round(Math.atan2(at[1] - last[1], at[0] - last[0]) / (Math.PI / 4)) * (Math.PI / 4)
    const length = distance(last, at)
    return [last[0] + length * Math.cos(angle), last[1] + length * Math.sin(angle)]
  }
  back() {
    const { path } = this
    if (!path) return
    this.#longer = { paths: [...this.longer, path], between: between() }
    const points = path.points.slice(0, -1)
    this.path = points.length ? { closed: false, points } : null
  }
  again() {
    this.path = this.longer.at(-1)!
    this.#longer = { ...this.#longer, paths: this.longer.slice(0, -1) }
    ui.tool = 'pen'
  }
  // Called on Enter, Escape, a double click or a change of tool. Paths with less than two points are dropped.
  finish() {
    const { path } = this
    this.path = this.hover = null
    if (!path || path.points.length < 2) return
    const { design } = desk.history
    const parent = frameUnder(design, path.points[0]!.pos)
    const back = parent === null ? null : invert(placeOnCanvas(design, parent))
    const drawn = newPath()
    drawPath(drawn, path)
    const own = back ? mapOutline(drawn, back) : drawn
    const [left, top, right, bottom] = boundsOf(own).map(value => Math.round(value * 100) / 100) as [
      number,
      number,
      number,
      number,
    ]
    desk.add('펜 그리기', [
      {
        op: 'add',
        parent,
        node: {
          kind: 'shape',
          shape: 'path',
          x: left,
          y: top,
          w: right - left,
          h: bottom - top,
          path: outlineText(mapOutline(own, [1, 0, 0, 1, -left, -top])),
          ...(path.closed
            ? { fills: [fillIn(design, parent, [(left + right) / 2, (top + bottom) / 2])] }
            : { strokes: [{ ...inkIn(design, parent), width: 2, cap: 'round', join: 'round' }] }),
        },
      },
    ])
    ui.tool = 'select'
  }
}
export const pen = new Pen()
