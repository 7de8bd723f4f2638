// Moves the points of a drawn shape.
import { drag } from '../../kit/picture/drag'
import { apply, invert, type Matrix, type Point } from '../../kit/picture/geometry'
import type { PathHand } from '../../kit/picture/PathPoints.svelte'
import {
  nearest,
  pointAt,
  segments,
  withBent,
  withCorner,
  withHandle,
  withMoved,
  type Path,
} from '../../kit/picture/paths'
import { desk } from '../desk.svelte'
import { identity, placeOnCanvas } from '../document/boxes'
import type { Shape } from '../document/schema'
import { nodeOf } from '../document/tree'
import { canBend, pathsOf, setPaths } from './outline'
import { view } from './view.svelte'

class Bending {
  #id = $state<string | null>(null)
  #chosen = $state.raw<{ path: number; points: ReadonlySet<number> }>({ path: 0, points: new Set() })

  readonly node = $derived.by(() => {
    const id = this.#id
    if (id === null || desk.selection.length !== 1 || desk.selection[0] !== id) return null
    // A drag can make the path flat for a moment, and must not lose its point by that.
    return canBend(nodeOf(desk.history.design, id)) ? (nodeOf(desk.design, id) as Shape) : null
  })
  readonly paths = $derived(this.node ? pathsOf(this.node) : [])
  readonly matrix = $derived<Matrix>(this.node ? placeOnCanvas(desk.design, this.node.id) : identity)

  open(id: string) {
    this.#id = id
    this.#chosen = { path: 0, points: new Set() }
  }
  close = () => {
    this.#id = null
  }

  // Handles the points of one contour. Indices only apply to that contour.
  of(path: number): PathHand {
    const all = this.paths
    const own = all[path]!
    const { node } = this
    const start = node && desk.history.design && (nodeOf(desk.history.design, node.id) as typeof node)
    const back = invert(this.matrix) ?? identity
    const into = (event: MouseEvent): Point => apply(back, view.at(event))
    const put = (next: Path) => [
      setPaths(
        start!,
        all.map((old, at) => (at === path ? next : old)),
      ),
    ]
    const choose = (points: Iterable<number>) => {
      this.#chosen = { path, points: new Set(points) }
    }
    const chosen = this.#chosen.path === path ? this.#chosen.points : new Set<number>()
    const run = (
      event: PointerEvent,
      label: string,
      move: (event: PointerEvent) => Path,
      clicked: () => void = () => {},
    ) => {
      if (event.button) return
      event.stopPropagation()
      let next = own
      drag(
        event,
        event => {
          next = move(event)
          desk.show(put(next))
        },
        (kept, moved) => {
          if (kept && moved) desk.change(label, put(next))
          else desk.drop()
          if (kept && !moved) clicked()
        },
      )
    }
    return {
      chosen,
      vertex: (event, index) => {
        const points = event.shiftKey
          ? chosen.has(index)
            ? [...chosen].filter(other => other !== index)
            : [...chosen, index]
          : chosen.has(index)
            ? [...chosen]
            : [index]
        choose(points)
        const { pos } = own.points[index]!
        run(
          event,
          '점 옮기기',
          event => {
            const [x, y] = into(event).map(Math.round) as Point
            return withMoved(own, points, [x - pos[0], y - pos[1]])
          },
          () => {
            if (!event.shiftKey) choose([index])
          },
        )
      },
      handle: (event, index, side) => {
        const { pos } = own.points[index]!
        run(event, '곡선 바꾸기', event => {
          const to = into(event)
          return withHandle(own, index, side, [to[0] - pos[0], to[1] - pos[1]], event.altKey)
        })
      },
      segment: event => {
        const place = nearest(own, into(event))
        if (place)
          run(
            event,
            '곡선 바꾸기',
            event => withBent(own, place.index, place.t, into(event)),
            () => choose([]),
          )
      },
      insert: event => {
        const place = nearest(own, into(event))
        if (!place) return
        choose([place.index + 1])
        desk.change('점 더하기', put(split(own, place.index, place.t)))
      },
      corner: index => {
        desk.change('점 바꾸기', put(withCorner(own, index)))
      },
      remove: () => {
        if (own.points.length - chosen.size < 2) return
        choose([])
        desk.change('점 지우기', put({ ...own, points: own.points.filter((_, index) => !chosen.has(index)) }))
      },
      close: this.close,
    }
  }
}
export const bending = new Bending()

// Adds a point without changing the line.
function split(path: Path, index: number, t: number): Path {
  const [a, b, c, d] = segments(path)[index]!
  const mix = (p: Point, q: Point): Point => [p[0] + (q[0] - p[0]) * t, p[1] + (q[1] - p[1]) * t]
  const [ab, bc, cd] = [mix(a, b), mix(b, c), mix(c, d)]
  const [abc, bcd, pos] = [mix(ab, bc), mix(bc, cd), pointAt([a, b, c, d], t)]
  const less = (p: Point, q: Point): Point => [p[0] - q[0], p[1] - q[1]]
  const next = (index + 1) % path.points.length
  const points = path.points.map((point, at) =>
    at === index ? { ...point, out: less(ab, a) } : at === next ? { ...point, in: less(cd, d) } : point,
  )
  return {
    ...path,
    points: [
      ...points.slice(0, index + 1),
      { pos, in: less(abc, pos), out: less(bcd, pos) },
      ...points.slice(index + 1),
    ],
  }
}
